/*
 * Prepares loosely shaped music data for `buildContract`, which makes the cut map. Unusable
 * entries in lists of times and ranges are dropped, while missing sections or an unusable duration
 * refuse the request with 422. A contract sent back for renewal keeps its slots if its sections
 * are unchanged; otherwise its parts are gathered into the shape of an analysis and go through
 * `contractFromAnalysis` like a new one.
 */
import { isRecord } from '../../common/record.ts';
import {
  type Fields,
  fieldsOf,
  finite,
  listField,
  listOf,
  optionalText,
  recordOf,
  textField,
} from '../requests/fields.ts';
import { refuse } from '../requests/refusal.ts';
import type { Route } from '../requests/router.ts';
import { beatsOf, buildContract, KIND_BEATS, type Section } from './cut-map.ts';

const MOST_SECTIONS = 100;
const MOST_TIMES = 10_000;
const MOST_TURNS = 1000;
const FASTEST_BPM = 1000;
const LONGEST_FILM = 3 * 60 * 60;

/** Beats and the like, however the analysis wrote them. */
export const timesOf = (value: unknown): number[] =>
  listOf(value)
    .slice(0, MOST_TIMES)
    .map((entry) => (isRecord(entry) ? (entry.time ?? entry.start) : entry))
    .filter((time): time is number => finite(time) !== undefined)
    .sort((a, b) => a - b);

/**
 * Keeps the given order and drops a range that lacks an end or has no length: a start of 4 with an
 * end of 4 disappears.
 */
const rangesOf = (value: unknown): { start: number; end: number }[] =>
  listOf(value).flatMap((entry) => {
    const start = finite(recordOf(entry).start);
    const end = finite(recordOf(entry).end);
    return start !== undefined && end !== undefined && end > start ? [{ start, end }] : [];
  });

/**
 * Each section needs an id, but a missing start or end becomes 0.
 */
const sectionsOf = (from: Fields): Section[] => {
  const sections = listField(from, 'sections', MOST_SECTIONS).map((entry) => {
    const section = fieldsOf(entry);
    return {
      id: textField(section, 'id', 200),
      label: optionalText(section, 'label', 200),
      start: finite(section.start) ?? 0,
      end: finite(section.end) ?? 0,
    };
  });
  return sections.length > 0 ? sections : refuse(422, 'The film has no sections.');
};

/**
 * Kinds that `KIND_BEATS` does not know are dropped. A section left with none keeps its entry with
 * an empty list.
 */
const kindsOf = (value: unknown): Record<string, string[]> =>
  Object.fromEntries(
    Object.entries(recordOf(value)).map(([section, kinds]) => [
      section,
      listOf(kinds)
        .map(String)
        .filter((kind) => kind in KIND_BEATS),
    ]),
  );

/**
 * A missing value becomes 0 and is refused with it. Exactly 10,800, three hours in seconds, still
 * passes.
 */
const durationOf = (value: unknown): number => {
  const duration = finite(value) ?? 0;
  return duration > 0 && duration <= LONGEST_FILM
    ? duration
    : refuse(422, 'The length of the song is missing.');
};

/**
 * The tempo is held between 0 and 1000: 1200 becomes 1000, and -5 or nothing becomes 0. In `turns`
 * the segments come first, so the transition anchors are the first to go when there are more than
 * 1000.
 */
export const contractFromAnalysis = (from: Fields): Fields => {
  // Each region after the first marks a join at its start: regions starting at 0, 40 and 90 give
  // joins at 40 and 90.
  const regions = rangesOf(from.musicRegions);
  return buildContract({
    song: optionalText(from, 'song'),
    duration: durationOf(from.duration),
    bpm: Math.min(FASTEST_BPM, Math.max(0, finite(from.bpm) ?? 0)),
    beats: timesOf(from.beats),
    downbeats: timesOf(from.downbeats),
    sections: sectionsOf(from),
    turns: [...timesOf(from.segments), ...timesOf(from.transitionAnchors)].slice(0, MOST_TURNS),
    kinds: kindsOf(from.slotKinds),
    trailingSilence: finite(from.trailingSilence) ?? 0,
    silences: rangesOf(from.silenceRanges),
    joins: [...regions.slice(1).map(({ start }) => start), ...timesOf(from.joins)],
  });
};

const sameSections = (contract: Fields, sections: Section[]): boolean => {
  const known = listOf(contract.content_sections);
  // A missing time becomes NaN, which is never within the limit, so it counts as a change. Against
  // 10, a value of 10.02 is near and 10.05 is not.
  const near = (a: unknown, b: number) => Math.abs((finite(a) ?? Number.NaN) - b) <= 0.03;
  return (
    known.length === sections.length &&
    sections.every(({ id, start, end }, index) => {
      const old = recordOf(known[index]);
      // The requested edges come first where the contract has them, so a section is compared with
      // what was asked for and not with where the cut landed.
      const sameStart = near(old.requested_start ?? old.start, start);
      return old.id === id && sameStart && near(old.requested_end ?? old.end, end);
    })
  );
};

/** An approved cut map stays as it is and only gains what it lacks; other sections need a new one. */
const recontract = (from: Fields): Fields => {
  const contract = fieldsOf(from.contract);
  const sections = sectionsOf(from);
  const slots = listField(contract, 'slots').map(fieldsOf);
  // A contract without slots has nothing to preserve and is built anew even if its sections match.
  if (slots.length > 0 && sameSections(contract, sections)) {
    // `beats` is the one field replaced; the rest of each slot and of the contract passes through.
    const withBeats = slots.map((slot) => ({ ...slot, beats: beatsOf(slot) }));
    return { ...contract, slots: withBeats };
  }
  const music = [contract.music_analysis, contract.allin1].find(isRecord) ?? {};
  // Gathers the kinds by section in slot order, the shape that `kindsOf` reads. Slots a/x, a/y and
  // b/z give x and y for a, and z for b.
  const kinds: Record<string, string[]> = {};
  for (const { section, kind } of slots)
    kinds[String(section)] = [...(kinds[String(section)] ?? []), String(kind)];
  // The old contract is spread first, so rebuilt fields replace its own and the rest survive.
  // Inside the call the contract's values likewise follow those of the analysis and win over them.
  return {
    ...contract,
    ...contractFromAnalysis({
      ...music,
      bpm: finite(contract.bpm) ?? music.bpm,
      song: contract.song,
      duration: contract.song_duration,
      sections,
      slotKinds: kinds,
      trailingSilence: contract.trailing_silence,
      silenceRanges: contract.silence_ranges,
    }),
  };
};

export const contractRoutes: Route[] = [
  {
    method: 'POST',
    path: '/veloran/contract-from-analysis',
    answer: ({ body }) => contractFromAnalysis(fieldsOf(body)),
  },
  {
    method: 'POST',
    path: '/veloran/recontract',
    answer: ({ body }) => recontract(fieldsOf(body)),
  },
];

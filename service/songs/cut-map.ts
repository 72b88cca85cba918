import { FILM_FPS } from '../../common/films/frame-rate.ts';
import { SLOT_BEATS } from '../../common/films/slot-beats.ts';
import { type Fields, finite } from '../requests/fields.ts';
import { refuse } from '../requests/refusal.ts';
import { middleOf } from '../work/numbers.ts';
import { type CutGrid, layCutGrid, nearestCut, nearestIndex } from './cut-grid.ts';

export type Slot = {
  index: number;
  start: number;
  end: number;
  kind: string;
  beats: number;
  section: string;
  section_label: string;
  transition_start?: true;
  transition_end?: true;
};

export type Section = { id: string; label: string; start: number; end: number };

export type ContractPlan = {
  song: string;
  duration: number;
  bpm: number;
  beats: number[];
  downbeats: number[];
  sections: Section[];
  /** Where the music turns: a cut always falls there. */
  turns: number[];
  /** Kinds a section had before, kept in their order. */
  kinds: Record<string, string[]>;
  trailingSilence: number;
  silences: { start: number; end: number }[];
  /** Where one song gives way to the next. */
  joins: number[];
};

/** A page may send words that are no kinds. */
export const KIND_BEATS: Readonly<Record<string, number>> = SLOT_BEATS;
export const BEATS_KIND: Record<number, string> = {
  1: 'quarter',
  2: 'half',
  4: 'bar',
  5: '1.25_bars',
  6: '1.5_bars',
  8: '2_bars',
};
/** The page may leave out the beats of a slot. */
export const beatsOf = ({ beats, kind }: { beats?: unknown; kind?: unknown }): number =>
  finite(beats) ?? KIND_BEATS[String(kind)] ?? 2;

/** Slow motion lasts no longer: a film takes two seconds of footage for it. */
const LONGEST_SHOT = 4 + 1 / FILM_FPS;

/** The beats of each shot from one cut to another: of the usual length, and on the bars. */
const spread = ({ times, bars, gaps }: CutGrid, from: number, to: number): number[] => {
  const pace = middleOf(gaps.slice(from, to));
  const usual = [8, 4, 2].find((beats) => beats * pace <= LONGEST_SHOT) ?? 1;
  const lengthOf = (end: number, beats: number) => (times[end] ?? 0) - (times[end - beats] ?? 0);
  const costOf = (end: number, beats: number) =>
    ((beats - usual) / usual) ** 2 + (beats === 1 ? 1 : 0) + (bars[end] || end === to ? 0 : 0.5);

  const cheapest = new Map([[from, { cost: 0, beats: 0 }]]);
  for (let end = from + 1; end <= to; end++) {
    const choices = Object.keys(BEATS_KIND)
      .map(Number)
      .filter((beats) => beats <= end - from)
      .filter((beats) => beats === 1 || lengthOf(end, beats) <= LONGEST_SHOT)
      .map((beats) => {
        const before = cheapest.get(end - beats)?.cost ?? 0;
        return { beats, cost: before + costOf(end, beats) };
      });
    cheapest.set(
      end,
      choices.reduce((a, b) => (b.cost < a.cost ? b : a)),
    );
  }
  const result: number[] = [];
  for (let end = to; end > from; end -= result[0] ?? 1)
    result.unshift(cheapest.get(end)?.beats ?? 1);
  return result;
};

/** The pattern that a section had, in shots that are no longer than footage can fill. */
const repeatKinds = ({ times }: CutGrid, from: number, to: number, kinds: string[]): number[] => {
  const result: number[] = [];
  for (let at = from, turn = 0; at < to; turn++) {
    const fits = (beats: number) =>
      at + beats <= to &&
      (beats === 1 || (times[at + beats] ?? 0) - (times[at] ?? 0) <= LONGEST_SHOT);
    const wanted = KIND_BEATS[kinds[turn % kinds.length] ?? ''] ?? 2;
    const fitting = [wanted, 4, 2].find((beats) => beats <= wanted && fits(beats)) ?? 1;
    // A last single beat is too short to be seen: the shot before it takes it in.
    const left = to - at;
    const taken = left - fitting === 1 && left in BEATS_KIND && fits(left) ? left : fitting;
    result.push(taken);
    at += taken;
  }
  return result;
};

/** The last picture gives way to black while the song rings out, on a bar if one is near. */
const findPictureEnd = ({ times, bars }: CutGrid, soundEnd: number, earliest: number): number => {
  const near = [...times.keys()].filter((index) => {
    const time = times[index] ?? 0;
    return time <= soundEnd - 0.5 && time >= soundEnd - 4 && time > earliest;
  });
  return near.findLast((index) => bars[index]) ?? near.at(-1) ?? times.length - 1;
};

/** The cut with which each section begins, and the film's last; every section gets a shot or more. */
const boundSections = (grid: CutGrid, sections: Section[], last: number): number[] => {
  const bounds = [0];
  for (const [index, section] of sections.slice(0, -1).entries()) {
    const from = (bounds.at(-1) ?? 0) + 1;
    const to = last - (sections.length - 1 - index);
    bounds.push(nearestCut(grid, section.end, from, to));
  }
  return [...bounds, last];
};

export const buildContract = (plan: ContractPlan): Fields => {
  const { sections, duration, bpm, joins } = plan;
  const silent = plan.trailingSilence >= 1 && plan.trailingSilence < duration;
  const soundEnd = silent ? duration - plan.trailingSilence : duration;
  const grid = layCutGrid(plan, soundEnd);
  const { times } = grid;
  const last = findPictureEnd(grid, soundEnd, (sections.at(-1)?.start ?? 0) + 1);
  if (last < sections.length) refuse(422, 'The song is too short for this many sections.');
  const pictureEnd = times[last] ?? 0;
  const bounds = boundSections(grid, sections, last);

  const turns = new Set(
    [...plan.turns, ...joins].map((time) => nearestIndex(times, time, 0, last)),
  );
  const slots: Slot[] = [];
  const contentSections = sections.map((section, index) => {
    const from = bounds[index] ?? 0;
    const to = bounds[index + 1] ?? last;
    const first = slots.length;
    const kinds = plan.kinds[section.id] ?? [];
    const stops = [...turns].filter((turn) => turn > from + 1 && turn < to - 1);
    const marks = kinds.length > 0 ? [from, to] : [from, ...stops.sort((a, b) => a - b), to];
    for (const [place, end] of marks.slice(1).entries()) {
      let at = marks[place] ?? from;
      const sizes = kinds.length > 0 ? repeatKinds(grid, at, end, kinds) : spread(grid, at, end);
      for (const beats of sizes) {
        slots.push({
          index: slots.length,
          start: times[at] ?? 0,
          end: times[at + beats] ?? pictureEnd,
          kind: BEATS_KIND[beats] ?? 'half',
          beats,
          section: section.id,
          section_label: section.label || section.id,
          ...(turns.has(at) && at > 0 && { transition_start: true as const }),
          ...(turns.has(at + beats) && { transition_end: true as const }),
        });
        at += beats;
      }
    }
    return {
      id: section.id,
      label: section.label,
      start: times[from],
      end: times[to],
      requested_start: section.start,
      requested_end: section.end,
      slot_start_index: first,
      slot_count: slots.length - first,
    };
  });

  const blackouts = plan.silences
    .filter(({ start, end }) => joins.some((join) => join > start - 1 && join < end + 1))
    .map(({ start, end }) => ({ start: Math.max(0, start), end: Math.min(end, pictureEnd) }))
    .filter(({ start, end }) => end > start);
  return {
    song: plan.song,
    song_duration: duration,
    bpm,
    slots,
    slot_count: slots.length,
    timeline_end: pictureEnd,
    content_sections: contentSections,
    // What a new map for other sections is made of.
    music_analysis: {
      bpm,
      beats: plan.beats,
      downbeats: plan.downbeats,
      transitionAnchors: plan.turns,
      joins,
    },
    song_ending: {
      schema: 1,
      fps: FILM_FPS,
      video_end: pictureEnd,
      audio_end: soundEnd,
      output_end: silent ? soundEnd + 0.5 : soundEnd,
      join_blackouts: blackouts,
    },
  };
};

/*
 * Makes, by plain calculation, the stored state of a film whose first round is done. The clips are
 * shared out evenly among the sections: the first of each share fill the film's slots, the rest
 * supply the moments offered beside it. The chosen rows then give the picks of the one draft. The
 * same spans and slots go into both the review and the film's own fields, so the two agree.
 */
import { basename } from 'node:path';
import type { StoredFlow } from '../../common/films/flow.ts';
import type { BoardRow, StorageCandidate } from '../../common/films/review.ts';
import type { RoundPick } from '../../common/films/rounds.ts';

interface Contents {
  /** Each as long as the others. */
  clips: string[];
  seconds: number;
  sections: string[];
  /** In the film, by section; they are taken from as many clips. */
  shots: number;
  /** In Storage, by section, out of the other clips. */
  moments: number;
}

/** A film after its first round, for which one of the clips stands, with much beside it. */
export const filmWithStorage = (
  job: string,
  { clips, seconds, sections, shots, moments }: Contents,
): StoredFlow => {
  const names = clips.map((path) => basename(path));
  // Twelve clips in two sections make shares of 6. The clips should divide evenly, as a remainder
  // would count past the last section in the sources below.
  const each = Math.floor(clips.length / sections.length);
  // With two shots a section, the second one spans 2 to 4 and its slots are 2–3 and 3–4.
  const spans = sections.map((id, place) => {
    return { id, label: id, start: place * shots, end: (place + 1) * shots };
  });
  const slots = spans.flatMap(({ id: section, start }) =>
    Array.from({ length: shots }, (_, cut) => {
      return { section, start: start + cut, end: start + cut + 1, kind: 'half' as const };
    }),
  );
  const selections = slots.map(({ section }, index): BoardRow => {
    // Slots run section by section, so the remainder is the place within a section: slot 3 of two
    // shots a section takes name 6 + 1.
    const file = names[sections.indexOf(section) * each + (index % shots)] ?? '';
    return {
      section_rank: index + 1,
      key: `${file}@1`,
      file,
      section_id: section,
      start: 1,
      end: 3,
    };
  });
  const candidates = sections.flatMap((section_id, place) => {
    // Keep shots below a share, or no clip is left to take moments from.
    const sources = names.slice(place * each + shots, (place + 1) * each);
    const rounds = Math.ceil(moments / sources.length);
    return Array.from({ length: moments }, (_, index): StorageCandidate => {
      // Moments go round the sources, each round starting later. Ten moments of four 40-second
      // clips need 3 rounds; the tenth starts at 2 * 38 / 3, about 25.3, and still ends within the
      // clip.
      const start = (Math.floor(index / sources.length) * (seconds - 2)) / rounds;
      const file = sources[index % sources.length] ?? '';
      return { file, section_id, start, end: start + 2, moment_start: start };
    });
  });
  const moviePath = clips[0] ?? '';
  const picks = selections.map(({ key, section_id: sectionId }): RoundPick => {
    return { file: moviePath, boardKey: key, sectionId, start: 1, dur: 0.04 };
  });
  return {
    projectId: `proj_${job}`,
    stepIndex: 4,
    stepOrderVersion: 1,
    cloudJobId: `job_${job}`,
    songs: [{ path: '/song.mp3', name: 'First dance', duration: 60, trimEnd: 60 }],
    files: clips.map((path, index) => {
      return { path, name: names[index] ?? '', cloudName: names[index], duration: seconds };
    }),
    sections: spans,
    review: {
      selections,
      sources: names.map((file, index) => {
        return { file, section_id: sections[Math.floor(index / each)] };
      }),
      tovix_edit: { order: selections.map(({ section_rank }) => Number(section_rank)) },
      song_contract: { slots, content_sections: spans },
      storage_candidates: candidates,
    },
    drafts: [{ round: 1, moviePath, picks, total: 8, createdAt: '' }],
    boardEdits: { roundSlots: slots, activeRoundPath: moviePath },
  };
};

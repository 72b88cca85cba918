/*
 * Prepares films with many cuts of 0.5 or 0.7 seconds, built as stored data and not by working
 * through the steps of the application. The clips and song that openForShortShots makes go into
 * shortShotsFilm, which derives slots, board rows and section spans from one another so that they
 * agree. Its film can then be passed to withRound, which adds a finished round.
 */
import { basename } from 'node:path';
import type { BoardEdits } from '../../common/films/board-edits.ts';
import type { StoredFlow } from '../../common/films/flow.ts';
import type { BoardRow } from '../../common/films/review.ts';
import type { RoundPick } from '../../common/films/rounds.ts';
import { makeColourClips } from '../../scripts/sample/colour-clips.ts';
import { makeSong } from '../../scripts/sample/song.ts';
import { setStage, signIn } from '../app/harness.ts';

const CLIPS = 12;
const CLIP_SECONDS = 5;

/** The application with its editor signed in, and what films of short shots are made of. */
export const openForShortShots = async () => {
  // The stage comes first because the clips and the song are written to its folder; launching and
  // making them can then overlap.
  const stage = await setStage();
  const [{ page }, clips, song] = await Promise.all([
    stage.launch(),
    makeColourClips(stage.folder, CLIPS, { seconds: CLIP_SECONDS }),
    makeSong(stage.folder, 'First dance.mp3', { bpm: 120, seconds: 70 }),
  ]);
  await page.setViewportSize({ width: 1440, height: 900 });
  await signIn(stage, page, 'editor@example.com');
  return { stage, page, clips, song };
};

export interface ShortShots {
  clips: string[];
  song: string;
  /** Of each section. */
  counts: Record<string, number>;
}

/** A film of short shots, each of the next clip. */
export const shortShotsFilm = (job: string, { clips, song, counts }: ShortShots): StoredFlow => {
  const sections = Object.keys(counts);
  const files = clips.map((path) => ({
    path,
    name: basename(path),
    cloudName: basename(path),
    duration: CLIP_SECONDS,
  }));
  // Runs on through all sections, so that each slot starts exactly where the last one ended, also
  // across a section's border.
  let end = 0;
  const slots = sections.flatMap((section) =>
    Array.from({ length: counts[section] ?? 0 }, (_, index) => {
      const start = end;
      // The index begins again in each section: four shots last 0.7, 0.5, 0.5 and 0.7 seconds, 2.4
      // in all.
      end += index % 3 === 0 ? 0.7 : 0.5;
      return { section, start, end, kind: 'half' as const };
    }),
  );
  const selections = slots.map(({ section }, index): BoardRow => {
    const file = basename(clips[index % clips.length] ?? '');
    const start = 0.1 * Math.floor(index / clips.length);
    const key = `${file}@${start.toFixed(3)}`;
    // Ranks count from 1 through the whole film, not within a section; the order in tovix_edit is
    // made of them.
    return { section_rank: index + 1, key, file, section_id: section, start, end: start + 2 };
  });
  const spans = sections.map((id) => {
    const own = slots.filter(({ section }) => section === id);
    // A section with a count of zero has no slots and spans 0 to 0.
    return { id, label: id, start: own[0]?.start ?? 0, end: own.at(-1)?.end ?? 0 };
  });
  return {
    projectId: `proj_${job}`,
    stepIndex: 4,
    stepOrderVersion: 1,
    cloudJobId: `job_${job}`,
    songs: [{ path: song, name: 'First dance', duration: 70, trimEnd: 70 }],
    files,
    sections: spans,
    review: {
      selections,
      tovix_edit: { order: selections.map(({ section_rank }) => Number(section_rank)) },
      song_contract: {
        slots,
        content_sections: spans,
        song_ending: {
          schema: 1,
          fps: 25,
          video_end: end,
          audio_end: end + 0.5,
          output_end: end + 1,
        },
      },
    },
  };
};

/** The film as if its first round had been rendered: one of the clips stands for it. */
export const withRound = (film: StoredFlow, boardEdits: BoardEdits = {}): StoredFlow => {
  // No clip is rendered for the round: its movie and each pick's file are the film's first clip,
  // while boardKey still ties a pick to its own row.
  const moviePath = film.files?.[0]?.path ?? '';
  const picks = film.review?.selections?.map(
    ({ key, section_id: sectionId, start = 0 }): RoundPick => ({
      ...{ file: moviePath, boardKey: key, sectionId, start, dur: 0.04 },
    }),
  );
  // The round's slots and path come after the given edits and win over them. The film passed in is
  // left as it was, since only copies are changed.
  return {
    ...film,
    drafts: [{ round: 1, moviePath, picks, total: 60, createdAt: '' }],
    boardEdits: {
      ...boardEdits,
      roundSlots: film.review?.song_contract?.slots,
      activeRoundPath: moviePath,
    },
  };
};

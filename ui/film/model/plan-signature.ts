import type { FlowState } from '../../../common/films/flow.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { Song } from '../../../common/films/songs.ts';
import { finite, songTrimEnd } from '../../media/playing/model/song-lengths.ts';
import { deepEqual } from '../../shared/deep-equal.ts';

/** What a cut map depends on: the board's stays good while it is the same. */

type SongPlan = [path: string, revision: number, ...times: number[]];
type SectionPlan = [id: string, start: number | null, end: number | null];
type Plan = [SongPlan[], SectionPlan[]];

const songPlans = (songs: Partial<Song>[]): SongPlan[] =>
  songs.map(({ path, selectionRevision, ...song }) => [
    path ?? '',
    finite(selectionRevision),
    finite(song.duration),
    finite(song.trimStart),
    finite(song.trimEnd),
    finite(song.startTime),
    finite(song.fadeIn),
    finite(song.fadeOut),
  ]);

export const planInputSignature = (songs: Partial<Song>[], sections: Section[]): string =>
  JSON.stringify([
    songPlans(songs),
    sections.map(({ id, start, end }) => [id, Number(start), Number(end)]),
  ]);

const readPlan = (signature: string): Plan => JSON.parse(signature);

/** The same plan for other sections: the songs may have changed since. */
export const withPlannedSections = (signature: string, sections: Section[]): string =>
  JSON.stringify([readPlan(signature)[0], readPlan(planInputSignature([], sections))[1]]);

/** Where the beats fall: fades move none. */
const beatsOf = ([path, revision, duration, trimStart, trimEnd, startTime]: SongPlan) => [
  ...[path, revision, trimStart, startTime],
  songTrimEnd({ duration, trimEnd }),
];

const haveSamePlans = (songs: SongPlan[], others: SongPlan[]): boolean =>
  deepEqual(songs.map(beatsOf), others.map(beatsOf));

export const haveSameBeats = (songs: Partial<Song>[], others: Partial<Song>[]): boolean =>
  haveSamePlans(songPlans(songs), songPlans(others));

/** The beats of the songs fall where they fell when the cuts were laid. */
export const isPlannedMusic = (signature: string, songs: Partial<Song>[]): boolean =>
  haveSamePlans(readPlan(signature)[0], songPlans(songs));

/** The board's cuts are those of the songs and sections as they are now. */
export const isInStep = ({ songs, sections, boardPlanInput }: FlowState): boolean => {
  const now = planInputSignature(songs, sections);
  return (
    now === boardPlanInput ||
    (isPlannedMusic(boardPlanInput, songs) &&
      deepEqual(readPlan(boardPlanInput)[1], readPlan(now)[1]))
  );
};

/** Songs or sections were changed, and the board's cuts do not follow yet. */
export const wantsFitting = (film: FlowState): boolean =>
  film.review?.song_contract !== undefined && film.sections.length > 0 && !isInStep(film);

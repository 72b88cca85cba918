/*
 * Lays the picks of a film out on the time axis of its video and links them to the cuts on the
 * board. Times are added up in whole frames, starting after the documentary that opens the film.
 * The link works in both directions: first by identity, then by position within the section,
 * counting only cuts that are not marked.
 */
import type { DraftRound, RoundPick } from '../../../common/films/rounds.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { FilmEntry } from './film-entries.ts';
import { toFrames, toSeconds } from './film-frames.ts';

/** What of a rendered film plays when, and which shot of the board it is. */

export interface PlayedPick extends RoundPick {
  /**
   * Position in the whole film, by which earlier picks are told from later ones.
   */
  index: number;
  /** Seconds of the film's video. */
  playbackStart: number;
  playbackEnd: number;
}

export const roundPlaybackEntries = ({
  picks,
  documentary,
}: Pick<DraftRound, 'picks' | 'documentary'>): PlayedPick[] => {
  let frame = toFrames(documentary?.duration ?? 0);
  return picks.map((pick, index) => {
    const start = frame;
    // A pick lasts one frame or more: 0.01 s after a documentary of 10 s plays from 10 to 10.04.
    // Adding frames and not seconds keeps fractions from piling up.
    frame += Math.max(1, toFrames(pick.dur));
    return { ...pick, index, playbackStart: toSeconds(start), playbackEnd: toSeconds(frame) };
  });
};

/**
 * The end is exclusive, so at the border between two shots the later one is found.
 */
export const entryAtTime = (picks: PlayedPick[], time: number): PlayedPick | null =>
  picks.find(({ playbackStart, playbackEnd }) => time >= playbackStart && time < playbackEnd) ??
  null;

const sectionOf = ({ sectionId }: RoundPick): string => normalizeSectionId(sectionId);

/**
 * The key decides where the pick has one; the rank is compared only for picks without a key. A
 * shot moved to another section does not count as the same.
 */
const isSameShot = (pick: RoundPick, entry: FilmEntry): boolean =>
  sectionOf(pick) === entry.sectionId &&
  (pick.boardKey ? pick.boardKey === entry.name : pick.selectionRank === entry.currentRank);

/** The shot on the board; one that is there no more stands for what is in its place now. */
export const cutForPick = (
  picks: PlayedPick[],
  pick: PlayedPick,
  entries: FilmEntry[],
): FilmEntry | null => {
  const included = entries.filter(({ excluded }) => !excluded);
  const same = included.find((entry) => isSameShot(pick, entry));
  if (same) return same;
  const section = sectionOf(pick);
  // Counts earlier picks of the same section, so the second one rendered there stands for the
  // second cut there now.
  const place = picks.filter(
    (other) => other.index < pick.index && sectionOf(other) === section,
  ).length;
  return included.filter(({ sectionId }) => sectionId === section)[place] ?? null;
};

export const pickForCut = (
  picks: PlayedPick[],
  entry: FilmEntry,
  entries: FilmEntry[],
): PlayedPick | null => {
  const same = picks.find((pick) => isSameShot(pick, entry));
  if (same) return same;
  // A marked entry is filtered out, so its index is -1; nothing lies at that place and the result
  // is null.
  const place = entries
    .filter(({ excluded, sectionId }) => !excluded && sectionId === entry.sectionId)
    .findIndex(({ name }) => name === entry.name);
  return picks.filter((pick) => sectionOf(pick) === entry.sectionId)[place] ?? null;
};

/*
 * Turns cuts of the film and clips of the board into one common shape, so that both can be shown
 * as cover shots. An address is resolved to a film entry or to a piece of a list, and a found shot
 * can then be widened to all that its section holds. Both paths drop what has no known file, so a
 * result may be undefined or an empty list.
 */
import type { CoverShot } from '../../../common/films/documentary.ts';
import type { StorageClip } from '../../../common/films/review.ts';
import {
  type BoardAddress,
  type BoardSurroundings,
  FILM,
  listOf,
  readPieces,
  reservesOf,
  STORAGE,
} from './board-pieces.ts';
import { type BoardSource, filesByPath } from './board-source.ts';
import type { FilmEntry } from './film-entries.ts';
import { reviewRotations } from './rotation.ts';
import { buildGenerateClipList } from './round-picks.ts';
import { clipPicture } from './shot-picture.ts';
import { nearestStorageClips } from './storage/nearest-clips.ts';

/** What lies on the board, as copies that are shown between speeches. */

export interface CoverSource {
  board: BoardSurroundings;
  source: BoardSource;
  entries: FilmEntry[];
}

const shotsOfClips = ({ source }: CoverSource, clips: StorageClip[]): CoverShot[] => {
  const files = filesByPath(source.files);
  const film = { source, rotations: reviewRotations(source.review) };
  return clips.flatMap((clip) => {
    const { file, start_in_file: start, duration, speed = 1, sectionId } = clip;
    const known = files.get(file);
    if (!known) return [];
    const { rotation } = clipPicture(film, known, clip);
    // A clip's duration counts seconds of source, so only the shown length is divided by speed: 4
    // seconds at speed 2 last 2.
    const sourceEnd = start + duration;
    const stretch = { start, dur: duration / speed, sourceStart: start, sourceEnd };
    return [{ file, ...stretch, speed, sectionId, rotation }];
  });
};

/**
 * As the next round plays them, and as long as their moment lasts: two cuts of one length may differ
 * by a frame. Those whose file the project lacks are left out.
 */
const shotsOfFilm = ({ source, entries }: CoverSource, shots: FilmEntry[]): CoverShot[] => {
  const paths = filesByPath(source.files);
  const picks = buildGenerateClipList(source, entries, { requirePaths: false });
  return shots.flatMap((shot) => {
    // Picks run parallel to the entries and are found by object identity. The shots must therefore
    // be the very objects from that list; a copy gives index -1 and is dropped.
    const pick = picks[entries.indexOf(shot)];
    if (!pick || !paths.has(pick.file)) return [];
    const { file, start, speed = 1, sectionId, rotation, color } = pick;
    // Takes the later of the cut's end and the moment's end. With start 3, length 1 and speed 2
    // the cut ends at 5; a moment that lasts until 6 wins, and the shot is shown for 1.5 seconds.
    const sourceEnd = Math.max(start + pick.dur * speed, shot.rawRow.end ?? 0);
    const stretch = { start, dur: (sourceEnd - start) / speed, sourceStart: start, sourceEnd };
    return [{ file, ...stretch, speed, sectionId, rotation, color }];
  });
};

export const coverShotAt = (all: CoverSource, address: BoardAddress): CoverShot | undefined => {
  const { board, source, entries } = all;
  if (address.kind === FILM) {
    const shots = entries.filter(({ name }) => name === address.id);
    return shotsOfFilm(all, shots)[0];
  }
  const pieces = readPieces(board, source.edits).get(listOf(address)) ?? [];
  const clip = pieces.find(({ id }) => id === address.id)?.clip;
  return clip ? shotsOfClips(all, [clip])[0] : undefined;
};

/** All that a section has, what was filmed nearest to a shot last. */
export const coverShotsLike = (all: CoverSource, shot: CoverShot): CoverShot[] => {
  const { board, source, entries } = all;
  const { sectionId = '' } = shot;
  const pieces = readPieces(board, source.edits);
  const clipsIn = (list: string) =>
    (pieces.get(list) ?? []).flatMap((piece) =>
      piece.clip && piece.sectionId === sectionId ? [piece.clip] : [],
    );
  const spot = { file: shot.file, start_in_file: shot.start };
  const clips = [
    ...clipsIn(reservesOf(sectionId)),
    ...nearestStorageClips(clipsIn(STORAGE), spot, board.files),
  ];
  // Shots marked for replacement are left out here, though an address can still reach them one by
  // one.
  const inFilm = entries.filter((entry) => !entry.excluded && entry.sectionId === sectionId);
  return [...shotsOfFilm(all, inFilm), ...shotsOfClips(all, clips)];
};

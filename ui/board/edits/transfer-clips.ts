/*
 * Moves clips to another place on the board, provided that the film's sections keep their counts.
 * The edits are read into lists, movePieces makes new ones, keepsCounts judges them and
 * writePieces turns them back into edits; a refusal on the way returns the original edits. Clips
 * that went to Storage are picked there afterwards.
 */
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import {
  type BoardAddress,
  type BoardPieces,
  type BoardSurroundings,
  FILM,
  listOf,
  readPieces,
  roomIn,
  writePieces,
} from '../model/board-pieces.ts';
import { movePieces, type TransferTarget } from '../model/move-pieces.ts';
import { storageClipId } from '../model/storage/clip.ts';

/** A shot leaves a section's film only for another, and comes in only where one is missing. */
const keepsCounts = (
  board: BoardSurroundings,
  edits: BoardEdits,
  before: BoardPieces,
  after: BoardPieces,
): boolean => {
  // Sections from both states are checked, so one that was emptied or newly entered is not missed.
  const film = [...(before.get(FILM) ?? []), ...(after.get(FILM) ?? [])];
  const countIn = (section: string, pieces: BoardPieces) =>
    pieces.get(FILM)?.filter(({ sectionId }) => sectionId === section).length ?? 0;
  return [...new Set(film.map(({ sectionId }) => sectionId))].every((section) => {
    // With 4 shots and room for 1 more, a section may end with 4 or 5, but not with 3 or 6.
    const more = countIn(section, after) - countIn(section, before);
    return more === 0 || (more > 0 && more <= roomIn(board, edits, section));
  });
};

/** Clips trade places with others, or go in between. */
export const transferClips =
  (board: BoardSurroundings, from: BoardAddress[], to: TransferTarget) =>
  (edits: BoardEdits): BoardEdits => {
    const before = readPieces(board, edits);
    const after = movePieces(board, edits, before, { from, to });
    if (!after || !keepsCounts(board, edits, before, after)) return edits;
    const next = writePieces(board, edits, after);
    if (!next?.brollSession || to.kind !== 'storage') return next ?? edits;
    // The addresses hold for the board before the move, so the clips are looked up there and found
    // again in the batch by their storage ids.
    const moved = new Set(
      from.flatMap((address) => {
        const clip = before.get(listOf(address))?.find(({ id }) => id === address.id)?.clip;
        return clip ? storageClipId(clip) : [];
      }),
    );
    const { batch } = next.brollSession;
    const picked = batch.filter((clip) => moved.has(storageClipId(clip)));
    return { ...next, brollSession: { ...next.brollSession, picked } };
  };

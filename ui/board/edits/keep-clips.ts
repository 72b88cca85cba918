/*
 * Compares the clips on the board before and after a change, and adds those that vanished to the
 * batch in Storage. Clips are matched by storageClipId across all lists, so one that merely moved
 * is not counted as lost. When nothing is lost the later edits come back as the same object.
 */
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import { type BoardSurroundings, readPieces } from '../model/board-pieces.ts';
import { storageClipId } from '../model/storage/clip.ts';
import { brollReturnSection, EMPTY_BROLL_SESSION } from '../model/storage/session.ts';
import { bySource, sectionsByPath } from '../model/storage/source-order.ts';

/** What lay on the board and has no place on it any more goes to Storage. */
export const keepClips = (
  board: BoardSurroundings,
  before: BoardEdits,
  after: BoardEdits,
): BoardEdits => {
  const clipsOf = (edits: BoardEdits) =>
    [...readPieces(board, edits).values()].flat().flatMap(({ clip }) => clip ?? []);
  const here = new Set(clipsOf(after).map(storageClipId));
  const session = after.brollSession ?? EMPTY_BROLL_SESSION;
  const homes = sectionsByPath(board.clusters);
  const lost = clipsOf(before)
    .filter((clip) => !here.has(storageClipId(clip)))
    .map((clip) => ({
      ...clip,
      sectionId: brollReturnSection(session, clip, homes.get(clip.file)),
    }));
  if (lost.length === 0) return after;
  // The whole batch is sorted again by source, and picked is emptied along with it.
  const batch = [...session.batch, ...lost].sort(bySource(board.files));
  return { ...after, brollSession: { ...session, batch, picked: [] } };
};

/*
 * Adds to Storage what the review offers, in two steps: the session is filled from the review,
 * then hidden rows are added with knowledge of the clips that are occupied. If there is no session
 * to fill or it did not change, the same edits object is returned.
 */
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import { type BoardSurroundings, readPieces, STORAGE } from '../model/board-pieces.ts';
import { storageClipId } from '../model/storage/clip.ts';
import { addHiddenRowsToStorage, storageSessionFromReview } from '../model/storage/fill.ts';

/** With all that the review offers beside its film; what lies elsewhere on the board stays there. */
export const fillStorage =
  (board: BoardSurroundings) =>
  (edits: BoardEdits): BoardEdits => {
    const { review, files, clusters } = board;
    const { brollSession: before } = edits;
    const filled = storageSessionFromReview(before, review, files);
    if (!filled) return edits;
    // Storage's own list is left out, or the clips already there would count as occupied.
    const occupied = new Set(
      [...readPieces(board, edits)]
        .filter(([list]) => list !== STORAGE)
        .flatMap(([, pieces]) => pieces)
        .flatMap(({ clip }) => (clip ? storageClipId(clip) : [])),
    );
    const session = addHiddenRowsToStorage(filled, { review, files, clusters, occupied });
    return session === before ? edits : { ...edits, brollSession: session };
  };

/*
 * Hands a drop to the part of the board that carries it out, and after a transfer brings the
 * clips' new place into view. Each branch answers whether anything was moved.
 */
import type { Board } from '../board.ts';
import { focusReserves } from '../canvas/arrange.ts';
import type { BoardAddress } from '../model/board-pieces.ts';
import { clusterIds } from '../shown-film.ts';
import type { BoardDrop } from './drop-places.ts';

/** Moves what was dragged, and shows where it lies now; false when it stays. */
export const dropClips = (
  { clips, documentary, arrange, shown, storage }: Board,
  from: BoardAddress[],
  place: BoardDrop,
): boolean => {
  if (place.kind === 'reorder') return clips.reorder(place.shot, place);
  // Only the first address is used, as a documentary takes one item at a time.
  if (place.kind === 'documentary')
    return from[0] !== undefined && documentary.drop(from[0], place.place);
  const { to } = place;
  if (!clips.transfer(from, to)) return false;
  if (to.kind === 'reserves') {
    // Read after the transfer, so the view is arranged by the clusters as they are now.
    const ids = clusterIds(shown.getState());
    arrange(focusReserves(to.sectionId ?? '', ids));
  }
  // A closed Storage is not opened by a drop.
  if (to.kind === 'storage' && storage.state.getState().isOpen)
    storage.reveal(to.sectionId, { centred: false });
  return true;
};

import type { Board } from '../board.ts';
import { focusReserves } from '../canvas/arrange.ts';
import type { BoardAddress } from '../model/board-pieces.ts';
import type { BoardDrop } from './drop-places.ts';

/** Moves what was dragged, and shows where it lies now; false when it stays. */
export const dropClips = (
  { clips, arrange, shown, storage }: Board,
  from: BoardAddress[],
  place: BoardDrop,
): boolean => {
  if (place.kind === 'reorder') return clips.reorder(place.shot, place);
  const { to } = place;
  if (!clips.transfer(from, to)) return false;
  if (to.kind === 'reserves') {
    const ids = shown.getState().clusters.map(({ id }) => id);
    arrange(focusReserves(to.sectionId ?? '', ids));
  }
  if (to.kind === 'storage' && storage.state.getState().isOpen)
    storage.reveal(to.sectionId, { centred: false });
  return true;
};

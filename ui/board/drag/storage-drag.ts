/*
 * Starts a drag from a card in Storage and drops the clips on the board by the same path as its
 * own tiles. When nothing moves, the card shakes and Storage says why.
 */
import type { Board } from '../board.ts';
import { shake } from '../canvas/animate-tiles.ts';
import type { BoardAddress } from '../model/board-pieces.ts';
import { REFUSED } from '../storage/replacing.ts';
import { dropClips } from './drop-clips.ts';
import type { BoardDrop } from './drop-places.ts';
import { followDrag } from './follow-drag.ts';

const refusalOf = (drop: BoardDrop | undefined): string => {
  // Also said where there was no place at all.
  if (drop?.kind !== 'documentary') return 'This clip is no longer available.';
  return 'replaceId' in drop.place ? REFUSED.failed : 'Already in the film';
};

/** Takes a clip out of Storage, and all that are selected with it. */
export const dragFromStorage = (board: Board, press: PointerEvent, card: HTMLElement): void => {
  const { storage } = board;
  const canvas = board.canvas.current;
  // Without a canvas on the page there is nowhere to drag to.
  if (!canvas) return;
  const ids = storage.carried(card.dataset.storageClipId ?? '');
  const from = ids.map((id): BoardAddress => ({ kind: 'storage', id }));
  followDrag(board, press, {
    ...{ canvas, tile: card, from },
    drop: (place, isOverStorage) => {
      const isMoved = place !== null && dropClips(board, from, place.drop);
      // Let go over Storage itself, clips that stay are simply put back, with no refusal.
      if (isMoved || isOverStorage) return;
      shake(card);
      storage.say(refusalOf(place?.drop));
    },
  });
};

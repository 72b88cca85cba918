/*
 * Decides what the pointer does among the cards of Storage. Pressing down starts a drag, a lasso
 * or a refusal, while the selection by single cards changes only with the click. Both find the
 * card from the event's target and its item through the id in the card's dataset.
 */
import type { MouseEvent, PointerEvent } from 'react';
import type { Board } from '../board.ts';
import { shake } from '../canvas/animate-tiles.ts';
import { dragFromStorage } from '../drag/storage-drag.ts';
import type { StorageItem } from '../model/storage/items.ts';
import { cardAt, cardBeside, startLasso } from './lasso.ts';
import type { ClipStorage } from './storage.ts';

/** What a press among the cards does: it takes hold of clips, or begins a lasso. */

export const itemOfCard = (storage: ClipStorage, card: HTMLElement): StorageItem | undefined =>
  storage.shown().items.find(({ id }) => id === card.dataset.storageSelectionId);

export const pressCards = (
  board: Board,
  { nativeEvent: event, currentTarget: area, shiftKey }: PointerEvent<HTMLElement>,
  cards: HTMLElement,
): void => {
  // Only the main button drags or draws a lasso.
  if (event.button !== 0) return;
  const { storage } = board;
  // With Shift, a lasso keeps these ids and adds to them; without it, it starts from none.
  const { selected } = storage.shown();
  const target = event.target as Element;
  const own = cardAt(target);
  const card = own ?? cardBeside(event, area);
  const item = card && itemOfCard(storage, card);
  if (card && item?.clip && item.isFree && !shiftKey) {
    // A press on a card drags it whether selected or not; one beside a card does so only if that
    // card is selected.
    if (own || selected.has(item.id)) dragFromStorage(board, event, card);
  } else if (own) {
    // Shift is let through without shaking, since a range may end at a card that is not free.
    if (!item?.isFree && !shiftKey) shake(own);
  } else if (!target.closest('button'))
    startLasso(storage, event, { area, cards, kept: shiftKey ? [...selected] : [] });
};

/**
 * A click on bare ground clears the selection, but not with Shift, nor on a button or in a
 * popover.
 */
export const clickCards = (storage: ClipStorage, { target, shiftKey }: MouseEvent): void => {
  const card = cardAt(target);
  if (card) storage.press(card.dataset.storageSelectionId ?? '', { isRange: shiftKey });
  else if (!(target as Element).closest('button, [popover]') && !shiftKey) storage.select([]);
};

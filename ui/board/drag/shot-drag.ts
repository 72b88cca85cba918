/*
 * Turns a press on one of the canvas's tiles into a drag, and its release into a drop. One
 * listener on the canvas serves all tiles, and the selection kept beside it decides what travels
 * along.
 */
import type { Board } from '../board.ts';
import { dropClips } from './drop-clips.ts';
import { tileAddress, tileAt } from './drop-places.ts';
import { followDrag } from './follow-drag.ts';
import { followTileSelection } from './tile-selection.ts';

/** Shots are moved by hand, until the returned function is called. */
export const followDrags = (board: Board, canvas: HTMLElement): (() => void) => {
  const { film } = board;
  const selection = followTileSelection(canvas);
  let giveUp = () => {};

  const press = (event: PointerEvent): void => {
    const target = event.target as Element;
    const tile = tileAt(target);
    const own = tile && tileAddress(tile);
    // Only the main button drags, and controls within a tile keep their own presses.
    if (event.button !== 0 || !own || target.closest('[role="button"]')) return;
    // A shot of the film or an item of the documentary goes alone; others take the selected ones
    // along, except shots of the film.
    const from =
      own.kind === 'film' || own.kind === 'documentary'
        ? [own]
        : selection.addresses(tile, own).filter(({ kind }) => kind !== 'film');
    giveUp = followDrag(board, event, {
      ...{ canvas, tile, from },
      drop: (place) => {
        // After a refused drop the selection stays, so it can be tried again.
        if (place && dropClips(board, from, place.drop)) selection.clear();
      },
    });
  };

  canvas.addEventListener('pointerdown', press);
  // A changed number of drafts or another cloud job ends the selection.
  const stopWatching = film.subscribe((now, before) => {
    if (now.drafts.length !== before.drafts.length || now.cloudJobId !== before.cloudJobId)
      selection.clear();
  });
  return () => {
    canvas.removeEventListener('pointerdown', press);
    stopWatching();
    // A drag still under way has to end with the listeners.
    giveUp();
    selection.stop();
  };
};

/*
 * Lets tiles be selected together, by clicks with a modifier key or by a band drawn over them, and
 * passes their addresses to whoever moves them. The selection lives in a class on the tiles, so
 * each question about it is answered from the page. A capturing pointerdown listener on the root
 * sorts a press into choosing a tile, starting a band or clearing. Between events, the anchor of a
 * range and the way to cancel a band are remembered. `stop` ends the listening and also clears the
 * selection.
 */
import { swallowClick } from '../../kit/swallow-click.ts';
import { followBand } from '../../media/tiles/band.ts';
import type { Box } from '../../media/tiles/model/tile-layout.ts';
import { itemsBetween } from '../../shared/items-between.ts';
import { listenToKeys } from '../../shared/keyboard.ts';
import type { CanvasRef } from '../canvas/canvas-ref.ts';
import type { BoardAddress } from '../model/board-pieces.ts';
import { GRIDS, tileAddress } from './drop-places.ts';

const SELECTED = 'is-transfer-selected';
/** Those of the documentary are moved one by one. */
const SELECTABLE = `:is(${GRIDS}) > .vel-boardtile:not([data-docu-item])`;

/** Tiles that are moved together; what is selected is told by the tiles themselves. */
export interface TileSelection {
  /** Of all selected tiles when this is one of them, else of it alone. */
  addresses(tile: HTMLElement, own: BoardAddress): BoardAddress[];
  clear(): void;
  stop(): void;
}

/** The names of the film's shots among them. */
export const selectedShots = ({ current: canvas }: CanvasRef): string[] =>
  Array.from(
    canvas?.querySelectorAll<HTMLElement>(`.${SELECTED}[data-film-key]`) ?? [],
    ({ dataset }) => dataset.filmKey ?? '',
  );

export const followTileSelection = (root: HTMLElement): TileSelection => {
  const listening = new AbortController();
  const { signal } = listening;
  /** Where a range begins. */
  let anchor: string | undefined;
  // Does nothing until a band has been started, so that Escape and `stop` can call it at any time.
  let cancelLasso = () => {};

  const tiles = () => Array.from(root.querySelectorAll<HTMLElement>(SELECTABLE));
  const selected = () => tiles().filter((tile) => tile.classList.contains(SELECTED));
  // Replaces the whole selection: a tile that is not among the chosen ones loses the class.
  const select = (chosen: HTMLElement[]) => {
    for (const tile of tiles()) tile.classList.toggle(SELECTED, chosen.includes(tile));
  };

  // A range replaces the selection with the tiles between the anchor and this one. Without a tile
  // that bears the anchor's name, Shift only toggles, like the other modifier keys. Either way the
  // next range begins here.
  const choose = (tile: HTMLElement, isRange: boolean): void => {
    const all = tiles();
    const from = all.findIndex(({ dataset }) => dataset.dragName === anchor);
    const to = all.indexOf(tile);
    if (isRange && from >= 0) select(itemsBetween(all, from, to));
    else tile.classList.toggle(SELECTED);
    anchor = tile.dataset.dragName;
  };

  const startLasso = (event: PointerEvent): void => {
    const before = selected();
    const kept = event.shiftKey ? before : [];
    const corner = root.getBoundingClientRect();
    // The band's box counts from the root's corner and a tile's rectangle from the window's, hence
    // the subtraction. Touching edges are no overlap.
    const touches = (box: Box) => (tile: HTMLElement) => {
      const { left, right, top, bottom } = tile.getBoundingClientRect();
      const isInRow = top - corner.top < box.bottom && bottom - corner.top > box.top;
      return isInRow && left - corner.left < box.right && right - corner.left > box.left;
    };
    cancelLasso = followBand(
      event,
      { tiles: root, look: 'accent' },
      {
        // Starts from `kept` and not from the current selection, so that a tile is let go again
        // when the band shrinks away from it.
        hold: (box) => select([...kept, ...(box ? tiles().filter(touches(box)) : [])]),
        cancel: () => select(before),
      },
    );
  };

  const press = (event: PointerEvent): void => {
    const target = event.target as Element;
    if (event.button !== 0 || target.closest('[role="button"]')) return;
    const tile = target.closest<HTMLElement>(SELECTABLE);
    if (tile && (event.shiftKey || event.metaKey || event.ctrlKey)) {
      event.stopPropagation();
      choose(tile, event.shiftKey);
      swallowClick({ released: false });
    } else if (tile) {
      // A press on a selected tile leaves the others selected, so that a drag from it can take
      // them all along.
      if (!tile.classList.contains(SELECTED)) select([]);
      anchor = tile.dataset.dragName;
    } else if (target.closest('button, input')) return;
    else if (target.closest(GRIDS) || event.shiftKey) {
      event.stopPropagation();
      startLasso(event);
    } else select([]);
  };

  root.addEventListener('pointerdown', press, { capture: true, signal });
  const stopKeys = listenToKeys(
    () => root,
    ({ key }) => {
      if (key !== 'Escape') return;
      // Cancelling a band can bring the earlier selection back, so the clearing has to come after
      // it.
      cancelLasso();
      select([]);
    },
  );
  return {
    addresses: (tile, own) =>
      tile.classList.contains(SELECTED)
        ? selected().flatMap((one) => tileAddress(one) ?? [])
        : [own],
    clear: () => select([]),
    stop: () => {
      listening.abort();
      stopKeys();
      cancelLasso();
      select([]);
    },
  };
};

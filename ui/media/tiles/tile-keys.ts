import { desktopBridge } from '../../bridge.ts';
import { listenToKeys } from '../../shared/keyboard.ts';
import { isReplaced } from '../replaced-files.ts';

const CONTROLS = 'input, textarea, button';
/** Moved to and pressed by keys; the other tiles are buttons, which hear Enter by themselves. */
const CARD = '.mp-card';

/** By how many tiles a key goes on, in a grid of so many columns. */
const STEPS: Record<string, (columns: number) => number> = {
  ArrowLeft: () => -1,
  ArrowRight: () => 1,
  ArrowUp: (columns) => -columns,
  ArrowDown: (columns) => columns,
};

const isInSight = (tile: Element): boolean => tile.getBoundingClientRect().top >= 0;

/** The tile beside the one that has the focus; the first in sight while none has. */
const nextTile = (grid: HTMLElement, focused: Element, key: string): HTMLElement | undefined => {
  const tiles = [...grid.children] as HTMLElement[];
  const at = tiles.findIndex((tile) => tile.contains(focused));
  const step = STEPS[key]?.(Number(grid.dataset.columns)) ?? 0;
  return at < 0 ? tiles.find(isInSight) : tiles[at + step];
};

/**
 * While the focus is among the tiles, arrows move it from one to the next, Enter presses a card, and
 * Space shows its file in the system's quick look, until the returned function is called.
 * `shownFile`: under the pointer, or pressed last.
 */
export const followTileKeys = (
  tiles: () => HTMLElement | null,
  shownFile: () => string | undefined,
): (() => void) =>
  listenToKeys(tiles, (press) => {
    const { key, metaKey, ctrlKey, shiftKey, target } = press;
    const grid = tiles();
    if (!(target instanceof Element) || !grid?.contains(target)) return;
    if (key in STEPS && !metaKey && !ctrlKey) {
      press.preventDefault();
      nextTile(grid, target, key)?.focus();
    } else if (key === 'Enter' && target.matches(CARD)) {
      press.preventDefault();
      const keys = { metaKey, ctrlKey, shiftKey };
      target.dispatchEvent(new MouseEvent('click', { bubbles: true, ...keys }));
    } else if (key === ' ' && !metaKey && !ctrlKey && !target.closest(CONTROLS)) {
      press.preventDefault();
      const focused = grid.querySelector<HTMLElement>(`${CARD}:focus-visible`);
      const path = focused?.dataset.path ?? shownFile();
      if (path && !isReplaced(path))
        void desktopBridge()
          ?.quickLook(path)
          .catch(() => {});
    }
  });

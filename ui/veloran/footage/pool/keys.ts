import { followTileKeys } from '../../../media/tiles/tile-keys.ts';
import { listenToKeys, passFocus } from '../../../shared/keyboard.ts';
import { undoRedoShortcut } from '../../../shared/undo-redo-shortcut.ts';

interface Actions {
  step(direction: 'undo' | 'redo'): boolean;
  hasSelection(): boolean;
  removeSelected(): void;
  /** The file that a look is asked for. */
  shownFile(): string | undefined;
}

const TEXT = 'input, textarea, select, [contenteditable="true"]';

/** A card that is removed leaves the keyboard to the next one that stays. */
const passCardOn = (target: Element): void => {
  const card = target.closest<HTMLElement>('.mp-card.is-selected');
  const grid = card?.parentElement;
  if (!card || !grid) return;
  const tiles = [...grid.querySelectorAll<HTMLElement>('.mp-card')];
  const stays = (tile: Element) => !tile.matches('.is-selected');
  const at = tiles.indexOf(card);
  passFocus(tiles.slice(at).find(stays) ?? tiles.slice(0, at).findLast(stays) ?? grid);
};

/** The keys of a pool. Of several in one film the first that has a step to take back takes it. */
export const followPoolKeys = (container: HTMLElement, actions: Actions): (() => void) => {
  const stops = [
    followTileKeys(
      () => container.querySelector<HTMLElement>('.mp-footage-grid'),
      actions.shownFile,
    ),
    listenToKeys(
      () => container,
      (press) => {
        const target = press.target instanceof Element ? press.target : null;
        const direction = undoRedoShortcut(press);
        if (direction) {
          if (!target?.closest('.sections-page') && actions.step(direction)) press.preventDefault();
          return;
        }
        const { key, metaKey, ctrlKey, altKey } = press;
        if (!target || !container.contains(target) || metaKey || ctrlKey || altKey) return;
        if (key !== 'Delete' && key !== 'Backspace') return;
        if (target.closest(TEXT) || !actions.hasSelection()) return;
        press.preventDefault();
        passCardOn(target);
        actions.removeSelected();
      },
    ),
  ];
  return () => {
    for (const stop of stops) stop();
  };
};

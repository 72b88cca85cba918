import { desktopBridge } from '../../../bridge.ts';
import { isElementVisible } from '../../../shared/is-element-visible.ts';
import { undoRedoShortcut } from '../../../shared/undo-redo-shortcut.ts';

interface Actions {
  step(direction: 'undo' | 'redo'): boolean;
  hasSelection(): boolean;
  removeSelected(): void;
  /** The file that a look is asked for. */
  shownFile(): string | undefined;
}

const TEXT = 'input, textarea, select, [contenteditable="true"]';

const take = (press: KeyboardEvent): void => {
  press.preventDefault();
  press.stopPropagation();
};

/** The keys of a pool. Of several on screen the first that has a step to take back takes it. */
export const listenToKeys = (container: HTMLElement, actions: Actions): (() => void) => {
  const press = (event: KeyboardEvent) => {
    const target = event.target instanceof Element ? event.target : null;
    const direction = undoRedoShortcut(event);
    if (direction) {
      const isElsewhere = !isElementVisible(container) || target?.closest('.sections-page');
      if (!isElsewhere && actions.step(direction)) take(event);
      return;
    }
    if (event.defaultPrevented || !target || !container.contains(target)) return;
    const { key, metaKey, ctrlKey, altKey } = event;
    if (metaKey || ctrlKey) return;
    if ((key === 'Delete' || key === 'Backspace') && !altKey) {
      if (target.closest(TEXT) || !actions.hasSelection()) return;
      take(event);
      actions.removeSelected();
    } else if (key === ' ' && target.closest('.mp-footage-grid')) {
      if (target.closest('input, textarea, button')) return;
      take(event);
      const path = actions.shownFile();
      if (path)
        void desktopBridge()
          ?.quickLook(path)
          .catch(() => {});
    }
  };
  window.addEventListener('keydown', press, { capture: true });
  return () => window.removeEventListener('keydown', press, { capture: true });
};

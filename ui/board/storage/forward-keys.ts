import { undoRedoShortcut } from '../../shared/undo-redo-shortcut.ts';
import type { CanvasRef } from '../canvas/canvas-ref.ts';

const TAKES_SPACE = 'input, textarea, select, [contenteditable="true"]';

/** What the board does with a key it does for another window too; null: the key is not its own. */
const boardKey = (event: KeyboardEvent): KeyboardEventInit | null => {
  const shortcut = undoRedoShortcut(event);
  const { metaKey, ctrlKey, altKey, repeat } = event;
  if (shortcut)
    return {
      ...{ key: 'z', code: 'KeyZ', metaKey, ctrlKey, altKey, repeat },
      shiftKey: shortcut === 'redo',
    };
  const isSpace = event.code === 'Space' && !repeat;
  return isSpace && !(event.target as Element).matches(TAKES_SPACE)
    ? { key: ' ', code: 'Space' }
    : null;
};

/** The board's keys are heard in another window too. */
export const forwardKeys = (view: Window, canvas: CanvasRef): void => {
  view.addEventListener(
    'keydown',
    (event) => {
      const key = boardKey(event);
      if (!key) return;
      const press = new KeyboardEvent('keydown', { ...key, bubbles: true, cancelable: true });
      if (canvas.current?.dispatchEvent(press) !== false) return;
      event.preventDefault();
      event.stopPropagation();
    },
    true,
  );
};

import { undoRedoShortcut } from '../shared/undo-redo-shortcut.ts';
import type { Board } from './board.ts';

const TAKES_SPACE = 'input, textarea, video';

/** The board's keys in the whole window, until the returned function is called. */
export const followShortcuts = ({ undo, redo, monitor, arrange, notice }: Board): (() => void) => {
  const press = (event: KeyboardEvent): void => {
    const shortcut = undoRedoShortcut(event);
    if (event.defaultPrevented) return;
    if (shortcut) {
      event.preventDefault();
      (shortcut === 'undo' ? undo : redo)();
    } else if (event.code === 'Space' && !(event.target as Element).matches(TAKES_SPACE)) {
      event.preventDefault();
      monitor.toggle();
    } else if (event.key === 'Escape') {
      arrange((view) => (view.replaceTarget ? { ...view, replaceTarget: null } : view), {
        undoable: false,
      });
      notice.say('');
    }
  };
  window.addEventListener('keydown', press);
  return () => window.removeEventListener('keydown', press);
};

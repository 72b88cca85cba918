import type { FilmPlayer } from '../media/playing/film-player.ts';
import { undoRedoShortcut } from '../shared/undo-redo-shortcut.ts';
import type { BoardChanges } from './changes.ts';
import type { Notice } from './notice.ts';

const TAKES_SPACE = 'input, textarea, video';

interface Parts extends Pick<BoardChanges, 'undo' | 'redo' | 'arrange'> {
  monitor: Pick<FilmPlayer, 'toggle'>;
  notice: Pick<Notice, 'say'>;
}

/** The board's keys in the whole window, until the returned function is called. */
export const followShortcuts = ({ undo, redo, monitor, arrange, notice }: Parts): (() => void) => {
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

/*
 * Turns key presses into undo and redo, the monitor's play toggle, and Escape, which gives up a
 * pending replacement and clears the notice. The branches are tried in that order, and one press
 * runs at most one of them.
 */
import type { FilmPlayer } from '../media/playing/film-player.ts';
import { listenToKeys, takesSpace } from '../shared/keyboard.ts';
import { undoRedoShortcut } from '../shared/undo-redo-shortcut.ts';
import type { CanvasRef } from './canvas/canvas-ref.ts';
import type { BoardChanges } from './changes.ts';
import type { Notice } from './notice.ts';

interface Parts extends Pick<BoardChanges, 'undo' | 'redo' | 'arrange'> {
  monitor: Pick<FilmPlayer, 'toggle'>;
  notice: Pick<Notice, 'say'>;
  canvas: CanvasRef;
}

/** The board's keys, until the returned function is called. */
export const followShortcuts = (parts: Parts): (() => void) => {
  const { undo, redo, monitor, arrange, notice, canvas } = parts;
  const press = (event: KeyboardEvent): void => {
    const shortcut = undoRedoShortcut(event);
    if (shortcut) {
      event.preventDefault();
      (shortcut === 'undo' ? undo : redo)();
    } else if (event.code === 'Space' && !takesSpace(event.target)) {
      // Keeps the browser from scrolling the page with Space.
      event.preventDefault();
      monitor.toggle();
    } else if (event.key === 'Escape') {
      // Returning the same view when no replacement is pending leaves it unchanged, and a
      // cancelled one is no step for undo to return to.
      arrange((view) => (view.replaceTarget ? { ...view, replaceTarget: null } : view), {
        undoable: false,
      });
      notice.say('');
    }
  };
  // The canvas is passed as a function, so it is read from the ref when needed and not just once
  // here.
  return listenToKeys(() => canvas.current, press);
};

import { isElementVisible } from '../../../shared/is-element-visible.ts';
import { undoRedoShortcut } from '../../../shared/undo-redo-shortcut.ts';
import type { SongDesk } from '../song-desk.ts';

/** Frames of the film in a second. */
const RATE = 25;

/** One frame on or back, from the frame that is nearest. */
export const stepFrame = (time: number, frames: 1 | -1, length: number): number =>
  Math.min(length, Math.max(0, (Math.round(time * RATE) + frames) / RATE));

const CONTROLS = 'input, textarea, select, button, dialog, [role="dialog"]';

const takesKeys = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement && (target.isContentEditable || target.closest(CONTROLS) !== null);

/** The keys of the Song page, wherever in the window they are pressed. */
export const listenToKeys = (
  desk: SongDesk,
  editor: HTMLElement,
  filmLength: () => number,
): (() => void) => {
  const { player, edits } = desk;

  const act = (press: KeyboardEvent): void => {
    const { key, code, defaultPrevented, metaKey, ctrlKey, altKey, target } = press;
    if (defaultPrevented || metaKey || ctrlKey || altKey || !isElementVisible(editor)) return;
    const isOnKeys = takesKeys(target);
    if ((key === 'ArrowLeft' || key === 'ArrowRight') && !isOnKeys) {
      press.preventDefault();
      const { time } = player.state.getState();
      player.seek(stepFrame(time, key === 'ArrowRight' ? 1 : -1, filmLength()));
    }
    // With nothing to play they are left to the buttons that bring a song.
    if ((code !== 'Space' && key !== 'Enter') || filmLength() === 0) return;
    // A button is pressed by them: after a click the timeline has the focus, not its button.
    const isOwnSlider = editor.contains(target as Node) && !(target as Element).closest('button');
    if (isOnKeys && !isOwnSlider) return;
    press.preventDefault();
    if (!press.repeat) player.toggle();
  };

  /** Also with nothing to take back: nobody else is meant by them here. */
  const takeBack = (press: KeyboardEvent): void => {
    const step = isElementVisible(editor) ? undoRedoShortcut(press) : null;
    if (!step) return;
    press.preventDefault();
    press.stopPropagation();
    if (!desk.view.getState().dragged) edits[step]();
  };

  window.addEventListener('keydown', act);
  window.addEventListener('keydown', takeBack, { capture: true });
  return () => {
    window.removeEventListener('keydown', act);
    window.removeEventListener('keydown', takeBack, { capture: true });
  };
};

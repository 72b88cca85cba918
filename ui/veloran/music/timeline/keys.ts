import { FILM_FPS } from '../../../../common/films/frame-rate.ts';
import { listenToKeys } from '../../../shared/keyboard.ts';
import { undoRedoShortcut } from '../../../shared/undo-redo-shortcut.ts';
import type { SongDesk } from '../song-desk.ts';

/** One frame on or back, from the frame that is nearest. */
export const stepFrame = (time: number, frames: 1 | -1, length: number): number =>
  Math.min(length, Math.max(0, (Math.round(time * FILM_FPS) + frames) / FILM_FPS));

const CONTROLS = 'input, textarea, select, button, dialog, [role="dialog"]';

const takesKeys = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement && (target.isContentEditable || target.closest(CONTROLS) !== null);

/** The keys of the Song page. */
export const followSongKeys = (
  desk: SongDesk,
  editor: HTMLElement,
  filmLength: () => number,
): (() => void) => {
  const { player, edits } = desk;

  const play = (press: KeyboardEvent): void => {
    const { key, code, metaKey, ctrlKey, altKey, target } = press;
    if (metaKey || ctrlKey || altKey) return;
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

  return listenToKeys(
    () => editor,
    (press) => {
      const step = undoRedoShortcut(press);
      if (!step) return play(press);
      // Also with nothing to take back: nobody else is meant by them here.
      press.preventDefault();
      if (!desk.view.getState().dragged) edits[step]();
    },
  );
};

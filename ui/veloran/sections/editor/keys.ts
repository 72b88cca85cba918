/*
 * Plays and takes back edits from the keyboard while the editor is enabled and visible. A press is
 * first tried as undo or redo, and only otherwise as Space. The props are read at each press, so
 * the listener need not be renewed when they change.
 */
import { listenToKeys } from '../../../shared/keyboard.ts';
import { undoRedoShortcut } from '../../../shared/undo-redo-shortcut.ts';
import type { Editor } from './editor.ts';

/** Where Space means something else; `data-own-space` marks a part of a page, as its footage. */
const OWN_SPACE =
  'input, textarea, select, dialog, [role="dialog"], video, [data-own-space], button:not([data-song-play])';

const isTakenElsewhere = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement && (target.isContentEditable || target.closest(OWN_SPACE) !== null);

/** Space plays, and the usual keys undo and redo. */
export const followEditorKeys = (editor: Editor, root: HTMLElement): (() => void) => {
  const { view, player, edits } = editor;

  const play = (press: KeyboardEvent): void => {
    const { key, code, repeat, metaKey, ctrlKey, altKey, target } = press;
    // A held key repeats; without this check the song would start and stop over and over.
    if ((key !== ' ' && code !== 'Space') || repeat) return;
    if (metaKey || ctrlKey || altKey || isTakenElsewhere(target)) return;
    press.preventDefault();
    player.toggle();
  };

  return listenToKeys(
    () => root,
    (press) => {
      const { disabled = false, visible = true } = view.state.getState().given;
      if (disabled || !visible) return;
      const step = undoRedoShortcut(press);
      // The step is the name of the method to call. With nothing to take back, the press keeps its
      // usual effect.
      if (!step) play(press);
      else if (edits[step]()) press.preventDefault();
    },
  );
};

import { isElementVisible } from '../../../shared/is-element-visible.ts';
import { undoRedoShortcut } from '../../../shared/undo-redo-shortcut.ts';
import type { Editor } from './editor.ts';

/** Where Space means something else; `data-own-space` marks a part of a page, as its footage. */
const OWN_SPACE =
  'input, textarea, select, dialog, [role="dialog"], video, [data-own-space], button:not([data-song-play])';

const isTakenElsewhere = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement && (target.isContentEditable || target.closest(OWN_SPACE) !== null);

/** Space plays, and the usual keys undo and redo, wherever in the window they are pressed. */
export const listenToKeys = (editor: Editor, root: HTMLElement): (() => void) => {
  const { view, player, edits } = editor;
  const isListening = (): boolean => {
    const { disabled = false, visible = true } = view.state.getState().given;
    return !disabled && visible && isElementVisible(root);
  };

  const play = (press: KeyboardEvent): void => {
    const { key, code, repeat, metaKey, ctrlKey, altKey, defaultPrevented, target } = press;
    if ((key !== ' ' && code !== 'Space') || defaultPrevented || repeat) return;
    if (metaKey || ctrlKey || altKey || isTakenElsewhere(target) || !isListening()) return;
    press.preventDefault();
    player.toggle();
  };

  const takeBack = (press: KeyboardEvent): void => {
    const step = undoRedoShortcut(press);
    if (!step || !isListening() || !edits[step]()) return;
    press.preventDefault();
    press.stopPropagation();
  };

  window.addEventListener('keydown', play);
  window.addEventListener('keydown', takeBack, { capture: true });
  return () => {
    window.removeEventListener('keydown', play);
    window.removeEventListener('keydown', takeBack, { capture: true });
  };
};

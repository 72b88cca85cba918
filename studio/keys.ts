/*
 * Turns key presses into actions on the film. `followKeys` first lets focused fields, menus and
 * controls that use the space bar have their keys, then asks `actionOf` for the matching function
 * and runs it. The tables are built anew for each press, so they use the Shift key and the edit as
 * they are at that moment.
 */
import { listenToKeys, takesSpace } from '../ui/shared/keyboard.ts';
import { undoRedoShortcut } from '../ui/shared/undo-redo-shortcut.ts';
import { editDuration } from './model/edit.ts';
import type { Studio } from './studio.ts';

/**
 * Steps are in seconds: 0.04 is one frame at 25 frames a second. With Shift an arrow moves a whole
 * second.
 */
const FRAME = 0.04;
const SECOND = 1;

/** Fields, sliders among them, and open menus keep their keys. */
const keepsKeys = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest('input, textarea, [role="menu"]') !== null;

/**
 * The order decides: the space bar, then undo and redo, then named keys, then letters. Null means
 * that the press is not the film's.
 */
const actionOf = (studio: Studio, press: KeyboardEvent): (() => void) | null => {
  const { state, player, editing } = studio;
  const step = press.shiftKey ? SECOND : FRAME;
  const { edit } = state.getState();
  const keys: Record<string, () => void> = {
    Escape: () => {
      state.setState({ isReplacing: false });
      studio.closePreview();
    },
    Backspace: studio.removeSelected,
    Delete: studio.removeSelected,
    ArrowLeft: () => studio.seek(player.time() - step),
    ArrowRight: () => studio.seek(player.time() + step),
    ArrowUp: () => studio.seekCut(-1),
    ArrowDown: () => studio.seekCut(1),
    Home: () => studio.seek(0),
    End: () => studio.seek(edit ? editDuration(edit) : 0),
  };
  const letters: Record<string, () => void> = { s: studio.split, m: studio.toggleMute };
  if (press.code === 'Space') return studio.togglePlay;
  const travel = undoRedoShortcut(press);
  if (travel) return editing[travel];
  // With another key they belong to the system: who saves by habit must not cut the film.
  const isPlain = !press.ctrlKey && !press.metaKey && !press.altKey;
  // Only the letters ask for a plain press. They are matched in lower case, so they also work with
  // Shift or Caps Lock.
  return keys[press.key] ?? (isPlain ? (letters[press.key.toLowerCase()] ?? null) : null);
};

/** The film's keys, for as long as it is open. */
export const followKeys = (studio: Studio, element: () => Element | null): (() => void) =>
  listenToKeys(element, (press) => {
    if (keepsKeys(press.target) || (press.code === 'Space' && takesSpace(press.target))) return;
    const act = actionOf(studio, press);
    if (!act) return;
    // Comes after the check for an action, so that keys without one keep what the browser does
    // with them.
    press.preventDefault();
    act();
  });

import { undoRedoShortcut } from '../ui/shared/undo-redo-shortcut.ts';
import { editDuration } from './model/edit.ts';
import type { Studio } from './studio.ts';

const FRAME = 0.04;
const SECOND = 1;

/** Fields, sliders among them, and open menus keep their keys. */
const keepsKeys = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest('input, textarea, [role="menu"]') !== null;

const actionOf = (studio: Studio, press: KeyboardEvent): (() => void) | null => {
  const { state, player, editing } = studio;
  const step = press.shiftKey ? SECOND : FRAME;
  const { edit } = state.getState();
  const keys: Record<string, () => void> = {
    Escape: studio.closePreview,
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
  return keys[press.key] ?? (isPlain ? (letters[press.key.toLowerCase()] ?? null) : null);
};

/** The one place that hears the window's keys. */
export const listenToKeys = (studio: Studio): (() => void) => {
  const hear = (press: KeyboardEvent) => {
    const { edit, exported } = studio.state.getState();
    if (!edit || exported !== null || press.defaultPrevented || keepsKeys(press.target)) return;
    const act = actionOf(studio, press);
    if (!act) return;
    press.preventDefault();
    act();
  };
  window.addEventListener('keydown', hear);
  return () => window.removeEventListener('keydown', hear);
};

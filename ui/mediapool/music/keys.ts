/*
 * Turns keys into actions of the desk and its player. Undo and redo are looked for first, then
 * actionFor is asked for the rest. The browser's own response is held back only where one of the
 * two has an answer.
 */
import { listenToKeys, takesSpace } from '../../shared/keyboard.ts';
import { undoRedoShortcut } from '../../shared/undo-redo-shortcut.ts';
import { type MusicDesk, SONG_TRACK_HEIGHT, scaleOf } from './desk.ts';

const STEP_SECONDS = 1;
const TEXT = 'input, textarea, select, [contenteditable="true"]';

/** The keys of the timeline, wherever the focus is on its screen. */
export const followMusicKeys = (desk: MusicDesk, timeline: HTMLElement): (() => void) => {
  const { view, player } = desk;

  const actionFor = ({ key, metaKey, ctrlKey }: KeyboardEvent): (() => void) | undefined => {
    const letter = key.toLowerCase();
    // With Ctrl or Command held, no key gets as far as the plain ones below, so Ctrl+Home does not
    // seek.
    if (metaKey || ctrlKey) {
      if (letter === 'w') return desk.fit;
      if (letter === 'h')
        return () => view.setState({ heights: [SONG_TRACK_HEIGHT, SONG_TRACK_HEIGHT] });
      return undefined;
    }
    const { span } = scaleOf(desk);
    // Kept within the timeline: a step back from 0.4 seconds lands on 0, not on -0.6.
    const seekTo = (time: number) => () => player.seek(Math.min(span, Math.max(0, time)));
    const actions: Record<string, () => void> = {
      ' ': player.toggle,
      Home: seekTo(0),
      End: seekTo(span),
      ArrowLeft: seekTo(player.now() - STEP_SECONDS),
      ArrowRight: seekTo(player.now() + STEP_SECONDS),
    };
    return actions[key];
  };

  return listenToKeys(
    () => timeline,
    (event) => {
      const { key, target } = event;
      if (!(target instanceof Element) || target.closest(TEXT)) return;
      const direction = undoRedoShortcut(event);
      if (direction) {
        event.preventDefault();
        desk.step(direction);
        return;
      }
      if (key === 'Escape') view.setState({ selected: new Set() });
      // Here the space bar belongs to the focused element, and must not start or stop the music as
      // well.
      if (key === ' ' && takesSpace(target)) return;
      const act = actionFor(event);
      if (!act) return;
      event.preventDefault();
      act();
    },
  );
};

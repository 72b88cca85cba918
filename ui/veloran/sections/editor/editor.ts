import { followPointer, type PointerDrag } from '../../../kit/follow-pointer.ts';
import { isSameFile } from '../../../media/playing/model/song-file.ts';
import { createEdits, type Edits } from './edits.ts';
import type { SectionsEditorProps } from './given.ts';
import { followEditorKeys } from './keys.ts';
import { createLayout, type Layout } from './layout.ts';
import { createPlayer, type Player } from './player.ts';
import { createEditorView, type Drag, drawnSong, type EditorView } from './state.ts';
import { createWaveformLoading } from './waveform.ts';

interface EditorDrag extends Pick<PointerDrag, 'move' | 'drop'> {
  /** What it would leave behind; null shows nothing. */
  preview: () => Drag | null;
}

/** One showing of the sections editor. */
export interface Editor {
  view: EditorView;
  player: Player;
  layout: Layout;
  edits: Edits;
  /** The host gives something else. */
  take(given: SectionsEditorProps): void;
  /** Follows a pressed pointer; a drag before it ends. */
  drag(press: Parameters<typeof followPointer>[0], drag: EditorDrag): void;
  /** Leaves everything as it was before the drag. */
  endDrag(): void;
  focus(): void;
  /** Begins what goes on by itself; the returned function ends it. */
  open(root: HTMLElement): () => void;
}

const RETRY_MS = 5000;
const SAME_LENGTH_SECONDS = 0.1;

export const createEditor = (given: SectionsEditorProps): Editor => {
  const view = createEditorView(given);
  const { state } = view;
  const player = createPlayer(view);
  const layout = createLayout(view);
  const edits = createEdits(view, layout);
  const waveform = createWaveformLoading(view);
  let giveUp = (): void => {};
  let root: HTMLElement | null = null;

  /** The drive with the song may be back. */
  const retry = (): void => {
    if (state.getState().given.visible === false || !player.state.getState().error) return;
    void player.load();
    void waveform.load();
  };

  const editor: Editor = {
    view,
    player,
    layout,
    edits,

    take: (next) => {
      const { given: before } = state.getState();
      if (next === before) return;
      const { length } = view.timeline();
      state.setState({ given: next });
      if (next.disabled && !before.disabled) giveUp();
      if (next.disabled || next.visible === false) player.pause();
      // The songs' mix may come at any time: nothing on screen moves for it.
      const isOtherMusic = Math.abs(view.timeline().length - length) > SAME_LENGTH_SECONDS;
      if (!isSameFile(next.songs[0], before.songs[0])) {
        if (isOtherMusic) {
          giveUp();
          player.drop();
        }
        void player.load();
      }
      if (!isSameFile(drawnSong(next), drawnSong(before))) {
        if (isOtherMusic) state.setState({ waveform: null });
        void waveform.load();
      }
      layout.check();
    },

    drag: (press, { move, preview, drop }) => {
      giveUp();
      const end = () => {
        giveUp = () => {};
        state.setState({ drag: null });
      };
      giveUp = followPointer(press, {
        move,
        draw: () => state.setState({ drag: preview() }),
        drop: (release) => {
          end();
          drop(release);
        },
        cancel: end,
      });
    },
    endDrag: () => giveUp(),
    focus: () => root?.focus(),

    open: (element) => {
      root = element;
      void player.load();
      void waveform.load();
      layout.check();
      const stopKeys = followEditorKeys(editor, element);
      const timer = setInterval(retry, RETRY_MS);
      // A page out of sight draws no frames: its song would neither fade nor end.
      const hide = () => document.hidden && player.pause();
      window.addEventListener('focus', retry);
      document.addEventListener('visibilitychange', hide);
      return () => {
        root = null;
        stopKeys();
        clearInterval(timer);
        window.removeEventListener('focus', retry);
        document.removeEventListener('visibilitychange', hide);
        giveUp();
        waveform.drop();
        player.drop();
      };
    },
  };
  return editor;
};

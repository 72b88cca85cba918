import type { StudioPayload } from '../common/bridge/studio.ts';
import { mapTexts } from '../common/map-texts.ts';
import type { StudioSong } from '../common/projects/studio-edit.ts';
import { desktopBridge } from '../ui/bridge.ts';
import { addToast, dismissToast } from '../ui/kit/toasts.tsx';
import { findReplaced, watchOfflineFiles } from '../ui/media/offline-files.ts';
import { joinOtherWindows, movedFor, relinked } from '../ui/media/relinked.ts';
import { createEditing, type Editing } from './editing.ts';
import { loadStudioModel, readDurations } from './load.ts';
import { appendClip, removeClip, replaceClipSource, splitClipAt } from './model/clip-edits.ts';
import { clipStartTime, sourcesOf } from './model/edit.ts';
import { frameStart, inFrames } from './model/film-frames.ts';
import type { StudioShot } from './model/shots.ts';
import { nextCut } from './model/timeline.ts';
import { editIdOf } from './payload.ts';
import { createMonitor } from './playback/monitor.ts';
import type { Player } from './playback/player.ts';
import { followEdits } from './saving.ts';
import { createStudioStore, type StudioStore } from './state.ts';

/** One showing of the Studio: what its screen draws and calls. */
export interface Studio {
  payload: StudioPayload;
  state: StudioStore;
  editing: Editing;
  player: Player;
  /** Shows the film, or the shot that is previewed. */
  canvas: HTMLCanvasElement;
  open(): Promise<void>;
  /** Leaves nothing unsaved, then closes the window. */
  close(): Promise<void>;
  say(message: string, type?: 'success' | 'error'): void;

  togglePlay(): void;
  seek(time: number): void;
  seekCut(direction: 1 | -1): void;
  select(id: string | null): void;
  split(): void;
  removeSelected(): void;
  toggleMute(): void;
  setVolume(volume: number): void;

  /** A shot of the panel was chosen: it fills the selected moment, or is looked at first. */
  pickShot(shot: StudioShot): void;
  addShot(shot: StudioShot): void;
  swapIn(shot: StudioShot): void;
  closePreview(): void;
}

const TOAST_MS = 2600;
const EARLIER_EDIT =
  'This is your new film. Your changes to the earlier one are kept, and open again with that film.';
const EARLIER_EDIT_MS = 9000;
/** Beyond a cut, so that the clip behind it is seen. */
const INTO_CLIP = 0.01;

export const createStudio = (payload: StudioPayload): Studio => {
  const state = createStudioStore();
  const monitor = createMonitor(state, payload.debug);
  const { player, closePreview } = monitor;
  const editing = createEditing(state);
  const saving = followEdits(state, editIdOf(payload));

  const toasts: { news?: number; failure?: number } = {};
  let hasFailedToSave = false;

  const say: Studio['say'] = (message, type) => {
    const kind = type === 'error' ? 'failure' : 'news';
    const last = toasts[kind];
    if (last !== undefined) dismissToast(last);
    // Whoever was elsewhere meanwhile reads what went wrong, until it is closed.
    const durationMs = kind === 'failure' ? Infinity : TOAST_MS;
    toasts[kind] = addToast({ message, type, durationMs, isPlain: true });
  };

  const selected = () => {
    const { edit, selectedId } = state.getState();
    return edit?.clips.find(({ id }) => id === selectedId);
  };

  const seek = (time: number) => {
    closePreview();
    player.seek(time);
  };

  const swapIn = (shot: StudioShot) => {
    const clip = selected();
    if (!clip) return;
    editing.edit(replaceClipSource(clip.id, shot));
    state.setState({ isReplacing: false });
    closePreview();
    say('Shot swapped in', 'success');
  };

  // Its clip may be gone, as after an undo.
  state.subscribe(({ edit, selectedId }) => {
    if (edit && selectedId && !selected()) state.setState({ selectedId: null, isReplacing: false });
  });

  // What a new try comes to is told after it.
  state.subscribe(({ isExporting }, { isExporting: wasExporting }) => {
    const begins = isExporting && !wasExporting && !hasFailedToSave;
    if (begins && toasts.failure !== undefined) dismissToast(toasts.failure);
  });

  const followDrives = () =>
    watchOfflineFiles(
      () => {
        const { edit, shots } = state.getState();
        return edit ? [...shots, ...sourcesOf(edit, shots)] : [];
      },
      (offline) => {
        const before = state.getState();
        state.setState({ offline });
        for (const file of new Set(before.edit?.clips.map(({ file }) => file)))
          if (before.offline.has(file) !== offline.has(file)) player.renew(file);
        const isBack = ({ file }: StudioSong) => before.offline.has(file) && !offline.has(file);
        if (before.edit?.audio.some(isBack)) player.renewMusic();
      },
    );

  /** Where files lie by now that were moved since the Studio was opened: the film may still be read. */
  const moved = new Map<string, string>();

  const moveFiles = (files: Iterable<[from: string, to: string]>) => {
    // What is found in any window is told to all, and comes back from the disk.
    const moves = new Map([...files].filter(([from, to]) => moved.get(from) !== to));
    if (moves.size === 0) return;
    const follow = <Part>(part: Part): Part => mapTexts(part, (text) => moves.get(text) ?? text);
    // They may be back where they were: what was moved before must not be moved so again.
    for (const [from, to] of moved) moved.set(from, follow(to));
    for (const [from, to] of moves) moved.set(from, to);
    state.setState(({ shots }) => ({ shots: follow(shots) }));
    saving.follow(() => editing.amend(follow));
  };

  const followFootage = () => {
    desktopBridge()?.onStudioFilesMoved(({ projectId, moved: files }) => {
      if (projectId === payload.projectId) moveFiles(files);
    });
    joinOtherWindows();
    relinked.subscribe((news) => {
      const { edit, shots } = state.getState();
      // While it is opened, the main window tells what of it is this film's.
      if (!edit) return;
      const files = movedFor([...shots, ...sourcesOf(edit, shots)], news);
      moveFiles(files);
      // The main window, which would do it, may be closed.
      const { projectId } = payload;
      if (projectId) void desktopBridge()?.studioMoveFiles({ projectId, moved: [...files] });
    });
  };

  const load = async () => {
    followFootage();
    try {
      const { edit, shots, hasEarlierEdit } = mapTexts(
        await loadStudioModel(payload),
        (text) => moved.get(text) ?? text,
      );
      await findReplaced([...shots, ...sourcesOf(edit, shots)]);
      state.setState({ edit, shots });
      if (hasEarlierEdit) addToast({ message: EARLIER_EDIT, durationMs: EARLIER_EDIT_MS });
      followDrives();
      const lengths = await readDurations(shots);
      // They may have been found elsewhere meanwhile.
      const withLength = (shot: StudioShot) => ({
        ...shot,
        duration: shot.duration || lengths.get(shot.id) || 0,
      });
      state.setState((now) => ({ shots: now.shots.map(withLength) }));
    } catch (error) {
      state.setState({ failure: (error as Error).message });
    }
  };

  return {
    ...{ payload, state, editing, say, seek, swapIn, player, closePreview },
    canvas: monitor.canvas,
    open: load,
    close: async () => {
      if (!(await saving.flush()) && !hasFailedToSave) {
        hasFailedToSave = true;
        say('The film could not be saved. Check your disk space before closing it.', 'error');
        return;
      }
      const reply = await desktopBridge()
        ?.closeStudio()
        .catch(() => null);
      if (!reply?.ok) window.close();
    },

    togglePlay: () => {
      closePreview();
      player.toggle();
    },
    seekCut: (direction) => {
      const { edit } = state.getState();
      const cut = edit && nextCut(inFrames(edit), player.time(), direction);
      if (cut !== null) seek(cut);
    },
    select: (id) => {
      const { edit } = state.getState();
      state.setState(id ? { selectedId: id } : { selectedId: null, isReplacing: false });
      if (id && edit) seek(clipStartTime(inFrames(edit), id) + INTO_CLIP);
    },
    // The second part begins with the picture that is seen.
    split: () => editing.edit(splitClipAt(frameStart(player.time()))),
    removeSelected: () => {
      const clip = selected();
      if (clip) editing.edit(removeClip(clip.id));
    },
    toggleMute: () => state.setState(({ isMuted }) => ({ isMuted: !isMuted })),
    setVolume: (volume) => state.setState({ volume, isMuted: false }),

    pickShot: (shot) => {
      if (state.getState().isReplacing && selected()) swapIn(shot);
      else monitor.preview(shot);
    },
    addShot: (shot) => {
      editing.edit(appendClip(shot));
      closePreview();
      say('Added to the end of the film', 'success');
    },
  };
};

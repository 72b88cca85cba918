import { createStore } from 'zustand';
import type { ReelPickerClip, ReelSnapshot } from '../../../common/projects/reel-project.ts';
import { desktopBridge } from '../../bridge.ts';
import {
  addClips,
  clipsNeeded,
  EMPTY_REEL,
  FEWEST_PICKS,
  measureClip,
  resolvePicks,
  togglePick,
} from '../model/picks.ts';
import type { ReelOrder } from './run-request.ts';

/** One showing of the picker: the shots of a reel, its length and its song. */
export const createPicker = (
  initial: ReelSnapshot | null,
  onSnapshot: (reel: ReelSnapshot) => void,
) => {
  const state = createStore<ReelSnapshot>(() => initial ?? EMPTY_REEL);
  state.subscribe(onSnapshot);

  const measure = async ({ id, path }: ReelPickerClip): Promise<void> => {
    const duration = await desktopBridge()
      ?.getVideoDuration(path)
      .catch(() => null);
    if (duration && duration > 0) state.setState((reel) => measureClip(reel, id, duration));
  };

  const add = (paths: string[]): void => {
    const before = state.getState().clips;
    const clips = addClips(before, paths);
    if (clips === before) return;
    state.setState({ clips });
    for (const clip of clips.slice(before.length)) void measure(clip);
  };

  // Their picker was left before they were read.
  for (const clip of state.getState().clips) if (clip.duration === null) void measure(clip);

  return {
    state,
    add,
    chooseClips: async () => add((await desktopBridge()?.selectVideoFiles()) ?? []),
    chooseSong: async () => {
      const [songPath] = (await desktopBridge()?.selectAudioFiles()) ?? [];
      if (songPath) state.setState({ songPath });
    },
    setLength: (length: number) => state.setState({ length }),
    setSongStart: (seconds: number) =>
      state.setState({ songStart: Math.max(0, Number.isFinite(seconds) ? seconds : 0) }),
    toggle: (key: string) => state.setState(({ picked }) => ({ picked: togglePick(picked, key) })),
    expand: (id: string, expanded: boolean) =>
      state.setState(({ clips }) => ({
        clips: clips.map((clip) => (clip.id === id ? { ...clip, expanded } : clip)),
      })),
  };
};

export type Picker = ReturnType<typeof createPicker>;

/** What a reel of these picks still lacks; null: it can be made. */
export const whatIsLacking = (reel: ReelSnapshot): string | null => {
  if (resolvePicks(reel).length < FEWEST_PICKS) return `Pick at least ${FEWEST_PICKS} clips`;
  return reel.songPath ? null : 'Choose a song';
};

/** Clips that would have to come again to fill the reel's length. */
export const isShort = (reel: ReelSnapshot): boolean =>
  resolvePicks(reel).length < clipsNeeded(reel.length);

export const orderOf = (reel: ReelSnapshot, allowReuse: boolean): ReelOrder | null => {
  const { length, songPath, songStart } = reel;
  if (!songPath) return null;
  return { allowReuse, length, songPath, songStart, clips: resolvePicks(reel) };
};

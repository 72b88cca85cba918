/*
 * Keeps what one picker shows in two zustand stores, the reel snapshot and the measured length of
 * its song, together with the actions that change them. Files enter by path at once; their
 * durations are asked of the desktop bridge and written in when they arrive. The functions at the
 * end work on a snapshot alone: they tell what still keeps it from being made, and turn it into
 * the order for a run.
 */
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

/** Null for a file that cannot be read. */
const lengthOf = async (path: string): Promise<number | null> => {
  const seconds = await desktopBridge()
    ?.getVideoDuration(path)
    .catch(() => null);
  // Zero, NaN, a failed call and an absent bridge all end as null, so callers have one case to
  // test.
  return seconds && seconds > 0 ? seconds : null;
};

/** One showing of the picker: the shots of a reel, its length and its song. */
export const createPicker = (initial: ReelSnapshot | null) => {
  const state = createStore<ReelSnapshot>(() => initial ?? EMPTY_REEL);
  const song = createStore<{ seconds: number | null }>(() => ({ seconds: null }));

  const measure = async ({ id, path }: ReelPickerClip): Promise<void> => {
    const duration = await lengthOf(path);
    // An unreadable clip stays unmeasured, so the next picker opened with it asks again.
    if (duration) state.setState((reel) => measureClip(reel, id, duration));
  };

  const measureSong = async (path: string): Promise<void> => {
    const seconds = await lengthOf(path);
    // Another song may have been chosen meanwhile: a late answer must not replace that one's
    // length.
    if (state.getState().songPath === path) song.setState({ seconds });
  };

  const add = (paths: string[]): void => {
    const before = state.getState().clips;
    const clips = addClips(before, paths);
    // The same array back means that nothing was added, so nobody is told of a change.
    if (clips === before) return;
    state.setState({ clips });
    // Relies on new clips standing at the end: with 3 before and 5 now, the last two are measured.
    for (const clip of clips.slice(before.length)) void measure(clip);
  };

  const { clips, songPath } = state.getState();
  // Their picker was left before they were read.
  for (const clip of clips) if (clip.duration === null) void measure(clip);
  if (songPath) void measureSong(songPath);

  return {
    state,
    song,
    add,
    chooseClips: async () => add((await desktopBridge()?.selectVideoFiles()) ?? []),
    chooseSong: async () => {
      // Only the first file counts; with none chosen the present song stays.
      const [songPath] = (await desktopBridge()?.selectAudioFiles()) ?? [];
      if (!songPath) return;
      state.setState({ songPath });
      await measureSong(songPath);
    },
    setLength: (length: number) => state.setState({ length }),
    // An emptied number field gives NaN, which becomes 0, as -5 does.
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
  // Picks are asked for before the song, so only one thing is named at a time.
  if (resolvePicks(reel).length < FEWEST_PICKS) return `Pick at least ${FEWEST_PICKS} clips`;
  return reel.songPath ? null : 'Choose a song';
};

/** Clips that would have to come again to fill the reel's length. */
export const isShort = (reel: ReelSnapshot): boolean =>
  resolvePicks(reel).length < clipsNeeded(reel.length);

export const orderOf = (reel: ReelSnapshot, allowReuse: boolean): ReelOrder | null => {
  const { length, songPath, songStart } = reel;
  // Only the song is checked here; the fewest picks are the concern of whatIsLacking.
  if (!songPath) return null;
  return { allowReuse, length, songPath, songStart, clips: resolvePicks(reel) };
};

import { createStore, type StoreApi } from 'zustand/vanilla';
import type { SpeechClip } from '../../../common/films/documentary.ts';
import type { ScriptClip } from '../../../common/films/script.ts';
import { createMemory } from '../../../common/memory.ts';
import { desktopBridge } from '../../bridge.ts';
import { resolveMediaUrl } from '../../media/media-address.ts';
import { isReplaced } from '../../media/replaced-files.ts';
import { createRuns, type StillCurrent } from '../../shared/latest-run.ts';
import { pause } from '../../shared/pause.ts';
import { clipRanges, clipSpeechDuration } from '../model/clips.ts';
import type { ViewerControl } from './viewer/clip-viewer.tsx';
import type { ViewerClip, ViewerReport } from './viewer/model/viewer-clip.ts';

interface PlayingState {
  clip: ViewerClip | null;
  /** What may be played next, opened before it is asked for; the newest first. */
  ready: ViewerClip[];
  /** Id of the clip whose preview is being made. */
  loading: string | null;
  notice: string;
}

/** The clip that is heard, of the script or of the transcript. */
export interface Playing {
  state: StoreApi<PlayingState>;
  report: StoreApi<ViewerReport>;
  /** Filled by the viewer. */
  control: { current: ViewerControl | null };
  load(clip: ScriptClip, autoplay: boolean): Promise<void>;
  /** The clip can be played by a press, until the returned function is called. */
  offer(clip: ScriptClip): () => void;
  /** The pointer is on the clip's card: once it rests there, the clip is opened unseen. */
  approach(clip: ScriptClip): Promise<void>;
  /** The clip is about to be played: opened at once, and its preview is begun. */
  prepare(clip: ScriptClip): Promise<void>;
  /** What is still being opened does not start by itself either. */
  pause(): void;
  unload(): void;
  /** The viewer could not play what it was given. */
  fail(): void;
  /** Nor what was to come: it is told when it is played. */
  failReady(clip: ViewerClip): void;
}

const CLIP_UNAVAILABLE = 'Clip unavailable.';
const SILENCE: ViewerReport = { id: null, path: null, playing: false, time: null };

/** Longer speech is not made into a film of its own. */
const LONG_SECONDS = 60;
/** A card that the pointer or the list only passes opens no file. */
const REST_MS = 80;
/** Each holds its file and a decoder. */
const MOST_READY = 3;
/** Between two that are opened unasked: what is pressed must not wait for all of them. */
const APART_MS = 400;
/** Words are cut one after the other: no film is made of what lies between two cuts. */
const CUTTING_MS = 1000;

const previewKey = (clip: SpeechClip): string =>
  JSON.stringify([clip.path, clip.audioPath, clipRanges(clip)]);

/** The camera's own file halts at every word that was left out. */
const isPreviewed = (clip: SpeechClip): boolean =>
  clipRanges(clip).length > 1 && clipSpeechDuration(clip) <= LONG_SECONDS;

export const createPlaying = (): Playing => {
  const state = createStore<PlayingState>(() => ({
    ...{ clip: null, ready: [] },
    ...{ loading: null, notice: '' },
  }));
  const report = createStore<ViewerReport>(() => SILENCE);
  const control: Playing['control'] = { current: null };
  const runs = createRuns();
  const preparations = createRuns();
  const offers = createRuns();
  const offered = new Set<ScriptClip>();
  const previews = createMemory<string>();
  /** Addresses of those that are made. */
  const made = new Map<string, string>();
  /** Cameras' files that this page cannot play. */
  const unplayable = new Set<string>();
  let loads = 0;
  /** The clip that was asked for last, once it is open. */
  let startsItself = false;

  const loadClipPreview = ({ path: file, audioPath: audioFile, ...clip }: SpeechClip) => {
    const ranges = clipRanges(clip);
    const key = previewKey({ path: file, audioPath: audioFile, ...clip });
    return previews(key, async () => {
      // It would be made of another wedding's clip.
      if ([file, audioFile ?? ''].some(isReplaced)) throw new Error(CLIP_UNAVAILABLE);
      const path = await desktopBridge()?.documentaryPreview({ file, audioFile, ranges });
      const url = path && (await resolveMediaUrl(path));
      if (!url) throw new Error(CLIP_UNAVAILABLE);
      made.set(key, url);
      return url;
    });
  };

  const makePreview = async (clip: SpeechClip) =>
    unplayable.has(clip.path) || isPreviewed(clip) ? loadClipPreview(clip) : null;

  /** At once, with the recorder that is heard in its place. */
  const cameraFile = async (clip: SpeechClip) => {
    if (unplayable.has(clip.path)) return null;
    const { path, audioPath } = clip;
    const [url, audioUrl] = await Promise.all([
      resolveMediaUrl(path),
      audioPath ? resolveMediaUrl(audioPath) : null,
    ]);
    return url && (audioUrl || !audioPath) ? { url, audioUrl } : null;
  };

  const whatToPlay = async (clip: SpeechClip) => {
    const ranges = clipRanges(clip);
    const file = made.has(previewKey(clip)) ? null : await cameraFile(clip);
    if (file)
      return { ...file, ranges, start: ranges[0]?.start ?? 0, end: ranges.at(-1)?.end ?? 0 };
    const url = await loadClipPreview(clip);
    return { url, audioUrl: null, start: 0, end: clipSpeechDuration(clip) };
  };

  const open = async (clip: ScriptClip): Promise<ViewerClip> => {
    const played = await whatToPlay(clip);
    const { ranges, ...rest } = clip;
    const sourceRanges = clipRanges(clip);
    return { ...rest, ...played, sourceRanges, autoplay: false, playToken: ++loads };
  };

  /** What fails here is told when the clip is played. */
  const makeReady = async (clip: ScriptClip, still: StillCurrent) => {
    const opened = await open(clip).catch(() => null);
    const { clip: held, ready } = state.getState();
    if (!opened || !still() || held?.id === clip.id) return;
    const others = ready.filter(({ id }) => id !== clip.id);
    state.setState({ ready: [opened, ...others].slice(0, MOST_READY) });
  };

  const openOffered = async () => {
    const still = offers.begin();
    await pause(REST_MS);
    for (const clip of [...offered].slice(0, MOST_READY)) {
      if (!still()) return;
      const isReady = state.getState().ready.some(({ id }) => id === clip.id);
      if (isReady || unplayable.has(clip.path)) continue;
      await makeReady(clip, still);
      await pause(APART_MS);
    }
    await pause(CUTTING_MS);
    // Beside a recorder the picture of the camera's file is late after each word that was left out.
    for (const clip of [...offered].filter(isPreviewed)) {
      if (!still()) return;
      await makePreview(clip).catch(() => null);
      if (state.getState().ready.some(({ id }) => id === clip.id)) await makeReady(clip, still);
    }
  };

  const offer: Playing['offer'] = (clip) => {
    offered.add(clip);
    void openOffered();
    return () => {
      offered.delete(clip);
      const { ready } = state.getState();
      state.setState({ ready: offered.size > 0 ? ready.filter(({ id }) => id !== clip.id) : [] });
      void openOffered();
    };
  };

  const approach: Playing['approach'] = async (clip) => {
    const still = preparations.begin();
    await pause(REST_MS);
    // A long preview is not made for a look.
    if (still() && !unplayable.has(clip.path)) await makeReady(clip, still);
  };

  const prepare: Playing['prepare'] = async (clip) => {
    const still = preparations.begin();
    const preview = makePreview(clip).catch(() => null);
    await makeReady(clip, still);
    // Heard without a halt at its cuts.
    if (await preview) await makeReady(clip, still);
  };

  const load: Playing['load'] = async (clip, autoplay) => {
    const still = runs.begin();
    startsItself = autoplay;
    const { clip: before } = state.getState();
    // What is still to start must not be heard beside the next clip.
    const held = before && { ...before, autoplay: false };
    state.setState({ clip: held, loading: clip.id, notice: '' });
    try {
      const opened = await open(clip);
      if (!still()) return;
      state.setState({ clip: { ...opened, autoplay: startsItself }, loading: null });
      // For the next time.
      makePreview(clip).catch(() => {});
    } catch (error) {
      if (!still()) return;
      console.warn('[documentary] a clip has no preview', error);
      state.setState({ loading: null, notice: CLIP_UNAVAILABLE });
    }
  };

  return {
    ...{ state, report, control, load, offer, approach, prepare },
    pause: () => {
      startsItself = false;
      if (report.getState().playing) control.current?.toggle();
    },
    unload: () => {
      runs.drop();
      preparations.drop();
      state.setState({ clip: null, loading: null });
    },
    fail: () => {
      const { clip } = state.getState();
      // What was taken away while it was opened.
      if (!clip) return;
      state.setState({ clip: null });
      if (!clip.ranges) return state.setState({ notice: CLIP_UNAVAILABLE });
      unplayable.add(clip.path);
      void load({ ...clip, id: clip.id ?? '', ranges: clip.sourceRanges }, startsItself);
    },
    failReady: (failed) =>
      state.setState(({ ready }) => ({ ready: ready.filter((clip) => clip !== failed) })),
  };
};

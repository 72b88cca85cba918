import type { Mp4VideoTrack } from '../mp4/mp4-track.ts';
import type { Decode } from './decoder.ts';

export const SCRUB_BITMAP_LIMIT = 220;

type FrameCallback = (bitmap: ImageBitmap | null) => void;

/** The file being scrubbed with the page's own decoder. */
export interface ScrubState {
  path: string;
  track: Mp4VideoTrack;
  /** Late results of a state that was dropped are released instead of kept. */
  dropped: boolean;
  /** Raised by each opening of the file: older frame requests then answer nothing. */
  token: number;
  /** By sample, the one stored first in front. */
  bitmaps: Map<number, ImageBitmap>;
  waiters: Map<number, Set<FrameCallback>>;
  /** The decode loop, and the decode that it waits for. */
  decoding: Promise<void> | null;
  decode: Decode | null;
  /** What the decode loop should reach next. */
  wanted: number | null;
  keyDecodes: Map<number, Promise<ImageBitmap | null>>;
  /** The last sample served; it tells the direction of movement. */
  lastSample: number | null;
  /** The key frame of the last synchronous request. */
  lastKey: number | null;
}

export const createScrubState = (path: string, track: Mp4VideoTrack): ScrubState => ({
  path,
  track,
  dropped: false,
  token: 0,
  bitmaps: new Map(),
  waiters: new Map(),
  decoding: null,
  decode: null,
  wanted: null,
  keyDecodes: new Map(),
  lastSample: null,
  lastKey: null,
});

export const answerWaiters = (
  state: ScrubState,
  sample: number,
  bitmap: ImageBitmap | null,
): void => {
  const waiting = state.waiters.get(sample);
  state.waiters.delete(sample);
  for (const answer of waiting ?? []) answer(bitmap);
};

/** Takes over a picture: it is released when its place is needed or the file is dropped. */
export const storeScrubBitmap = (state: ScrubState, sample: number, bitmap: ImageBitmap): void => {
  if (state.dropped) {
    bitmap.close();
    return;
  }
  state.bitmaps.get(sample)?.close();
  state.bitmaps.set(sample, bitmap);
  for (const [oldest, old] of state.bitmaps) {
    if (state.bitmaps.size <= SCRUB_BITMAP_LIMIT) break;
    old.close();
    state.bitmaps.delete(oldest);
  }
  answerWaiters(state, sample, bitmap);
};

/** Null when the frame did not come in time. */
export const waitForFrame = (
  state: ScrubState,
  sample: number,
  timeoutMs: number,
): Promise<ImageBitmap | null> =>
  new Promise((resolve) => {
    const waiting = state.waiters.get(sample) ?? new Set();
    state.waiters.set(sample, waiting);
    const answer: FrameCallback = (bitmap) => {
      clearTimeout(timer);
      resolve(bitmap);
    };
    const timer = setTimeout(() => {
      waiting.delete(answer);
      resolve(null);
    }, timeoutMs);
    waiting.add(answer);
  });

/** The cached frame closest to a sample, an earlier one before a later one. */
export const nearbyCachedFrame = (
  state: ScrubState,
  sample: number,
  reach = 12,
): ImageBitmap | null => {
  for (let distance = 1; distance <= reach; distance++) {
    const bitmap = state.bitmaps.get(sample - distance) ?? state.bitmaps.get(sample + distance);
    if (bitmap) return bitmap;
  }
  return null;
};

export const disposeScrubState = (state: ScrubState): void => {
  state.dropped = true;
  state.token++;
  state.wanted = null;
  for (const sample of [...state.waiters.keys()]) answerWaiters(state, sample, null);
  state.decode?.cancel();
  for (const bitmap of state.bitmaps.values()) bitmap.close();
  state.bitmaps.clear();
};

/*
 * Serves preview frames of one MP4 file at a time from a cache of decoded bitmaps, and starts the
 * decoding that fills it. Opening loads the track index, checks the codec and sets up the one
 * shared state that both kinds of frame request read; without it they answer null. The
 * asynchronous request may wait for a decode, the synchronous one answers from the cache at once.
 * Bitmaps handed out still belong to the state, which closes them on eviction or disposal.
 */
import { loadMp4Index } from '../mp4/mp4-index.ts';
import { keyFrameAtOrBefore, sampleAtTime } from '../mp4/samples.ts';
import { isCodecSupported } from './decoder.ts';
import {
  decodeKeyFrame,
  prefetchAdjacentGop,
  SCRUB_FRAME_WIDTH,
  scheduleGopDecode,
} from './gop-decoding.ts';
import {
  createScrubState,
  disposeScrubState,
  nearbyCachedFrame,
  type ScrubState,
  waitForFrame,
} from './scrub-state.ts';

const FRAME_TIMEOUT_MS = 2000;
const INEXACT_REACH = 90;

let current: ScrubState | null = null;
/** Raised by each opening and closing: an opening that was overtaken leaves everything alone. */
let openings = 0;

/** Opens a file for the page's own decoder; null when it cannot take the file. */
export const openIndexedScrub = async (path: string) => {
  const opening = ++openings;
  const isWanted = () => opening === openings;
  const track = await loadMp4Index(path, isWanted);
  // Another opening or a close can come during either await, so both are followed by a new check
  // before `current` is touched.
  if (!track?.sampleCount || !isWanted()) return null;
  if (!(await isCodecSupported(track)) || !isWanted()) return null;
  // Reopening the same path with the same track object keeps its bitmaps; only the token rises, so
  // older waits answer null.
  if (current && (current.path !== path || current.track !== track)) {
    disposeScrubState(current);
    current = null;
  }
  current ??= createScrubState(path, track);
  current.token++;
  return {
    width: track.width || SCRUB_FRAME_WIDTH,
    height: track.height || 360,
    duration: track.duration,
    rotation: track.rotation,
  };
};

export const closeIndexedScrub = (): void => {
  openings++;
  if (current) disposeScrubState(current);
  current = null;
};

/** The frame at a time, or a close neighbour that is there already. */
export const indexedScrubFrame = async (seconds: number): Promise<ImageBitmap | null> => {
  const state = current;
  if (!state) return null;
  const { token } = state;
  const sample = sampleAtTime(state.track, seconds);
  const cached = state.bitmaps.get(sample);
  if (cached) {
    prefetchAdjacentGop(state, sample);
    return cached;
  }
  const neighbour = nearbyCachedFrame(state, sample, 3);
  if (neighbour) {
    scheduleGopDecode(state, sample);
    return neighbour;
  }
  // The waiter is registered before decoding is scheduled, since a stored bitmap answers only
  // those already waiting.
  const arrival = waitForFrame(state, sample, FRAME_TIMEOUT_MS);
  scheduleGopDecode(state, sample);
  const received = await arrival;
  if (state.token !== token) return null;
  prefetchAdjacentGop(state, sample);
  return state.bitmaps.get(sample) ?? received ?? nearbyCachedFrame(state, sample);
};

const startDecoding = (state: ScrubState, sample: number, key: number): void => {
  const cached = state.bitmaps.has(sample);
  const sameGroup = key === state.lastKey;
  state.lastKey = key;
  if (sameGroup) {
    if (!cached) scheduleGopDecode(state, sample);
    prefetchAdjacentGop(state, sample);
  } else if (!cached) {
    // On entering another group only its key frame is decoded; a further request in that group
    // starts the rest.
    void decodeKeyFrame(state, key);
  }
};

const nearestCachedFrame = (
  { bitmaps }: ScrubState,
  sample: number,
  key: number,
): ImageBitmap | null => {
  // Reaches back at least to two samples before the key frame: sample 250 with key 100 gives 152,
  // so down to 98; with key 240 the minimum of 90 applies.
  const reachBack = Math.max(INEXACT_REACH, sample - key + 2);
  for (let distance = 1; distance <= reachBack; distance++) {
    const bitmap = bitmaps.get(sample - distance);
    if (bitmap) return bitmap;
  }
  for (let distance = 1; distance <= INEXACT_REACH; distance++) {
    const bitmap = bitmaps.get(sample + distance);
    if (bitmap) return bitmap;
  }
  return null;
};

/** What can be shown at once; whatever the exact frame needs is started. */
export const bestCachedFrame = (seconds: number) => {
  const state = current;
  if (!state) return null;
  const sample = sampleAtTime(state.track, seconds);
  const key = keyFrameAtOrBefore(state.track, sample);
  startDecoding(state, sample, key);
  const exact = state.bitmaps.get(sample);
  if (exact) return { bitmap: exact, exact: true };
  return { bitmap: nearestCachedFrame(state, sample, key), exact: false };
};

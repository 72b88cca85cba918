import { decodingStart, keyFrameAtOrBefore, nextKeyFrame } from '../mp4/samples.ts';
import { decodeSamples } from './decoder.ts';
import {
  answerWaiters,
  nearbyCachedFrame,
  type ScrubState,
  storeScrubBitmap,
} from './scrub-state.ts';

export const SCRUB_FRAME_WIDTH = 640;

const FRAMES_PAST_WANTED = 13;
const LEAST_SPAN = 26;
const DECODES_PER_LOOP = 6;
const KEY_DECODES_AT_ONCE = 3;
const KEY_DECODE_TIMEOUT_MS = 1500;
const PREFETCH_DEPTH = 10;

/** Decodes the samples from a key frame up to another, which is not included. */
export const decodeGopRange = async (
  state: ScrubState,
  from: number,
  to: number,
): Promise<void> => {
  const { path, track } = state;
  const isWanted = (sample: number) => !state.bitmaps.has(sample);
  state.decode = decodeSamples(
    { path, track, from, to, width: SCRUB_FRAME_WIDTH, isWanted },
    (sample, bitmap) => storeScrubBitmap(state, sample, bitmap),
  );
  await state.decode.done;
  state.decode = null;
};

const followWanted = async (state: ScrubState): Promise<void> => {
  const { track } = state;
  for (let turn = 0; turn < DECODES_PER_LOOP; turn++) {
    const { wanted } = state;
    if (wanted === null || state.bitmaps.has(wanted)) break;
    const start = decodingStart(track, wanted);
    const end = Math.max(wanted + FRAMES_PAST_WANTED, start + LEAST_SPAN);
    await decodeGopRange(state, start, Math.min(nextKeyFrame(track, wanted), end));
    if (state.wanted === wanted) break;
  }
  state.decoding = null;
  for (const sample of [...state.waiters.keys()]) {
    answerWaiters(state, sample, state.bitmaps.get(sample) ?? nearbyCachedFrame(state, sample));
  }
};

/** Has the one decode loop reach a sample, whatever it was after before. */
export const scheduleGopDecode = (state: ScrubState, sample: number): void => {
  state.wanted = sample;
  // With nothing to decode the loop would end before it is kept here, and then seem to run for good.
  if (!state.bitmaps.has(sample)) state.decoding ??= followWanted(state);
};

/** Decodes the neighbouring group in the direction of movement before it is needed. */
export const prefetchAdjacentGop = (state: ScrubState, sample: number): void => {
  const { track, bitmaps } = state;
  const forward = state.lastSample === null || sample >= state.lastSample;
  state.lastSample = sample;
  if (state.decoding) return;
  const key = keyFrameAtOrBefore(track, sample);
  if (forward) {
    const next = nextKeyFrame(track, key);
    if (next >= track.sampleCount || bitmaps.has(next)) return;
    scheduleGopDecode(state, Math.min(next + PREFETCH_DEPTH, track.sampleCount - 1));
  } else if (key > 0 && !bitmaps.has(key - 1)) {
    scheduleGopDecode(state, key - 1);
  }
};

const decodeAlone = async (state: ScrubState, sample: number): Promise<ImageBitmap | null> => {
  const { path, track } = state;
  const { done, cancel } = decodeSamples(
    { path, track, from: sample, to: sample + 1, width: SCRUB_FRAME_WIDTH },
    (_sample, bitmap) => storeScrubBitmap(state, sample, bitmap),
  );
  const timer = setTimeout(cancel, KEY_DECODE_TIMEOUT_MS);
  await done;
  clearTimeout(timer);
  return state.bitmaps.get(sample) ?? null;
};

/** Shows something of a new place quickly: its key frame alone. */
export const decodeKeyFrame = async (
  state: ScrubState,
  sample: number,
): Promise<ImageBitmap | null> => {
  const cached = state.bitmaps.get(sample);
  if (cached) return cached;
  const running = state.keyDecodes.get(sample);
  if (running) return running;
  if (state.keyDecodes.size >= KEY_DECODES_AT_ONCE) return null;
  const decode = decodeAlone(state, sample).finally(() => state.keyDecodes.delete(sample));
  state.keyDecodes.set(sample, decode);
  return decode;
};

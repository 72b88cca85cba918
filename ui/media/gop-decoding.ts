/*
 * Fills a cache of small pictures for scrubbing through a video. A wanted sample is reached by
 * decoding from its key frame on, in a loop that reads the shared state anew each turn, so a
 * target that moves during a decode can be followed without a second loop. Prefetching uses the
 * same loop for the neighbouring group, while lone key frames get short-lived decoders of their
 * own. All of them store through one function, which settles who owns a bitmap when two decodes
 * yield the same sample.
 */
import { closeDecoder, openDecoder, sampleChunk, shrinkFrame } from './decoder.ts';
import {
  keyFrameAtOrBefore,
  nextKeyFrame,
  readSamples,
  sampleSize,
  sampleTimestamp,
} from './samples.ts';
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

/** Takes a decoded frame into the cache and answers the sample's cached picture. */
const keepFrame = async (
  state: ScrubState,
  sample: number,
  frame: VideoFrame,
): Promise<ImageBitmap | null> => {
  const bitmap = await shrinkFrame(frame, state.track, SCRUB_FRAME_WIDTH);
  if (!bitmap) return null;
  const cached = state.bitmaps.get(sample);
  // Checked after the wait, since another decode may have stored this sample or the state may have
  // been dropped meanwhile; the surplus bitmap is released and the cached one stays valid.
  if (state.dropped || cached) {
    bitmap.close();
    return cached ?? null;
  }
  storeScrubBitmap(state, sample, bitmap);
  return bitmap;
};

/** Decodes the samples from a key frame up to another, which is not included. */
export const decodeGopRange = async (
  state: ScrubState,
  from: number,
  to: number,
): Promise<boolean> => {
  const { track } = state;
  const bytes = await readSamples(state.path, track, from, to);
  if (!bytes || state.dropped) return false;

  // Frames come out in display order, which can differ from decoding order, so the timestamp is
  // what leads back to the sample.
  const sampleOf = new Map<number, number>();
  for (let sample = from; sample < to; sample++) {
    sampleOf.set(sampleTimestamp(track, sample), sample);
  }
  const kept: Promise<unknown>[] = [];
  let sound = true;
  try {
    const decoder = openDecoder(
      track,
      (frame) => {
        const sample = sampleOf.get(frame.timestamp);
        if (state.dropped || sample === undefined || state.bitmaps.has(sample)) frame.close();
        else kept.push(keepFrame(state, sample, frame));
      },
      () => {
        sound = false;
      },
    );
    state.decoder = decoder;
    // Offsets count from the start of the file, but the bytes begin at the first sample: with
    // offsets 5000 and 5800, the second sample starts at 800.
    const spanStart = track.offsets[from] as number;
    for (let sample = from; sample < to; sample++) {
      const start = (track.offsets[sample] as number) - spanStart;
      const data = bytes.subarray(start, start + sampleSize(track, sample));
      decoder.decode(sampleChunk(track, sample, data));
    }
    await decoder.flush();
  } catch {
    sound = false;
  }
  closeDecoder(state.decoder);
  state.decoder = null;
  // A flushed decoder has put out its frames, but shrinking them may still be going on; callers
  // look in the cache right after this.
  await Promise.all(kept);
  return sound;
};

const followWanted = async (state: ScrubState): Promise<void> => {
  const { track } = state;
  for (let turn = 0; turn < DECODES_PER_LOOP; turn++) {
    const { wanted } = state;
    if (wanted === null || state.bitmaps.has(wanted)) break;
    const key = keyFrameAtOrBefore(track, wanted);
    // For sample 100 with its key frame at 90 this gives max(113, 116) = 116; a next key frame at
    // 110 cuts the range to 110.
    const end = Math.max(wanted + FRAMES_PAST_WANTED, key + LEAST_SPAN);
    await decodeGopRange(state, key, Math.min(nextKeyFrame(track, key), end));
    // An unchanged target ends the loop even if its picture did not come, so a sample that cannot
    // be decoded is not tried over and over.
    if (state.wanted === wanted) break;
  }
  state.decoding = null;
  // Waiters whose sample was not decoded get a nearby picture instead. The keys are copied so that
  // the map may change during the loop.
  for (const sample of [...state.waiters.keys()]) {
    answerWaiters(state, sample, state.bitmaps.get(sample) ?? nearbyCachedFrame(state, sample));
  }
};

/** Has the one decode loop reach a sample, whatever it was after before. */
export const scheduleGopDecode = (state: ScrubState, sample: number): void => {
  state.wanted = sample;
  state.decoding ??= followWanted(state);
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
    // With the next key frame at 250 the target is 260, so the range runs from 250 to at most 276.
    scheduleGopDecode(state, Math.min(next + PREFETCH_DEPTH, track.sampleCount - 1));
  } else if (key > 0 && !bitmaps.has(key - 1)) {
    // The last sample of the group in front as target has that whole group decoded, as its end is
    // capped at this key frame.
    scheduleGopDecode(state, key - 1);
  }
};

const decodeAlone = async (state: ScrubState, sample: number): Promise<ImageBitmap | null> => {
  const { track } = state;
  const bytes = await readSamples(state.path, track, sample, sample + 1);
  if (!bytes || state.dropped) return null;
  return new Promise((resolve) => {
    let decoder: VideoDecoder | null = null;
    const finish = (bitmap: ImageBitmap | null) => {
      clearTimeout(timer);
      // Closing waits for a later task, so the decoder is not closed from within its own callback.
      setTimeout(() => closeDecoder(decoder));
      resolve(bitmap);
    };
    const fail = () => finish(null);
    // Also covers a flush that succeeds without a frame, where nothing else would settle the
    // promise. Later calls of finish no longer change the answer.
    const timer = setTimeout(fail, KEY_DECODE_TIMEOUT_MS);
    try {
      decoder = openDecoder(
        track,
        (frame) => void keepFrame(state, sample, frame).then(finish),
        fail,
      );
      decoder.decode(sampleChunk(track, sample, bytes));
      decoder.flush().catch(fail);
    } catch {
      fail();
    }
  });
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
  // Null here means only that three decodes are already running, not that the sample is
  // unreadable.
  if (state.keyDecodes.size >= KEY_DECODES_AT_ONCE) return null;
  const decode = decodeAlone(state, sample).finally(() => state.keyDecodes.delete(sample));
  state.keyDecodes.set(sample, decode);
  return decode;
};

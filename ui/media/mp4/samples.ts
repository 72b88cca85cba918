import type { Bytes } from '../../../common/bridge/media.ts';
import { desktopBridge } from '../../bridge.ts';
import { MAX_MP4_READ_BYTES } from './mp4-index.ts';
import type { Mp4VideoTrack } from './mp4-track.ts';

/** Samples stand in the order in which they are decoded. */
type Track = Mp4VideoTrack;

export const sampleSize = (track: Track, sample: number): number =>
  track.sizes?.[sample] ?? track.uniformSize;

export const keyFrameAtOrBefore = (track: Track, sample: number): number => {
  let key = sample;
  while (key > 0 && !track.sync[key]) key--;
  return key;
};

/**
 * The key frame to decode from for a sample. Pictures that follow a key frame but are shown before
 * it refer to the group in front as well.
 */
export const decodingStart = (track: Track, sample: number): number => {
  const key = keyFrameAtOrBefore(track, sample);
  const isLeading = (track.cts[sample] as number) < (track.cts[key] as number);
  return isLeading && key > 0 ? keyFrameAtOrBefore(track, key - 1) : key;
};

/** The sample count when there is none. */
export const nextKeyFrame = (track: Track, sample: number): number => {
  let key = sample + 1;
  while (key < track.sampleCount && !track.sync[key]) key++;
  return Math.min(key, track.sampleCount);
};

const lastDecodedBy = (dts: Float64Array, time: number): number => {
  let low = 0;
  let high = Math.max(0, dts.length - 1);
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if ((dts[middle] as number) <= time) low = middle;
    else high = middle - 1;
  }
  return low;
};

/**
 * The sample on screen at a time. Pictures that refer to later ones are decoded in another order
 * than they are shown, so decode times only lead to the group to look through.
 */
export const sampleAtTime = (track: Track, seconds: number): number => {
  const { cts, dts, timescale, hidden } = track;
  const firstShown = cts[0] ?? 0;
  // A frame's own time in seconds may fall a hair short of it.
  const time = hidden + Math.max(0, Math.round(seconds * timescale) || 0);
  const shownAt = (sample: number): number => (cts[sample] as number) - firstShown;
  if (!(time > 0)) return 0;

  let key = keyFrameAtOrBefore(track, lastDecodedBy(dts, time));
  while (key > 0 && shownAt(key) > time) key = keyFrameAtOrBefore(track, key - 1);
  const end = nextKeyFrame(track, nextKeyFrame(track, key));
  let best = key;
  for (let sample = key + 1; sample < end; sample++) {
    if (shownAt(sample) <= time && shownAt(sample) > shownAt(best)) best = sample;
  }
  return best;
};

/** When a sample is shown, in the microseconds that the decoder carries along. */
export const sampleTimestamp = (track: Track, sample: number): number =>
  Math.round(((track.cts[sample] ?? 0) / track.timescale) * 1_000_000);

/** Samples from one up to another, which is not included. */
export interface SampleRange {
  from: number;
  to: number;
}

/** From the first sample's first byte to the last one's end. */
const spanLength = (track: Track, { from, to }: SampleRange): number =>
  (track.offsets[to - 1] ?? 0) + sampleSize(track, to - 1) - (track.offsets[from] ?? 0);

/** Decoding begins with the first piece, and none holds up the page while it is taken in. */
const PIECE_BYTES = 512 * 1024;

/** Cuts a range into pieces to read one after another; none when it is too large to be read. */
export const readableRanges = (track: Track, from: number, to: number): SampleRange[] => {
  if (spanLength(track, { from, to }) > MAX_MP4_READ_BYTES) return [];
  const ranges: SampleRange[] = [];
  let start = from;
  for (let sample = from + 1; sample < to; sample++) {
    if (spanLength(track, { from: start, to: sample + 1 }) <= PIECE_BYTES) continue;
    ranges.push({ from: start, to: sample });
    start = sample;
  }
  return [...ranges, { from: start, to }];
};

/** The bytes of a range; null when they cannot be had. */
export const readSamples = async (
  path: string,
  track: Track,
  range: SampleRange,
): Promise<Bytes | null> => {
  const length = spanLength(track, range);
  if (length <= 0 || length > MAX_MP4_READ_BYTES) return null;
  const bytes = await desktopBridge()
    ?.readFileChunk(path, track.offsets[range.from] ?? 0, length)
    .catch(() => null);
  return bytes?.byteLength === length ? bytes : null;
};

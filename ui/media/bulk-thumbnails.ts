/*
 * Makes thumbnails for many moments of a video by decoding single key frames instead of whole
 * stretches. Each call appends a job to one promise chain, so files are worked through one at a
 * time. A job loads the track's index, groups its moments by key frame, feeds those samples to one
 * decoder, and matches each returned frame to its moments by timestamp. Cancelling only sets a
 * flag on the job, which is looked at again between the steps.
 */
import {
  closeDecoder,
  isCodecSupported,
  openDecoder,
  sampleChunk,
  shrinkFrame,
} from './decoder.ts';
import { loadMp4Index } from './mp4-index.ts';
import type { Mp4VideoTrack } from './mp4-track.ts';
import { keyFrameAtOrBefore, readSamples, sampleAtTime, sampleTimestamp } from './samples.ts';

const THUMBNAIL_WIDTH = 320;
const CHUNKS_WAITING = 8;
const FULL_DECODER_PAUSE_MS = 10;

interface Moment {
  /** Seconds. */
  at: number;
}

/** The bitmap is released when the callback returns. */
type OnThumbnail<Item> = (item: Item, bitmap: ImageBitmap, rotation: number) => void;

interface ThumbnailJob<Item extends Moment> {
  path: string;
  jobs: Item[];
  onFrame: OnThumbnail<Item>;
  cancelled: boolean;
}

let lastJob: Promise<unknown> = Promise.resolve();

const groupByKeyFrame = <Item extends Moment>(track: Mp4VideoTrack, items: Item[]) => {
  const groups = new Map<number, Item[]>();
  for (const item of items) {
    // Moments that share a key frame share one decode: with key frames at 0, 50 and 100, samples
    // 60 and 90 both land in the group of 50.
    const key = keyFrameAtOrBefore(track, sampleAtTime(track, item.at));
    groups.set(key, [...(groups.get(key) ?? []), item]);
  }
  return groups;
};

const runThumbnailJob = async <Item extends Moment>(job: ThumbnailJob<Item>): Promise<void> => {
  const track = job.cancelled ? null : await loadMp4Index(job.path);
  // The flag is read again here because a cancel may come during either wait above.
  if (!track?.sampleCount || !(await isCodecSupported(track)) || job.cancelled) return;
  const groups = groupByKeyFrame(track, job.jobs);
  const itemsAt = new Map([...groups].map(([key, items]) => [sampleTimestamp(track, key), items]));

  const handOver = async (frame: VideoFrame) => {
    const items = itemsAt.get(frame.timestamp) ?? [];
    const bitmap = await shrinkFrame(frame, track, THUMBNAIL_WIDTH);
    for (const item of items) {
      if (!bitmap || job.cancelled) break;
      try {
        job.onFrame(item, bitmap, track.rotation);
      } catch {
        // One tile that cannot draw must not cost the others their picture.
      }
    }
    // One bitmap serves all moments of the group, so it is released only after the last callback.
    bitmap?.close();
  };

  const decoder = openDecoder(track, handOver, () => {});
  try {
    for (const key of groups.keys()) {
      if (job.cancelled) break;
      const bytes = await readSamples(job.path, track, key, key + 1);
      if (!bytes) continue;
      decoder.decode(sampleChunk(track, key, bytes));
      // Holds back reading while more than eight chunks wait, so that a long list does not pile up
      // in memory; a cancel ends the wait.
      while (decoder.decodeQueueSize > CHUNKS_WAITING && !job.cancelled) {
        await new Promise((resolve) => setTimeout(resolve, FULL_DECODER_PAUSE_MS));
      }
    }
    await decoder.flush();
  } catch {
    // The tiles without a picture keep their poster.
  } finally {
    closeDecoder(decoder);
  }
};

/**
 * Decodes the key frame at or before each moment, one file after another; the answered function
 * cancels the job.
 */
export const decodeThumbnails = <Item extends Moment>(
  path: string,
  jobs: Item[],
  onFrame: OnThumbnail<Item>,
): (() => void) => {
  const job: ThumbnailJob<Item> = { path, jobs, onFrame, cancelled: false };
  // The catch keeps the chain resolved; a rejected job would otherwise keep all later ones from
  // starting.
  lastJob = lastJob.then(() => runThumbnailJob(job)).catch(() => {});
  return () => {
    job.cancelled = true;
  };
};

/*
 * Makes small pictures for many moments of a film by decoding nothing but key frames. Jobs of all
 * callers are chained on `lastJob`, so one runs at a time. A job loads the index, groups its
 * moments by key frame, decodes each of these once and lends the one bitmap to every moment of the
 * group before closing it. Cancelling only sets a flag, which is looked at between these steps.
 */
import { loadMp4Index } from '../mp4/mp4-index.ts';
import type { Mp4VideoTrack } from '../mp4/mp4-track.ts';
import { keyFrameAtOrBefore, sampleAtTime } from '../mp4/samples.ts';
import { decodeSamples, isCodecSupported } from './decoder.ts';

const THUMBNAIL_WIDTH = 320;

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
    // With a key frame every 60 samples at 25 a second, seconds 1 and 2 share sample 0, while
    // second 5 (sample 125) goes to 120.
    const key = keyFrameAtOrBefore(track, sampleAtTime(track, item.at));
    groups.set(key, [...(groups.get(key) ?? []), item]);
  }
  return groups;
};

const runThumbnailJob = async <Item extends Moment>(job: ThumbnailJob<Item>): Promise<void> => {
  const track = job.cancelled ? null : await loadMp4Index(job.path);
  if (!track?.sampleCount || !(await isCodecSupported(track))) return;

  const show = (items: Item[], bitmap: ImageBitmap) => {
    for (const item of items) {
      if (job.cancelled) break;
      try {
        job.onFrame(item, bitmap, track.rotation);
      } catch {
        // One tile that cannot draw must not cost the others their picture.
      }
    }
    bitmap.close();
  };

  for (const [key, items] of groupByKeyFrame(track, job.jobs)) {
    if (job.cancelled) return;
    const order = { path: job.path, track, from: key, to: key + 1, width: THUMBNAIL_WIDTH };
    await decodeSamples(order, (_sample, bitmap) => show(items, bitmap)).done;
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
  // The catch keeps one failed job from holding up all that are chained after it.
  lastJob = lastJob.then(() => runThumbnailJob(job)).catch(() => {});
  return () => {
    job.cancelled = true;
  };
};

/*
 * Makes, caches and reads out the still pictures that stand for films. A single request first
 * drops cached pictures of another recording under the same path, then returns a made poster or
 * waits in the shared line to have one drawn, by the native addon for plain start posters and by
 * FFmpeg for the rest. Batches go around that line and need the addon; without it, or when it
 * throws, the caller is told to fall back. Pictures are written to a work path first, so a
 * half-written one does not take the poster's name.
 */
import { readFile, rename, rm } from 'node:fs/promises';
import { basename, dirname, join, resolve, sep } from 'node:path';
import type { HandRotation, PosterBatch, PosterFile } from '../../common/bridge/media.ts';
import type { Application } from '../application.ts';
import type { Handlers } from '../channels.ts';
import { addCache } from '../files/disk-room.ts';
import { publishFile, workPath } from '../files/publish.ts';
import { sizeOf } from '../files/size-of.ts';
import { isWholeMedia } from '../files/whole-media.ts';
import { explicitRotationFilter } from '../tools/filters.ts';
import { grabFrame } from './grab-frame.ts';
import { type NativeAddon, nativeAddon } from './native-addon.ts';
import {
  enqueueFilmstrip,
  FILMSTRIP_QUALITY,
  FILMSTRIP_THUMB_W,
  thumbnailScale,
} from './picture-jobs.ts';
import {
  filmstripCachePath,
  forgetOthersPictures,
  notePictures,
  thumbnailCacheOf,
} from './thumbnail-cache.ts';

/** A frame from inside a film that is smaller than this is taken for black or broken. */
const NEAR_BLACK_BYTES = 4096;
const START = 'poster.jpg';

interface PosterRequest {
  filePath: string;
  at?: number;
  rotation?: HandRotation;
}

/**
 * A start poster may be of any size above zero, as films often begin in black. One from a chosen
 * moment must reach 4096 bytes, so a dark one is tried again at each request.
 */
const isMade = async (poster: string): Promise<boolean> =>
  (await sizeOf(poster)) >= (basename(poster) === START ? 1 : NEAR_BLACK_BYTES) &&
  isWholeMedia(poster);

/** Around a chosen moment there may be a better frame than the one asked for. */
const timesToTry = (at: number | undefined): (number | null)[] =>
  at && at > 0 ? [at, Math.max(0, at - 0.6), at + 0.6] : [null];

/** Leaves the last whole frame that was found at `poster`, and nothing when there was none. */
const drawPoster = async (
  { filePath, at, rotation = null }: PosterRequest,
  poster: string,
): Promise<void> => {
  // Null means that nobody turned the film, and FFmpeg obeys the mark in the file. Any number, 0
  // included, switches that off and applies the given turn alone.
  const turned = rotation !== null;
  const turn = turned ? explicitRotationFilter(rotation) : '';
  const filter = `${turn}${await thumbnailScale(filePath)}`;
  const output = ['-vf', filter, '-frames:v', '1', '-q:v', FILMSTRIP_QUALITY];
  for (const time of timesToTry(at)) {
    const entry = [
      ...(turned ? ['-noautorotate'] : []),
      ...(time === null ? [] : ['-ss', time.toFixed(6)]),
    ];
    const isDrawn = await grabFrame({ film: filePath, entry, output }, poster);
    // A frame that is too small stays in place while the next time is tried, so a film that is
    // dark throughout still gets a poster.
    if (isDrawn && (await sizeOf(poster)) >= NEAR_BLACK_BYTES) return;
  }
};

export const posterChannels = (
  app: Application,
  addon: NativeAddon | null = nativeAddon,
): Handlers => {
  const cache = thumbnailCacheOf(app);
  // The first time late enough not to slow down the start.
  setTimeout(cache.prune, 60_000).unref();
  // `unref` keeps these timers from holding the process open when all else has ended.
  setInterval(cache.prune, 30 * 60_000).unref();
  addCache(cache.root);

  const posterOf = ({ filePath, at = 0, rotation }: PosterRequest): string => {
    // Moments share a poster by the nearest second: 0.4 gives `poster.jpg`, 2.4 gives
    // `poster_2.jpg`.
    const second = Math.round(at);
    const name = second >= 1 ? `poster_${second}.jpg` : START;
    return join(filmstripCachePath(filePath, rotation, cache), name);
  };

  const extractNatively = async (filePath: string, poster: string): Promise<boolean> => {
    if (!addon) return false;
    try {
      await publishFile(poster, async (work) => {
        await addon.extractThumbnail(filePath, work, { width: FILMSTRIP_THUMB_W });
      });
      return true;
    } catch (error) {
      console.log('[native] thumbnail failed, falling back to ffmpeg:', (error as Error).message);
      return false;
    }
  };

  const makePoster = async (request: PosterRequest): Promise<void> => {
    const poster = posterOf(request);
    // Asked again because the job may have waited in line while another one made the same poster.
    if (await isMade(poster)) return;
    await notePictures(request.filePath, dirname(poster), cache);
    // The addon is told neither a time nor a rotation, so only an untouched start poster can come
    // from it.
    const isPlainStart = basename(poster) === START && (request.rotation ?? null) === null;
    if (isPlainStart && (await extractNatively(request.filePath, poster))) return;
    await publishFile(poster, async (work) => {
      await drawPoster(request, work);
      // Throwing keeps an empty work file from being published as a poster.
      if (!(await sizeOf(work))) throw new Error('No frame could be read');
    });
  };

  const generatePoster = async (request: PosterRequest): Promise<{ posterPath: string } | null> => {
    try {
      const posterPath = posterOf(request);
      cache.touch(posterPath);
      await forgetOthersPictures(request.filePath, cache);
      if (await isMade(posterPath)) return { posterPath };
      await enqueueFilmstrip(() => makePoster(request)).catch(() => {});
      // Judged by size alone and not by `isMade`: a dark frame is handed out as the best there is.
      // Errors of the job were swallowed above, so a missing file is what tells of failure.
      return (await sizeOf(posterPath)) ? { posterPath } : null;
    } catch {
      return null;
    }
  };

  const makeBatch = async (native: NativeAddon, files: PosterFile[]): Promise<PosterBatch> => {
    const posters = files.map(({ filePath, clipId }) => {
      const posterPath = posterOf({ filePath });
      const outputPath = workPath(posterPath);
      return { clipId, posterPath, inputPath: filePath, outputPath };
    });
    // Must come before the sizes are read, or pictures of a replaced recording would count as
    // cached.
    for (const { filePath } of files) await forgetOthersPictures(filePath, cache);
    const sizes = await Promise.all(posters.map(({ posterPath }) => sizeOf(posterPath)));
    const cached = posters.filter((_poster, index) => sizes[index]);
    const missing = posters.filter((_poster, index) => !sizes[index]);
    for (const { posterPath, inputPath } of missing)
      await notePictures(inputPath, dirname(posterPath), cache).catch(() => {});
    const verdicts = missing.length
      ? await native.extractThumbnailBatch(
          missing.map(({ inputPath, outputPath }) => ({ inputPath, outputPath })),
          { width: FILMSTRIP_THUMB_W, concurrency: 4 },
        )
      : [];
    const made = [];
    for (const [index, { clipId, posterPath, outputPath }] of missing.entries()) {
      // Verdicts are matched to films by position, and a missing one counts as failure. Cached
      // posters precede these in the answer, so callers must go by `clipId` and not by order.
      const success = verdicts[index]?.success === true;
      if (success) await rename(outputPath, posterPath);
      else await rm(outputPath, { force: true });
      made.push({ clipId, posterPath, success });
    }
    const found = cached.map(({ clipId, posterPath }) => ({
      clipId,
      posterPath,
      cached: true as const,
    }));
    return { results: [...found, ...made] };
  };

  const generateBatch = async (files: PosterFile[]): Promise<PosterBatch> => {
    try {
      // One film turned by hand, even by 0, sends the whole batch to the fallback.
      const isTurned = files.some(({ rotation }) => (rotation ?? null) !== null);
      return addon && !isTurned ? await makeBatch(addon, files) : { useFallback: true };
    } catch (error) {
      console.log('[native] batch failed:', (error as Error).message);
      return { useFallback: true };
    }
  };

  const readPoster = async (posterPath: string): Promise<string | null> => {
    try {
      const file = resolve(posterPath);
      // `resolve` removes any `..` before the comparison, and the separator keeps out a
      // neighbouring folder whose name merely begins like the cache's.
      const isPoster = file.startsWith(resolve(cache.root) + sep) && file.endsWith('.jpg');
      return isPoster ? await readFile(file, 'base64') : null;
    } catch {
      return null;
    }
  };

  return {
    'generate-poster': (_caller, request) => generatePoster(request),
    'generate-posters-batch': (_caller, { files }) => generateBatch(files),
    'read-poster-base64': (_caller, posterPath) => readPoster(posterPath),
  };
};

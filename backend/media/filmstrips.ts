/*
 * Turns a film into a single tiled picture with FFmpeg and answers with a description of its
 * layout. A request waits in the filmstrip queue, then looks in the film's cache folder for a meta
 * file whose sheet is still whole. Only without one does it settle a duration, plan the tiles,
 * draw and publish the sheet, store the meta file and tell the main window's page. A failure on
 * the way is logged and answered with null.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { FilmstripMeta } from '../../common/bridge/media.ts';
import { push } from '../application.ts';
import type { Feature } from '../channels.ts';
import { publishFile } from '../files/publish.ts';
import { isWholeMedia } from '../files/whole-media.ts';
import { PICTURE, probeMedia } from '../tools/probe-media.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';
import {
  enqueueFilmstrip,
  FILMSTRIP_QUALITY,
  FILMSTRIP_THUMB_W,
  thumbnailScale,
} from './picture-jobs.ts';
import { probeMediaDurationSeconds } from './probe-duration.ts';
import {
  filmstripCachePath,
  forgetOthersPictures,
  notePictures,
  thumbnailCacheOf,
} from './thumbnail-cache.ts';

const UNKNOWN_DURATION = 10;
/** A sheet needs the whole film decoded, which an old computer does no faster than it plays. */
const USUAL_BUILD_MS = 90_000;
/**
 * Added to the usual time for each second of film: 60 seconds allow 90,000 + 60 × 2000 = 210,000
 * ms.
 */
const BUILD_MS_PER_SECOND = 2000;
/** So many tiles side by side keep the sheet within what a JPEG and a page can hold. */
const MAX_COLUMNS = 100;

/**
 * Each limit belongs to the denser rate: 60 seconds make 120 frames, 61 seconds only 61.
 */
const framesPerSecond = (duration: number): number => {
  if (duration <= 5) return 4;
  if (duration <= 15) return 3;
  if (duration <= 60) return 2;
  return duration <= 180 ? 1 : 0.5;
};

export const planSheet = (duration: number) => {
  const rate = framesPerSecond(duration);
  // At least one frame, since zero columns would make the division for the rows NaN. A film of
  // 3600 seconds has 1800 frames, so 100 columns and 18 rows.
  const frameCount = Math.max(1, Math.ceil(duration * rate));
  const cols = Math.min(frameCount, MAX_COLUMNS);
  return { rate, frameCount, cols, rows: Math.ceil(frameCount / cols) };
};

/** A sheet made before; null when it is not there whole. */
const readMeta = async (file: string): Promise<FilmstripMeta | null> => {
  try {
    const meta = JSON.parse(await readFile(file, 'utf8')) as FilmstripMeta;
    return (await isWholeMedia(meta.spritePath)) ? meta : null;
  } catch {
    return null;
  }
};

const measure = async (picture: string): Promise<{ width: number; height: number } | null> => {
  const selection = [...PICTURE, '-show_entries', 'stream=width,height'];
  const { streams } = await probeMedia(picture, selection);
  // Missing sizes count as 0 and end as null, which lets the builder fall back on planned sizes.
  const { width = 0, height = 0 } = streams[0] ?? {};
  return width > 0 && height > 0 ? { width, height } : null;
};

export const filmstripChannels: Feature = (app) => {
  const cache = thumbnailCacheOf(app);

  const build = async (
    filePath: string,
    clipId: string,
    folder: string,
    duration: number,
  ): Promise<FilmstripMeta> => {
    const spritePath = join(folder, 'sprite.jpg');
    const { rate, frameCount, cols, rows } = planSheet(duration);
    const filter = `fps=${rate},${await thumbnailScale(filePath)},tile=${cols}x${rows}`;
    const size = await publishFile(spritePath, async (work) => {
      await runFFmpeg({
        inputs: [{ file: filePath }],
        output: ['-vf', filter, '-frames:v', '1', '-q:v', FILMSTRIP_QUALITY, work],
        timeoutMs: USUAL_BUILD_MS + duration * BUILD_MS_PER_SECOND,
      });
      return measure(work);
    });
    // The real height divided by the rows, as it depends on the film's shape: a sheet 180 high
    // with one row has tiles of 180.
    const thumbHeight = size ? Math.round(size.height / rows) : 180;
    return {
      spritePath,
      posterPath: join(folder, 'poster.jpg'),
      frameCount,
      thumbWidth: FILMSTRIP_THUMB_W,
      thumbHeight,
      spriteWidth: size?.width ?? cols * FILMSTRIP_THUMB_W,
      spriteHeight: thumbHeight * rows,
      cols,
      rows,
      clipId,
    };
  };

  const generate = async (
    filePath: string,
    clipId: string,
    given?: number,
  ): Promise<FilmstripMeta> => {
    const folder = filmstripCachePath(filePath, null, cache);
    const metaPath = join(folder, 'meta.json');
    await forgetOthersPictures(filePath, cache);
    const known = await readMeta(metaPath);
    // Returned as stored, with the clipId of the request that built it, and without another push.
    if (known) return known;
    const duration =
      given && given > 0 ? given : (await probeMediaDurationSeconds(filePath)) || UNKNOWN_DURATION;
    await notePictures(filePath, folder, cache);
    const meta = await build(filePath, clipId, folder, duration);
    // Written only after the sheet is published, so a build that fails stores no meta file for it
    // and the next request tries again.
    await publishFile(metaPath, (work) => writeFile(work, JSON.stringify(meta)));
    push(app.mainWindow()?.page, 'filmstrip-ready', { clipId, meta });
    return meta;
  };

  return {
    'generate-filmstrip': async (_caller, { filePath, clipId, duration }) => {
      try {
        return await enqueueFilmstrip(() => generate(filePath, clipId, duration));
      } catch (error) {
        console.log('Filmstrip generation failed:', error);
        return null;
      }
    },
  };
};

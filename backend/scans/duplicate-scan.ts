import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { push } from '../application.ts';
import type { Feature } from '../channels.ts';
import { addCache } from '../files/disk-room.ts';
import { publishFile } from '../files/publish.ts';
import { clipFactsOf } from '../media/clip-facts.ts';
import { grabFrame } from '../media/grab-frame.ts';
import { readMp4BrightColours } from '../media/mp4-header.ts';
import { scaleForScreen } from '../media/picture-jobs.ts';
import { playbackRate } from '../tools/frame-rate.ts';
import { giveWay } from '../tools/give-way.ts';
import { MediaToolError, ranOutOfSpace } from '../tools/media-tool-error.ts';
import { PICTURE, probeMedia } from '../tools/probe-media.ts';
import { LOST_AFTER_MS, runFFmpeg } from '../tools/run-ffmpeg.ts';
import {
  extractFrames,
  type SourceLength,
  type Still,
  UnreadableSource,
} from './dup-frame-cache.ts';

const DEFAULT_FRAME_STEP = 0.04;
/** Seconds. */
const LOOK_BACK = 5;
const FIT = 'scale=640:400:force_original_aspect_ratio=decrease';

/** How a film's stills are drawn. */
const formOf = async (film: string): Promise<string[]> => {
  const picture = `${await scaleForScreen(film, FIT)},pad=640:400:(ow-iw)/2:(oh-ih)/2`;
  return ['-vf', picture, '-q:v', '3'];
};

/** Many threads for one frame cost more than twice the work, and several films are read at once. */
const ONE_THREAD = ['-threads', '1'];

const unreadable = () => new UnreadableSource('Unable to read footage');

/** Says in the user's words why footage could not be read. */
const readable = async <T>(reading: Promise<T>): Promise<T> => {
  try {
    return await reading;
  } catch (error) {
    if (!(error instanceof MediaToolError)) throw error;
    if (error.isLate) throw new Error('Footage preview timed out');
    throw ranOutOfSpace(error.errors) ? new Error('The disk is full.') : unreadable();
  }
};

const probe = async (path: string): Promise<SourceLength> => {
  const entries = 'stream=duration,avg_frame_rate:format=duration';
  const probing = probeMedia(path, [...PICTURE, '-show_entries', entries]);
  const { streams, format } = await readable(probing);
  const [video] = streams;
  const rate = playbackRate(video);
  return {
    duration: video ? Number(video.duration) || Number(format.duration) || 0 : 0,
    frameStep: rate > 0 ? 1 / rate : DEFAULT_FRAME_STEP,
  };
};

/**
 * Some recordings cannot be entered close to their end, or tell a length that their picture does not
 * reach: the last frame before the moment is taken then.
 */
const extract = async (film: string, time: number, picture: string): Promise<void> => {
  const form = await formOf(film);
  const still = (entry: string[], frames: string[]): Promise<boolean> => {
    const output = [...frames, ...form];
    const frame = { film, entry: [...ONE_THREAD, ...entry], output, onStart: giveWay };
    return readable(grabFrame(frame, picture));
  };
  if (await still(['-ss', time.toFixed(6)], ['-frames:v', '1'])) return;
  const start = Math.max(0, time - LOOK_BACK);
  const stretch = ['-ss', start.toFixed(6), '-t', (time - start).toFixed(6)];
  if (!(await still(stretch, ['-update', '1']))) throw unreadable();
};

/** What a run that failed has left may be half a picture. */
const extractRange = async (film: string, stills: Still[]): Promise<void> => {
  const inputs = stills.map(({ time }) => ({
    file: film,
    options: [...ONE_THREAD, '-ss', time.toFixed(6)],
  }));
  const form = await formOf(film);
  const output = stills.flatMap((still, input) => [
    ...['-map', `${input}:V:0`, '-frames:v', '1', ...form, still.output],
  ]);
  try {
    await runFFmpeg({ inputs, output, onStart: giveWay, timeoutMs: LOST_AFTER_MS });
  } catch (error) {
    if (!(error instanceof MediaToolError) || error.isLate) await readable(Promise.reject(error));
    await Promise.all(stills.map((still) => rm(still.output, { force: true })));
  }
};

let lastTime = 0;

/** Now, but never the same twice: two films that start together write their files in one moment. */
const uniqueTime = (): number => {
  lastTime = Math.max(lastTime + 1, Date.now());
  return lastTime;
};

export const duplicateScanChannels: Feature = ({ folders }) => {
  const stills = join(folders.userData, 'dup-frame-cache-v1');
  const sheets = join(folders.userData, 'dup-scan-frames');
  addCache(stills);
  const ask = clipFactsOf({ folders });
  // Earlier stills of bright colours are grey.
  const look = (path: string) =>
    ask(path, 'colours', () => readMp4BrightColours(path)).catch(() => null);
  // Once they have gone up, nobody needs them.
  addCache(join(sheets, 'sheets'));
  return {
    'dup-extract-frames': async ({ page }, { files, scanId }) => {
      try {
        return await extractFrames({
          files: (files ?? []).filter(({ path }) => path),
          cacheDir: stills,
          probe,
          look,
          extract,
          extractRange,
          onProgress: (share) => scanId && push(page, 'dup-extract-progress', { scanId, share }),
        });
      } catch (error) {
        return { ok: false, error: (error as Error).message || 'Incomplete footage previews' };
      }
    },

    'dup-write-sheet': async (_caller, { base64, index }) => {
      const number = String(Math.trunc(Number(index)) || 0).padStart(2, '0');
      const path = join(sheets, 'sheets', `sheet_${number}_${uniqueTime()}.jpg`);
      const picture = typeof base64 === 'string' ? Buffer.from(base64, 'base64') : base64;
      await publishFile(path, (work) => writeFile(work, picture));
      return { ok: true, path };
    },

    'dup-write-map': async (_caller, { content }) => {
      const path = join(sheets, `duplicate_groups_${uniqueTime()}.json`);
      const bytes = Buffer.from(content ?? '');
      await publishFile(path, (work) => writeFile(work, bytes));
      return { ok: true, path, size: bytes.length };
    },
  };
};

import { existsSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Feature } from '../channels.ts';
import { publishFile } from '../files/publish.ts';
import { getFFmpegPaths } from '../tools/ffmpeg.ts';
import { runOnMedia } from '../tools/run-on-media.ts';
import { extractFrames, type SourceLength } from './dup-frame-cache.ts';

const PROBE_MS = 30_000;
const STILL_MS = 90_000;
const DEFAULT_FRAME_STEP = 0.04;
/** Seconds. */
const LOOK_BACK = 5;
const FIT = 'scale=640:400:force_original_aspect_ratio=decrease,pad=640:400:(ow-iw)/2:(oh-ih)/2';

const read = async (program: string, args: string[], timeoutMs: number): Promise<string> => {
  const run = await runOnMedia(program, args, { timeoutMs });
  if (run.timedOut) throw new Error('Footage preview timed out');
  if (run.code !== 0) throw new Error('Unable to read footage');
  return run.output.toString('utf8');
};

const probe = async (path: string): Promise<SourceLength> => {
  const entries = 'stream=duration,avg_frame_rate:format=duration';
  const args = ['-v', 'error', '-select_streams', 'v:0', '-show_entries', entries];
  const output = await read(getFFmpegPaths().ffprobe, [...args, '-of', 'json', path], PROBE_MS);
  const { streams, format } = JSON.parse(output);
  const [video] = streams ?? [];
  const [frames, seconds] = String(video?.avg_frame_rate).split('/').map(Number);
  const rate = Number(frames) / Number(seconds);
  return {
    duration: video ? Number(video.duration) || Number(format?.duration) || 0 : 0,
    frameStep: Number.isFinite(rate) && rate > 0 ? 1 / rate : DEFAULT_FRAME_STEP,
  };
};

const still = async (
  path: string,
  stretch: string[],
  frames: string[],
  output: string,
): Promise<void> => {
  const source = ['-y', '-v', 'error', ...stretch, '-i', path];
  const args = [...source, ...frames, '-vf', FIT, '-q:v', '3', output];
  await read(getFFmpegPaths().ffmpeg, args, STILL_MS);
};

/**
 * Some recordings cannot be entered close to their end, or tell a length that their picture does not
 * reach: the last frame before the moment is taken then.
 */
const extract = async (path: string, time: number, output: string): Promise<void> => {
  await still(path, ['-ss', time.toFixed(6)], ['-frames:v', '1'], output);
  if (existsSync(output)) return;
  const start = Math.max(0, time - LOOK_BACK);
  const stretch = ['-ss', start.toFixed(6), '-t', (time - start).toFixed(6)];
  await still(path, stretch, ['-update', '1'], output);
};

let lastTime = 0;

/** Now, but never the same twice: two films that start together write their files in one moment. */
const uniqueTime = (): number => {
  lastTime = Math.max(lastTime + 1, Date.now());
  return lastTime;
};

export const duplicateScanChannels: Feature = ({ folders }) => {
  const sheets = join(folders.userData, 'dup-scan-frames');
  return {
    'dup-extract-frames': async (_caller, { files }) => {
      try {
        return await extractFrames({
          files: (files ?? []).filter(({ path }) => path),
          cacheDir: join(folders.userData, 'dup-frame-cache-v1'),
          probe,
          extract,
        });
      } catch (error) {
        return { ok: false, error: (error as Error).message || 'Incomplete footage previews' };
      }
    },

    'dup-write-sheet': async (_caller, { base64, index }) => {
      const number = String(Math.trunc(Number(index)) || 0).padStart(2, '0');
      const path = join(sheets, 'sheets', `sheet_${number}_${uniqueTime()}.jpg`);
      await publishFile(path, (work) => writeFile(work, base64, 'base64'));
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

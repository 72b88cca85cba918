import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Feature } from '../channels.ts';
import { publishFile } from '../files/publish.ts';
import { getFFmpegPaths } from '../tools/ffmpeg.ts';
import { runProgram } from '../tools/run-program.ts';
import { extractFrames, type SourceLength } from './dup-frame-cache.ts';

const PROBE_MS = 30_000;
const STILL_MS = 90_000;
const DEFAULT_FRAME_STEP = 0.04;
const FIT = 'scale=640:400:force_original_aspect_ratio=decrease,pad=640:400:(ow-iw)/2:(oh-ih)/2';

const read = async (program: string, args: string[], timeoutMs: number): Promise<string> => {
  const run = await runProgram(program, args, { timeoutMs });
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

const extract = async (path: string, time: number, output: string): Promise<void> => {
  const source = ['-y', '-v', 'error', '-ss', time.toFixed(6), '-i', path];
  const still = ['-frames:v', '1', '-vf', FIT, '-q:v', '3', output];
  await read(getFFmpegPaths().ffmpeg, [...source, ...still], STILL_MS);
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
      const path = join(sheets, 'sheets', `sheet_${number}_${Date.now()}.jpg`);
      await publishFile(path, (work) => writeFile(work, base64, 'base64'));
      return { ok: true, path };
    },

    'dup-write-map': async (_caller, { content }) => {
      const path = join(sheets, `duplicate_groups_${Date.now()}.json`);
      const bytes = Buffer.from(content ?? '');
      await publishFile(path, (work) => writeFile(work, bytes));
      return { ok: true, path, size: bytes.length };
    },
  };
};

import { basename } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Feature } from '../channels.ts';
import { getFFmpegPaths } from '../tools/ffmpeg.ts';
import { runOnMedia } from '../tools/run-on-media.ts';
import { createSlots } from '../tools/slots.ts';
import { probeInCameraSlow } from './in-camera-slow.ts';

const FRAME_RATE_MS = 30_000;
const SLOW_MOTION_MS = 5000;
const AT_ONCE = 8;

/** What FFprobe says of a file; nothing when it cannot. */
const ffprobe = async (args: string[], path: string, timeoutMs?: number): Promise<string> => {
  try {
    const run = await runOnMedia(getFFmpegPaths().ffprobe, ['-v', 'error', ...args, path], {
      timeoutMs,
    });
    return run.timedOut ? '' : run.output.toString('utf8');
  } catch {
    return '';
  }
};

/** Whole degrees from 0 to 359. The older tag turns the other way than the display matrix. */
export const rotationOf = (probed: string): number => {
  const tag = /TAG:rotate=(-?\d+)/.exec(probed)?.[1];
  const matrix = /^rotation=(-?\d+(?:\.\d+)?)/m.exec(probed)?.[1];
  const degrees = tag === undefined ? -Number(matrix ?? 0) : Number(tag);
  return ((Math.round(degrees) % 360) + 360) % 360;
};

/** Frames a second, 0 when unknown. */
export const frameRateOf = (probed: string): number => {
  const video = probed.split(/\r?\n/).find((line) => line.includes('codec_type=video')) ?? '';
  const rate = (name: string): number => {
    const [, frames, seconds] = new RegExp(`${name}=(\\d+)/(\\d+)`).exec(video) ?? [];
    return Number(seconds) > 0 ? Number(frames) / Number(seconds) : 0;
  };
  return Math.round((rate('avg_frame_rate') || rate('r_frame_rate')) * 100) / 100;
};

const probeRotation = async (path: string): Promise<number> => {
  const entries = 'stream_side_data=rotation:stream_tags=rotate';
  const args = ['-select_streams', 'v:0', '-show_entries', entries];
  return rotationOf(await ffprobe([...args, '-of', 'default=noprint_wrappers=1'], path));
};

const probeFrameRate = async (path: string): Promise<number> => {
  const entries = 'stream=codec_type,avg_frame_rate,r_frame_rate';
  return frameRateOf(
    await ffprobe(['-show_entries', entries, '-of', 'compact'], path, FRAME_RATE_MS),
  );
};

const withinPatience = (slow: Promise<boolean>): Promise<boolean> =>
  Promise.race([slow, wait(SLOW_MOTION_MS, false, { ref: false })]);

const forEachPath = async (
  filePaths: unknown,
  probe: (path: string) => Promise<void>,
): Promise<void> => {
  const inSlot = createSlots(AT_ONCE);
  const paths: string[] = Array.isArray(filePaths) ? filePaths : [];
  await Promise.all(paths.map((path) => inSlot(() => probe(path))));
};

/** What the service must be told of the originals, since their proxies no longer say it. */
export const cameraProbeChannels: Feature = () => ({
  'probe-rotations': async (_caller, { filePaths }) => {
    const rotTags: Record<string, number> = {};
    await forEachPath(filePaths, async (path) => {
      const degrees = await probeRotation(path);
      if (degrees === 0) return;
      rotTags[path] = degrees;
      // Older callers ask by the name alone.
      rotTags[basename(path)] ??= degrees;
    });
    return { ok: true, rotTags };
  },

  'probe-framerates': async (_caller, { filePaths }) => {
    const fpsByPath: Record<string, number> = {};
    const inCameraSlowByPath: Record<string, boolean> = {};
    await forEachPath(filePaths, async (path) => {
      const fps = await probeFrameRate(path);
      fpsByPath[path] = fps;
      inCameraSlowByPath[path] = await withinPatience(probeInCameraSlow(path, fps));
    });
    return { ok: true, fpsByPath, inCameraSlowByPath };
  },
});

import { basename } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileRotation } from '../../common/picture/file-rotation.ts';
import type { Feature } from '../channels.ts';
import { clipFactsOf } from '../media/clip-facts.ts';
import { isMp4Turned, readMp4FrameRate } from '../media/mp4-header.ts';
import { readStreams } from '../renders/sources.ts';
import { playbackRate } from '../tools/frame-rate.ts';
import { PICTURE, type ProbedStream, probeMedia } from '../tools/probe-media.ts';
import { createSlots } from '../tools/slots.ts';
import { probeInCameraSlow } from './in-camera-slow.ts';

const SLOW_MOTION_MS = 5000;
const AT_ONCE = 8;

const toHundredths = (rate: number): number => Math.round(rate * 100) / 100;

/** Frames a second, 0 when unknown. */
export const frameRateOf = (streams: ProbedStream[]): number =>
  toHundredths(playbackRate(streams.find(({ codec_type: type }) => type === 'video')));

/** No streams when a file cannot be read, or not in time. */
const streamsOf = async (path: string, selection: string[]): Promise<ProbedStream[]> => {
  try {
    return (await probeMedia(path, selection)).streams;
  } catch {
    return [];
  }
};

/** Most clips are not turned, and their headers say so: programs start slowly. */
const probeRotation = async (path: string): Promise<number> => {
  if (!(await isMp4Turned(path).catch(() => true))) return 0;
  const entries = 'stream_side_data=rotation:stream_tags=rotate';
  const [picture] = await streamsOf(path, [...PICTURE, '-show_entries', entries]);
  return fileRotation(picture);
};

/** By the clip's own headers: a full movie asks for all of its footage, and programs start slowly. */
const probeFrameRate = async (path: string): Promise<number> => {
  const told = await readMp4FrameRate(path).catch(() => null);
  const rate = told ? toHundredths(told) : frameRateOf((await readStreams(path)).streams);
  if (!rate) throw new Error('The clip does not tell its frame rate.');
  return rate;
};

const withinPatience = (slow: Promise<boolean>): Promise<boolean> =>
  Promise.race([slow.catch(() => false), wait(SLOW_MOTION_MS, false, { ref: false })]);

const forEachPath = async (
  filePaths: unknown,
  probe: (path: string) => Promise<void>,
): Promise<void> => {
  const inSlot = createSlots(AT_ONCE);
  const paths: string[] = Array.isArray(filePaths) ? filePaths : [];
  await Promise.all(paths.map((path) => inSlot(() => probe(path))));
};

/** What the service must be told of the originals, since their proxies no longer say it. */
export const cameraProbeChannels: Feature = (app) => ({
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
    const ask = clipFactsOf(app);
    await forEachPath(filePaths, async (path) => {
      const fps = await ask(path, 'rate', () => probeFrameRate(path)).catch(() => 0);
      const probeSlow = () => ask(path, 'inCameraSlow', () => probeInCameraSlow(path, fps));
      fpsByPath[path] = fps;
      inCameraSlowByPath[path] = fps > 0 && (await withinPatience(probeSlow()));
    });
    return { ok: true, fpsByPath, inCameraSlowByPath };
  },
});

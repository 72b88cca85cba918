import type { PreparedFile } from '../../common/films/live-chapter.ts';
import { FADE_SECONDS } from '../timelines/full-movie/full-movie-joins.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';
import { runJobs } from '../tools/run-jobs.ts';
import { createSlots } from '../tools/slots.ts';
import type { LiveWork } from './prepare-live.ts';

/**
 * Which recordings are one take: cameras begin a new file every few gigabytes, in the middle of a
 * speech, and some begin it before they end the last one.
 */

/** Nobody stops a camera and starts it again within such a time, in seconds. */
const SHORTEST_PAUSE = 0.5;

/**
 * By the clock of a recorder that both lie on: the seconds that they share, or null for two moments.
 * Undefined: no recorder tells.
 */
const sharedOnRecorder = (before: PreparedFile, next: PreparedFile): number | null | undefined => {
  for (const { recorder, offset, drift } of before.recorderMatches ?? []) {
    const same = next.recorderMatches?.find((match) => match.recorder.path === recorder.path);
    if (!same) continue;
    const pause = same.offset - (offset + before.duration * (1 + drift));
    return pause > SHORTEST_PAUSE || pause < -FADE_SECONDS ? null : Math.max(0, -pause);
  }
  return undefined;
};

/**
 * Time went by between the two. Cameras write down whole seconds, some of a file's beginning and
 * some of its end.
 */
const areApart = (before: PreparedFile, next: PreparedFile): boolean => {
  if (!before.filmedAt || !next.filmedAt) return false;
  const seconds = (next.filmedAt - before.filmedAt) / 1000;
  return seconds > Math.max(before.duration, next.duration) + 3;
};

const SMALL = { width: 64, height: 36 };
const PIXELS = SMALL.width * SMALL.height;

/** The pictures of half a second, small and grey. */
const lookAt = async ({ path }: PreparedFile, start: number, signal: AbortSignal) => {
  const { output } = await runFFmpeg({
    inputs: [{ file: path, options: ['-an', '-ss', String(start), '-t', '0.5'] }],
    output: [
      ...['-vf', `scale=${SMALL.width}:${SMALL.height}:flags=area,format=gray`],
      ...['-f', 'rawvideo', '-'],
    ],
    signal,
  });
  return Array.from({ length: Math.floor(output.length / PIXELS) }, (_, index) =>
    output.subarray(index * PIXELS, (index + 1) * PIXELS),
  );
};

/** By how much two pictures differ, in 255 steps of grey. */
const difference = (one: Buffer, other: Buffer): number => {
  let squares = 0;
  for (let at = 0; at < PIXELS; at++) squares += ((one[at] as number) - (other[at] as number)) ** 2;
  return Math.sqrt(squares / PIXELS);
};

/** By as much two codings of one picture differ. */
const NOISE = 2.5;

/** The next recording begins with a picture that could have followed. */
const goesOn = async (
  before: PreparedFile,
  next: PreparedFile,
  signal: AbortSignal,
): Promise<boolean> => {
  const [ends, begins] = await Promise.all([
    lookAt(before, Math.max(0, before.duration - 0.5), signal),
    lookAt(next, 0, signal),
  ]);
  const [first] = begins;
  if (!first || ends.length === 0) return false;
  const steps = [ends, begins].flatMap((pictures) =>
    pictures.slice(1).map((picture, index) => difference(picture, pictures[index] as Buffer)),
  );
  const usual = steps.sort((a, b) => a - b)[steps.length >> 1] ?? 0;
  // The lights of a dance floor change from one picture to the next, and come back.
  const nearest = Math.min(...ends.map((picture) => difference(picture, first)));
  return nearest <= 2 * usual + NOISE;
};

const sharedWith = async (
  before: PreparedFile,
  next: PreparedFile,
  signal: AbortSignal,
): Promise<number | undefined> => {
  const shared = sharedOnRecorder(before, next);
  if (shared !== undefined) return shared ?? undefined;
  if (areApart(before, next)) return undefined;
  try {
    return (await goesOn(before, next, signal)) ? 0 : undefined;
  } catch {
    signal.throwIfAborted();
    return undefined;
  }
};

/** Of each recording the seconds that it shares with the one before; undefined for another moment. */
export const findTakes = async (
  clips: PreparedFile[],
  { signal, onProgress }: LiveWork,
): Promise<(number | undefined)[]> => {
  let done = 0;
  const looks = clips.map((clip, index) => async () => {
    const before = clips[index - 1];
    const shared = before && (await sharedWith(before, clip, signal));
    onProgress(++done / clips.length);
    return shared;
  });
  return runJobs(createSlots(4), looks);
};

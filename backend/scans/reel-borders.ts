import { createEnvelope, ENVELOPE_RATE, ENVELOPE_SOUND } from '../../common/sound/envelope.ts';
import { ffmpegTime } from '../tools/ffmpeg-time.ts';
import { LOST_AFTER_MS, runFFmpeg } from '../tools/run-ffmpeg.ts';

/** Where a sound is parted into reels: a word that lies on two of them is understood on neither. */

/** Seconds to each side in which someone who speaks draws breath. */
const MOST_AROUND = 15;
/** Of a reel, so that none becomes much longer than the others. */
const SHARE_AROUND = 1 / 4;

const BREATH = 0.4 * ENVELOPE_RATE;
/** Three decibels. */
const AS_QUIET = 1.4;

/** The middle of a quiet moment, the nearest to the middle of all: that itself where nothing is quieter. */
export const quietNearMiddle = (loudness: Float64Array): number => {
  let sum = loudness.slice(0, BREATH).reduce((all, value) => all + value, 0);
  const moments = Array.from({ length: Math.max(0, loudness.length - BREATH) }, (_, from) => {
    const here = sum;
    sum += (loudness[from + BREATH] as number) - (loudness[from] as number);
    return here;
  });
  const quiet =
    AS_QUIET * moments.reduce((least, here) => Math.min(least, here), Infinity) + BREATH;
  const middle = loudness.length / 2;
  let nearest = -Infinity;
  for (const [from, here] of moments.entries()) {
    const at = from + BREATH / 2;
    if (here <= quiet && Math.abs(at - middle) < Math.abs(nearest - middle)) nearest = at;
  }
  return Number.isFinite(nearest) ? nearest : middle;
};

const pauseNear = async (file: string, seconds: number, around: number): Promise<number> => {
  const envelope = createEnvelope();
  const from = seconds - around;
  await runFFmpeg({
    inputs: [{ file, options: ['-ss', ffmpegTime(from), '-t', ffmpegTime(2 * around)] }],
    output: [...ENVELOPE_SOUND, '-'],
    onOutput: (chunk) => envelope.add(chunk),
    stallMs: LOST_AFTER_MS,
  });
  return from + quietNearMiddle(envelope.values()) / ENVELOPE_RATE;
};

/** The seconds at which so many reels begin, and the one at which the last of them ends. */
export const reelBorders = (file: string, total: number, count: number): Promise<number[]> => {
  const length = total / count;
  const around = Math.min(MOST_AROUND, length * SHARE_AROUND);
  const inner = Array.from({ length: count - 1 }, (_, before) =>
    pauseNear(file, (before + 1) * length, around),
  );
  return Promise.all([0, ...inner, total]);
};

import { PICTURE, type ProbedMedia, probeMedia } from '../../backend/tools/probe-media.ts';
import { runFFmpeg } from '../../backend/tools/run-ffmpeg.ts';
import { breathe } from '../ground/breathe.ts';
import { mean } from '../ground/numbers.ts';
import { isUsable, lookOf } from '../scans/stills.ts';

const WIDTH = 240;
const HEIGHT = 136;
const FRAME_BYTES = WIDTH * HEIGHT;
const FRAMES_A_SECOND = 6;
/** Pixels a picture is followed when it moves from one frame to the next. */
const REACH = 10;
/** Hours of footage take minutes; more is a file that was made to never end. */
const WATCH_MS = 20 * 60_000;
/** Sharpness of an ordinary, focused picture. */
const USUAL_DETAIL = 0.03;

/** What was measured of one source, `FRAMES_A_SECOND` values a second. */
export type Watched = { duration: number; sharpness: number[]; shake: number[] };

type Profile = { columns: Float64Array; rows: Float64Array };

const profileOf = (frame: Uint8Array): Profile => {
  const columns = new Float64Array(WIDTH);
  const rows = new Float64Array(HEIGHT);
  for (let y = 0; y < HEIGHT; y++) {
    for (let x = 0; x < WIDTH; x++) {
      const value = frame[y * WIDTH + x] as number;
      (columns[x] as number) += value / HEIGHT;
      (rows[y] as number) += value / WIDTH;
    }
  }
  return { columns, rows };
};

/** How far one profile has to be moved to lie on the other. */
const shiftBetween = (before: Float64Array, now: Float64Array): number => {
  let best = 0;
  let least = Number.POSITIVE_INFINITY;
  for (let shift = -REACH; shift <= REACH; shift++) {
    let difference = 0;
    for (let i = REACH; i < now.length - REACH; i++)
      difference += Math.abs((now[i] as number) - (before[i + shift] as number));
    // Standing still wins a draw: an even wall looks the same wherever it is moved.
    if (difference < least - 0.001 || (difference <= least && Math.abs(shift) < Math.abs(best)))
      [best, least] = [shift, difference];
  }
  return best;
};

/** Looks at a whole source, a few small frames a second, while it is decoded. */
export const watch = async (path: string, signal: AbortSignal): Promise<Watched> => {
  const sharpness: number[] = [];
  const shake: number[] = [];
  let before: Profile | undefined;
  let moved = { x: 0, y: 0 };

  const measure = (frame: Uint8Array): void => {
    const look = lookOf({ values: frame, width: WIDTH, height: HEIGHT });
    sharpness.push(isUsable(look) ? look.sharpness : 0);
    const now = profileOf(frame);
    const move = {
      x: before ? shiftBetween(before.columns, now.columns) : 0,
      y: before ? shiftBetween(before.rows, now.rows) : 0,
    };
    // A steady pan keeps its pace; a shaking hand changes it with every frame.
    shake.push(Math.hypot(move.x - moved.x, move.y - moved.y));
    before = now;
    moved = move;
  };

  let pending = Buffer.alloc(0);
  await runFFmpeg({
    inputs: [{ file: path, options: ['-threads', '2'] }],
    output: [
      ...['-map', '0:v:0', '-vf', `fps=${FRAMES_A_SECOND},scale=${WIDTH}:${HEIGHT}`],
      ...['-f', 'rawvideo', '-pix_fmt', 'gray', '-'],
    ],
    signal,
    timeoutMs: WATCH_MS,
    onOutput: async (chunk) => {
      pending = Buffer.concat([pending, chunk]);
      let offset = 0;
      for (; offset + FRAME_BYTES <= pending.length; offset += FRAME_BYTES)
        measure(pending.subarray(offset, offset + FRAME_BYTES));
      pending = pending.subarray(offset);
      await breathe();
    },
  });
  const lengths = [...PICTURE, '-show_entries', 'stream=duration:format=duration'];
  const probed = await probeMedia(path, lengths, { signal });
  return { duration: pictureLength(probed, sharpness.length), sharpness, shake };
};

/** The picture may end before the sound: a cut must lie inside both. */
const pictureLength = ({ streams, format }: ProbedMedia, frames: number): number => {
  const lengths = [streams[0]?.duration, format.duration].map(Number).filter((s) => s > 0);
  return Math.min(...(lengths.length > 0 ? lengths : [frames / FRAMES_A_SECOND]));
};

export type Rating = { score: number; stability: number };

/** How good a stretch of a source is: sharp, and held steadily. */
export const rate = ({ sharpness, shake }: Watched, start: number, end: number): Rating => {
  const from = Math.floor(start * FRAMES_A_SECOND);
  const to = Math.max(from + 1, Math.ceil(end * FRAMES_A_SECOND));
  const stability = 1 / (1 + mean(shake.slice(from, to)));
  const detail = mean(sharpness.slice(from, to));
  return { score: 0.6 * (detail / (detail + USUAL_DETAIL)) + 0.4 * stability, stability };
};

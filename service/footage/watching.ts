import { PICTURE, type ProbedMedia, probeMedia } from '../../backend/tools/probe-media.ts';
import { LOST_AFTER_MS, runFFmpeg } from '../../backend/tools/run-ffmpeg.ts';
import { isUsable, lookOf } from '../scans/stills.ts';
import { breathe } from '../work/breathe.ts';
import { mean } from '../work/numbers.ts';
import { showsFace } from './faces/faces.ts';

const WIDTH = 240;
const HEIGHT = 136;
const FRAME_BYTES = WIDTH * HEIGHT;
const FRAMES_A_SECOND = 6;
/** Pixels a picture is followed when it moves from one frame to the next. */
const REACH = 10;
/** So that noise in an even picture does not count as movement. */
const LEAST_CONTRAST = 0.02;
/** Footage of a day takes minutes, on a busy machine hours; more is a file made to never end. */
const WATCH_MS = 12 * 60 * 60_000;

/** Raised when something else is measured: what is kept from before counts no more then. */
export const MEASURES = 3;

/** A picture as a few tiles; each is as much brighter or darker than the rest as it is there. */
export type Sketch = number[];

/** What was measured of one source, `FRAMES_A_SECOND` values a second. */
export type Watched = {
  duration: number;
  /** Strength of fine detail; nothing where the picture is of no use. */
  sharpness: number[];
  /** How much the camera's own movement changes. */
  shake: number[];
  /** Mean brightness, 0 to 1. */
  light: number[];
  /** How much of the picture is another one than just before. */
  movement: number[];
  /** Detail for the contrast there is: much of it from afar, little from near. */
  fineness: number[];
  /** One a second. */
  sketches: Sketch[];
  /** Whether a face is seen, every `FACE_SECONDS`. */
  faces: boolean[];
};

/** Looking for faces takes longer than all other measures, and people stay for a while. */
const FACE_SECONDS = 2;

/** Kept with the upload, so no longer than it needs to be. */
const fine = (value: number): number => Math.round(value * 10_000) / 10_000;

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

/** How far one profile has to be moved to lie on the other, in parts of a pixel. */
const shiftBetween = (before: Float64Array, now: Float64Array): number => {
  const differences = Array.from({ length: 2 * REACH + 1 }, (_, place) => {
    let difference = 0;
    for (let i = REACH; i < now.length - REACH; i++)
      difference += Math.abs((now[i] as number) - (before[i + place - REACH] as number));
    return difference;
  });
  const differenceAt = (shift: number) => differences[shift + REACH] ?? Number.POSITIVE_INFINITY;
  let best = 0;
  for (let shift = -REACH; shift <= REACH; shift++) {
    const gain = differenceAt(best) - differenceAt(shift);
    // Standing still wins a draw: an even wall looks the same wherever it is moved.
    if (gain > 0.001 || (gain >= 0 && Math.abs(shift) < Math.abs(best))) best = shift;
  }
  if (Math.abs(best) === REACH) return best;
  // Both neighbours fit as badly when the shift is a whole one, and the nearer one better else.
  const [left, right] = [differenceAt(best - 1), differenceAt(best + 1)];
  const depth = Math.max(left, right) - differenceAt(best);
  return depth > 0.001 ? best + (left - right) / (2 * depth) : best;
};

const differenceBetween = (before: Uint8Array, now: Uint8Array): number => {
  let sum = 0;
  for (let at = 0; at < now.length; at++)
    sum += Math.abs((now[at] as number) - (before[at] as number));
  return sum / now.length / 255;
};

const SKETCH = { across: 8, down: 5 };

const sketchOf = (frame: Uint8Array): Sketch => {
  const { across, down } = SKETCH;
  const tiles = new Array<number>(across * down).fill(0);
  for (let y = 0; y < HEIGHT; y++) {
    const row = Math.floor((y * down) / HEIGHT) * across;
    for (let x = 0; x < WIDTH; x++)
      (tiles[row + Math.floor((x * across) / WIDTH)] as number) += frame[y * WIDTH + x] as number;
  }
  const usual = mean(tiles);
  const spread = Math.hypot(...tiles.map((tile) => tile - usual)) || 1;
  return tiles.map((tile) => fine((tile - usual) / spread));
};

/** The same of a single picture, such as a screenshot. */
export const sketchPicture = async (path: string, signal: AbortSignal): Promise<Sketch> => {
  const { output } = await runFFmpeg({
    inputs: [{ file: path }],
    output: [
      ...['-map', '0:v:0', '-frames:v', '1', '-vf', `scale=${WIDTH}:${HEIGHT}`],
      ...['-f', 'rawvideo', '-pix_fmt', 'gray', '-'],
    ],
    signal,
    timeoutMs: LOST_AFTER_MS,
  });
  if (output.length !== FRAME_BYTES) throw new Error('This is no picture.');
  return sketchOf(output);
};

/** 1 for the same picture, however bright; 0 and less for one that has nothing of it. */
export const compareSketches = (a: Sketch, b: Sketch): number =>
  a.reduce((sum, tile, place) => sum + tile * (b[place] ?? 0), 0);

/** Looks at a whole source, a few small frames a second, while it is decoded. */
export const watch = async (path: string, signal: AbortSignal): Promise<Watched> => {
  const watched = {
    sharpness: [],
    shake: [],
    light: [],
    movement: [],
    fineness: [],
    sketches: [],
    faces: [],
  } as Omit<Watched, 'duration'>;
  let before: { frame: Uint8Array; profile: Profile } | undefined;
  let moved = { x: 0, y: 0 };

  const measure = (frame: Uint8Array): void => {
    const look = lookOf({ values: frame, width: WIDTH, height: HEIGHT });
    const contrast = look.contrast + LEAST_CONTRAST;
    const profile = profileOf(frame);
    const move = {
      x: before ? shiftBetween(before.profile.columns, profile.columns) : 0,
      y: before ? shiftBetween(before.profile.rows, profile.rows) : 0,
    };
    watched.sharpness.push(fine(isUsable(look) ? look.sharpness : 0));
    // A steady pan keeps its pace; a shaking hand changes it with every frame.
    watched.shake.push(fine(Math.hypot(move.x - moved.x, move.y - moved.y)));
    watched.light.push(fine(look.light));
    watched.movement.push(fine(before ? differenceBetween(before.frame, frame) / contrast : 0));
    watched.fineness.push(fine(look.sharpness / contrast));
    const measured = watched.light.length - 1;
    if (measured % FRAMES_A_SECOND === 0) watched.sketches.push(sketchOf(frame));
    if (measured % (FACE_SECONDS * FRAMES_A_SECOND) === FRAMES_A_SECOND)
      watched.faces.push(showsFace(frame, WIDTH, HEIGHT));
    before = { frame, profile };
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
    stallMs: LOST_AFTER_MS,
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
  return { duration: pictureLength(probed, watched.sharpness.length), ...watched };
};

/** The picture may end before the sound: a cut must lie inside both. */
const pictureLength = ({ streams, format }: ProbedMedia, frames: number): number => {
  const lengths = [streams[0]?.duration, format.duration].map(Number).filter((s) => s > 0);
  return Math.min(...(lengths.length > 0 ? lengths : [frames / FRAMES_A_SECOND]));
};

export type Rating = {
  /** Sharp, held steadily, well lit and with someone's face: 0 to 1. */
  score: number;
  /** What is left of that for whoever has seen the face. */
  faceless: number;
  stability: number;
  /** 0 for a still, towards 1 for wild dancing. */
  movement: number;
  /** 0 for a detail, towards 1 for a view from afar. */
  distance: number;
  sketch: Sketch;
};

/** What is usual of each: there the rating is half of the best. */
const USUAL = { sharpness: 0.03, movement: 0.15, fineness: 0.25 };
/** Light that is no worse than more of it; as much is wanted below pure white. */
const ENOUGH_LIGHT = 0.15;

export const rate = (watched: Watched, start: number, end: number): Rating => {
  const from = Math.floor(start * FRAMES_A_SECOND);
  const to = Math.max(from + 1, Math.ceil(end * FRAMES_A_SECOND));
  const meanOf = (values: number[]) => mean(values.slice(from, to));
  const against = (measure: keyof typeof USUAL) => {
    const value = meanOf(watched[measure]);
    return value / (value + USUAL[measure]);
  };
  const stability = 1 / (1 + meanOf(watched.shake));
  const light = meanOf(watched.light);
  const lit = Math.min(1, light / ENOUGH_LIGHT, (1 - light) / ENOUGH_LIGHT);
  // Each look was taken in the middle of its time.
  const looks = watched.faces.slice(
    Math.ceil(start / FACE_SECONDS - 0.5),
    Math.floor(end / FACE_SECONDS - 0.5) + 1,
  );
  const faceless = 0.75 * (0.5 * against('sharpness') + 0.3 * stability + 0.2 * lit);
  return {
    // People look at people; a blurred face is still no better than a fine view.
    score: faceless + (looks.includes(true) ? 0.25 : 0),
    faceless,
    stability,
    movement: against('movement'),
    distance: against('fineness'),
    sketch: watched.sketches[Math.floor((start + end) / 2)] ?? [],
  };
};

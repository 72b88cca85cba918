import { explicitRotationFilter } from '../../backend/tools/filters.ts';
import { runFFmpeg } from '../../backend/tools/run-ffmpeg.ts';
import { showsFace } from './faces/faces.ts';

/** A square takes a picture standing or lying, as large. */
const SIDE = 240;
const FRAME_BYTES = SIDE * SIDE;
const IN_SQUARE = `scale=${SIDE}:${SIDE}:force_original_aspect_ratio=decrease,pad=${SIDE}:${SIDE}:-1:-1`;
const LOOKS = 6;
const LOOK_MS = 5 * 60_000;

export type Stretch = { path: string; from: number; to: number };

/** Faces that a few looks into a stretch of picture find, as it is stored or turned. */
const countFaces = async (
  { path, from, to }: Stretch,
  turn: string,
  signal: AbortSignal,
): Promise<number> => {
  const { output } = await runFFmpeg({
    inputs: [{ options: ['-noautorotate', '-ss', from.toFixed(3)], file: path }],
    output: [
      ...['-map', '0:v:0', '-t', (to - from).toFixed(3)],
      ...['-vf', `fps=${LOOKS / (to - from)},${turn}${IN_SQUARE}`],
      ...['-f', 'rawvideo', '-pix_fmt', 'gray', '-'],
    ],
    signal,
    timeoutMs: LOOK_MS,
  });
  const frames = Math.floor(output.length / FRAME_BYTES);
  return Array.from({ length: frames }, (_, frame) =>
    output.subarray(frame * FRAME_BYTES, (frame + 1) * FRAME_BYTES),
  ).filter((frame) => showsFace(frame, SIDE, SIDE)).length;
};

/**
 * A camera that was held level on its gimbal may say that it lay on its side: people who stand upright
 * in the picture as it is stored know better.
 */
export const rotationOf = async (
  stretch: Stretch,
  tag: number,
  signal: AbortSignal,
): Promise<number> => {
  const turn = explicitRotationFilter(tag);
  if (turn === '') return 0;
  const upright = await countFaces(stretch, '', signal);
  return upright > 0 && upright > (await countFaces(stretch, turn, signal)) ? 0 : tag;
};

const QUARTERS = [0, 90, 180, 270];

/** How a picture must be turned for its people to stand; undefined when it shows none. */
export const findUpright = async (
  stretch: Stretch,
  signal: AbortSignal,
): Promise<number | undefined> => {
  let best: { degrees?: number; faces: number } = { faces: 0 };
  for (const degrees of QUARTERS) {
    const faces = await countFaces(stretch, explicitRotationFilter(degrees), signal);
    if (faces > best.faces) best = { degrees, faces };
  }
  return best.degrees;
};

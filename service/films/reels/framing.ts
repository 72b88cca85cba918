import { explicitRotationFilter } from '../../../backend/tools/filters.ts';
import { LOST_AFTER_MS, runFFmpeg } from '../../../backend/tools/run-ffmpeg.ts';
import { createMemory } from '../../../common/memory.ts';
import { findFaces } from '../../footage/faces/faces.ts';
import { rotationOf, type Stretch } from '../../footage/rotations.ts';
import { middleOf } from '../../work/numbers.ts';

/** How a shot is turned, and which part of its width an upright film shows. */
export type Framing = {
  /** Clockwise degrees from the way the picture is stored. */
  rotation: number;
  /** The middle of that part: 0 at the left edge, 1 at the right. */
  centre: number;
};

const WIDTH = 240;
const HEIGHT = 136;
const FRAME_BYTES = WIDTH * HEIGHT;
const LOOKS = 4;

/** Where the people are; without any the middle is shown. */
const findCentre = async (
  { path, from, to }: Stretch,
  rotation: number,
  signal: AbortSignal,
): Promise<number> => {
  const turn = explicitRotationFilter(rotation);
  const { output } = await runFFmpeg({
    inputs: [{ options: ['-noautorotate', '-ss', from.toFixed(3)], file: path }],
    output: [
      ...['-map', '0:v:0', '-t', (to - from).toFixed(3)],
      ...['-vf', `fps=${LOOKS / (to - from)},${turn}scale=${WIDTH}:${HEIGHT}`],
      ...['-f', 'rawvideo', '-pix_fmt', 'gray', '-'],
    ],
    signal,
    timeoutMs: LOST_AFTER_MS,
  });
  const faces: number[] = [];
  for (let at = 0; at + FRAME_BYTES <= output.length; at += FRAME_BYTES)
    faces.push(...findFaces(output.subarray(at, at + FRAME_BYTES), WIDTH, HEIGHT));
  return faces.length > 0 ? middleOf(faces) : 0.5;
};

/** Looks at one shot after the other; all of one clip stand the same way. */
export const createFraming = (signal: AbortSignal) => {
  const rotations = createMemory<number>();
  /** `tag` is the rotation that the clip claims. */
  return async (shot: Stretch, tag: number): Promise<Framing> => {
    const rotation = await rotations(shot.path, () => rotationOf(shot, tag, signal));
    return { rotation, centre: await findCentre(shot, rotation, signal) };
  };
};

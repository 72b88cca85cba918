import { FILM_FPS } from '../../common/films/frame-rate.ts';
import { nearestFrame, shotStart } from '../../common/films/shot-start.ts';
import type { StudioEdit } from './edit.ts';

/** Of a frame: times that were added up lie a little before the frame they mean. */
const ROUNDING = 1e-4;

/** The number of the frame that is seen at a time. */
export const frameAt = (seconds: number, rate = FILM_FPS): number =>
  Math.floor(seconds * rate + ROUNDING);

/** When the frame begins that is seen at a time. */
export const frameStart = (seconds: number): number => frameAt(seconds) / FILM_FPS;

/**
 * The film as the monitor, its export and editors show it: clips may begin and end between two frames,
 * and here go to the nearest. An editor rounds each by itself, and a trimmed one would move all that
 * follow off their beat. The source moves along: what was only split goes on without a jump.
 */
export const inFrames = (edit: StudioEdit): StudioEdit => {
  let seconds = 0;
  const clips = edit.clips.map((clip) => {
    const { in: begin, dur, speed } = clip;
    const from = nearestFrame(seconds * FILM_FPS);
    const moved = from / FILM_FPS - seconds;
    seconds += dur;
    const frames = Math.max(1, nearestFrame(seconds * FILM_FPS) - from);
    return { ...clip, in: shotStart(begin + moved * speed, speed), dur: frames / FILM_FPS };
  });
  return { ...edit, clips };
};

import type { DraftBuildCut } from '../../common/bridge/renders.ts';
import type { SongEnding } from '../../common/films/song-contract.ts';
import type { FrameRange } from './shot-filters.ts';

/** Which frames of a film each of its cuts fills. */

export const FILM_FPS = 25;

/** Slow motion may use this much of its source, however long the cut is. */
const SLOW_SOURCE_SECONDS = 2;

interface Timing {
  /** Seconds of the film. */
  duration: number;
  speed?: number;
  sourceDuration?: number;
}

export const speedOf = (speed: number | undefined): number => (speed && speed > 0 ? speed : 1);

/** Seconds of source that a shot may use. */
export const usedSource = ({ duration, speed, sourceDuration }: Timing): number => {
  const rate = speedOf(speed);
  const whole = duration * Math.max(1, rate);
  const given = sourceDuration && sourceDuration > 0 ? sourceDuration : whole;
  return Math.max(0.04, Math.min(rate < 1 ? SLOW_SOURCE_SECONDS : whole, given));
};

export interface PlannedCut extends DraftBuildCut {
  frames: number;
  /** Where the song pauses; counted from the cut's own start. */
  black: FrameRange[];
}

export interface FilmPlan {
  cuts: PlannedCut[];
  /** Black frames behind the last cut. */
  endFrames: number;
  /** The whole film. */
  seconds: number;
}

/** A range of time holds the frames that begin in it; times may miss their frame by a rounding. */
const firstFrameFrom = (seconds: number): number => Math.ceil(seconds * FILM_FPS - 1e-6);

export const planFilm = (cuts: DraftBuildCut[], ending?: SongEnding | null): FilmPlan => {
  const blackouts = (ending?.join_blackouts ?? []).map(({ start, end }) => [
    firstFrameFrom(start),
    firstFrameFrom(end) - 1,
  ]) as FrameRange[];
  let filled = 0;
  const planned = cuts.map((cut): PlannedCut => {
    const frames = Math.max(1, Math.round(cut.dur * FILM_FPS));
    const from = filled;
    filled += frames;
    const black = blackouts
      .map(
        ([first, last]): FrameRange => [
          Math.max(0, first - from),
          Math.min(frames - 1, last - from),
        ],
      )
      .filter(([first, last]) => first <= last);
    return { ...cut, frames, black };
  });
  const wanted = ending ? Math.round(ending.output_end * FILM_FPS) : filled;
  const endFrames = Math.max(0, wanted - filled);
  return { cuts: planned, endFrames, seconds: (filled + endFrames) / FILM_FPS };
};

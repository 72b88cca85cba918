import type { MediaPoolClip } from '../../../common/projects/media-pool-project.ts';

/** Stretches of a long clip that are marked by themselves; all times in seconds. */

export const POOL_LONG_CLIP_SECONDS = 60;
export const POOL_MOMENT_SECONDS = 10;

export const hasMoments = ({ duration }: MediaPoolClip): boolean =>
  duration >= POOL_LONG_CLIP_SECONDS;

/** The last second gives no moment of its own. */
export const momentStarts = ({ duration }: MediaPoolClip): number[] =>
  Array.from(
    { length: Math.ceil((duration - 1) / POOL_MOMENT_SECONDS) },
    (_, index) => index * POOL_MOMENT_SECONDS,
  );

export const withMoment = (clip: MediaPoolClip, start: number): MediaPoolClip => {
  const { moments = [] } = clip;
  const marked = moments.includes(start)
    ? moments.filter((moment) => moment !== start)
    : [...moments, start].sort((one, other) => one - other);
  return { ...clip, moments: marked };
};

/** Where the moments of a clip lie: one for a short clip, a grid of them for a long one. */

/** A clip of this many seconds is looked at in moments. */
export const LONG_CLIP_SECONDS = 30;
/** A clip of this many seconds has its moments further apart, and fills a section by itself. */
export const LONG_SOURCE_SECONDS = 600;
export const MOMENT_GROUP_STEP_SECONDS = 10;
/** A film's shortest usable moment. */
export const MOMENT_SECONDS = 2;

/** The name by which a job's review says that it was made with the steps below. */
export const MOMENT_POLICY = 'duration_5_10_v1';

export const momentStepSeconds = (duration: number): number =>
  duration >= LONG_CLIP_SECONDS && duration < LONG_SOURCE_SECONDS ? 5 : 10;

export const reviewMomentStep = (
  review: { selector?: { moment_policy?: unknown } | null } | null | undefined,
  duration: number,
): number => (review?.selector?.moment_policy === MOMENT_POLICY ? momentStepSeconds(duration) : 10);

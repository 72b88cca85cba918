/*
 * Decides whether chosen files can serve as a camera's footage or as the recorder's sound. Both
 * checks get lengths from the desktop bridge through inspect; refuseCamera answers with a sentence
 * to show, checkRecorders with just the kind of failure.
 */
import { desktopBridge } from '../../bridge.ts';
import {
  checkCameraFootageLimits,
  checkSingleFootageLength,
  type DurationByPath,
  MAX_CAMERA_FILES,
  MAX_CAMERAS,
} from '../../projects/library/cameras.ts';

/** What is said of files that cannot be taken, or cut. */

const SHORTEST_RECORDING = 600;

export const SHARED_FILE = 'This file is already used by another camera.';
export const TOO_MANY_CAMERAS = `Multicam supports up to ${MAX_CAMERAS} cameras.`;
export const NOT_A_VIDEO = 'This file isn’t a video. Please choose a video file.';
export const UNREADABLE_SOUND = 'This audio file could not be read.';
export const SHORT_SOUND = 'Sound recorder must be at least 10 minutes.';

/**
 * By the reason that the limit check gives; a reason not listed here is told as TOO_SHORT.
 */
const REFUSALS: Record<string, string> = {
  too_many_files: `You can select up to ${MAX_CAMERA_FILES} files per camera.`,
  too_long: 'Multicam supports up to 60 minutes.',
};
const TOO_SHORT = 'Your files are too short for multicam.';

/**
 * Null without a bridge or an answer. refuseCamera then goes on with no lengths, while
 * checkRecorders calls the files unreadable.
 */
const inspect = async (paths: string[]): Promise<DurationByPath | null> =>
  (await desktopBridge()?.inspectCeremonyFiles(paths))?.files ?? null;

/** Why a camera cannot have just these files; null when it can. Their lengths are told by the way. */
export const refuseCamera = async (
  paths: string[],
  learn: (lengths: DurationByPath) => void = () => {},
): Promise<string | null> => {
  // The first pass needs no lengths, so files blocked by it are refused without being inspected,
  // and learn is not called.
  let check = checkCameraFootageLimits(paths);
  if (!check.blocked) {
    const lengths = (await inspect(paths)) ?? {};
    learn(lengths);
    check = checkCameraFootageLimits(paths, lengths);
  }
  return check.blocked ? (REFUSALS[check.reason ?? ''] ?? TOO_SHORT) : null;
};

export const checkRecorders = async (
  paths: string[],
): Promise<'unreadable' | 'too short' | null> => {
  const files = await inspect(paths);
  if (!files) return 'unreadable';
  if (paths.length === 1) {
    const { blocked, reason } = checkSingleFootageLength(paths[0], files);
    if (blocked) return 'too short';
    return reason === 'duration_unknown' ? 'unreadable' : null;
  }
  // A file without a duration gives NaN, which fails the comparison below just as 0 does.
  const lengths = paths.map((path) => Number(files[path]?.duration));
  if (!lengths.every((length) => length > 0)) return 'unreadable';
  // Several recordings count together: 300 and 299 seconds are too short, 300 and 300 pass.
  const total = lengths.reduce((sum, length) => sum + length, 0);
  return total < SHORTEST_RECORDING ? 'too short' : null;
};

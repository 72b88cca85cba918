/*
 * Checks whether footage suits a camera or a single recording, and builds camera lists from loose
 * files. Detection groups files, puts each group through the same limits as a camera, and names
 * the survivors by position; merging then adds them to existing cameras without repeating a file.
 * Each function answers with new values and leaves its arguments unchanged.
 */
import type { FootageFile } from '../../../common/films/footage.ts';
import type { MulticamCamera } from '../../../common/projects/full-movie-project.ts';
import { folderOf } from '../../shared/base-name.ts';

/** Most files of one camera or recorder. */
export const MAX_CAMERA_FILES = 5;
export const MAX_CAMERAS = 4;
const SHORTEST_FOOTAGE = 600;
const LONGEST_FOOTAGE = 3600;

export type DurationByPath = Record<string, { duration?: number | null } | undefined>;

/**
 * Not blocked does not mean approved: “duration_unknown” comes with blocked false and null
 * metrics, so callers who need certainty must look at the reason too.
 */
export interface FootageCheck {
  blocked: boolean;
  reason: 'too_many_files' | 'duration_unknown' | 'too_long' | 'too_short' | null;
  metrics: { totalDuration?: number; fileCount?: number } | null;
}

const distinct = (paths: (string | null | undefined)[]): string[] => [
  ...new Set(paths.filter((path): path is string => Boolean(path))),
];

/**
 * 65 is the code of “A”, so position 2 gives “Camera C”; past position 25 the characters are no
 * longer letters.
 */
const cameraName = (position: number): string => `Camera ${String.fromCharCode(65 + position)}`;

export const checkCameraFootageLimits = (
  paths: string[],
  info: DurationByPath = {},
  { maxFiles = MAX_CAMERA_FILES }: { maxFiles?: number | null } = {},
): FootageCheck => {
  const files = distinct(paths);
  const fileCount = files.length;
  // Passing null for maxFiles lifts the limit on the count, while leaving it out applies the
  // default.
  if (maxFiles !== null && fileCount > maxFiles) {
    return { blocked: true, reason: 'too_many_files', metrics: { fileCount } };
  }
  const durations = files.map((path) => Number(info[path]?.duration));
  // A missing duration becomes NaN and null becomes 0, and both fail this test. One such file is
  // enough to leave the total unknown. An empty list passes it with a total of 0, which is why the
  // lower limit below asks for at least one file.
  if (!durations.every((duration) => duration > 0)) {
    return { blocked: false, reason: 'duration_unknown', metrics: null };
  }
  const totalDuration = durations.reduce((total, duration) => total + duration, 0);
  const metrics = { totalDuration, fileCount };
  if (totalDuration > LONGEST_FOOTAGE) return { blocked: true, reason: 'too_long', metrics };
  if (fileCount > 0 && totalDuration < SHORTEST_FOOTAGE) {
    return { blocked: true, reason: 'too_short', metrics };
  }
  return { blocked: false, reason: null, metrics };
};

/**
 * Has no upper limit, unlike the check for a camera: 9000 seconds pass here.
 */
export const checkSingleFootageLength = (
  path: string | null | undefined,
  info: DurationByPath = {},
): FootageCheck => {
  if (!path) {
    return { blocked: false, reason: null, metrics: { totalDuration: 0, fileCount: 0 } };
  }
  const totalDuration = Number(info[path]?.duration);
  if (!(totalDuration > 0)) return { blocked: false, reason: 'duration_unknown', metrics: null };
  const blocked = totalDuration < SHORTEST_FOOTAGE;
  return {
    blocked,
    reason: blocked ? 'too_short' : null,
    metrics: { totalDuration, fileCount: 1 },
  };
};

/** Takes every folder of the footage for a camera, as long as that is believable. */
export const detectCamerasFromFolders = (
  files: FootageFile[],
  { maxCameras = MAX_CAMERAS }: { maxCameras?: number } = {},
): MulticamCamera[] => {
  // A Map keeps the order of insertion, so the first group seen that survives the checks becomes
  // “shared_0” and the primary camera.
  const groups = new Map<string, FootageFile[]>();
  for (const file of files) {
    if (!file?.path) continue;
    const group = file.cameraId || folderOf(file.path);
    const known = groups.get(group);
    if (known) known.push(file);
    else groups.set(group, [file]);
  }
  // Counted before unsuitable groups are dropped: with the default limit, five folders give no
  // cameras even if two of them are too short.
  if (groups.size > maxCameras) return [];
  return [...groups.values()]
    .filter((group) => {
      const info = Object.fromEntries(group.map((file) => [file.path, file]));
      const { blocked, reason } = checkCameraFootageLimits(Object.keys(info), info);
      // Asking for a null reason also turns away groups of unknown length, which are not blocked.
      return !blocked && reason === null;
    })
    .map((group, position) => ({
      id: `shared_${position}`,
      name: cameraName(position),
      role: position === 0 ? 'primary' : 'wide',
      files: distinct(group.map(({ path }) => path)),
    }));
};

export const addDetectedCameras = (
  cameras: MulticamCamera[],
  detected: MulticamCamera[],
): MulticamCamera[] => {
  const result = cameras.map((camera) => ({ ...camera }));
  for (const camera of detected) {
    // Gathered anew for each detected camera, because the one before may just have brought files
    // in.
    const used = new Set(result.flatMap(({ files }) => files ?? []));
    const files = camera.files.filter((path) => !used.has(path));
    if (files.length === 0) continue;
    // A filled camera keeps its own id, name and role; an appended one keeps the detected id and
    // role but takes the letter of its new place.
    const free = result.find((candidate) => !candidate.files?.length);
    if (free) free.files = files;
    else result.push({ ...camera, name: cameraName(result.length), files });
  }
  return result;
};

/** The first path that stands in two cameras. */
export const findSharedCameraFile = (cameras: MulticamCamera[]): string | null => {
  const earlier = new Set<string>();
  for (const { files } of cameras) {
    // Paths are remembered only after their whole camera was searched, so a repeat within one
    // camera is not reported.
    const shared = (files ?? []).find((path) => earlier.has(path));
    if (shared) return shared;
    for (const path of files ?? []) earlier.add(path);
  }
  return null;
};

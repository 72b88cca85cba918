/*
 * Gives files their names for a cloud job and compares them without regard to case. A file keeps
 * the `cloudName` it brings, unless an earlier file took it; otherwise a name that occurs once
 * stays as it is, and repeated ones get a prefix with their place in the list. Only prefixed names
 * pass through `safeCloudFileName`. The song's name is chosen against those of the sources.
 */
import { baseName } from '../../shared/base-name.ts';

/** The names that files have inside a cloud job: unique, whatever their letters' case. */

export interface NamedFile {
  path?: string;
  name?: string;
  cloudName?: string;
}

const LONGEST_NAME = 180;
const LONGEST_EXTENSION = 16;

export const safeCloudFileName = (name: string): string => {
  const safe = baseName(name).replace(/[^A-Za-z0-9._-]+/g, '_') || 'clip.mp4';
  if (safe.length <= LONGEST_NAME) return safe;
  const dot = safe.lastIndexOf('.');
  // The extension survives the cut: 200 letters and `.mp4` become 176 letters and `.mp4`, 180 in
  // all. A dot in first place starts no extension.
  const extension = dot > 0 ? safe.slice(dot).slice(0, LONGEST_EXTENSION) : '';
  return safe.slice(0, Math.max(1, LONGEST_NAME - extension.length)) + extension;
};

const ownName = ({ name, path }: NamedFile): string => baseName(name || path || '');

export const cloudFileName = (file: NamedFile): string =>
  file.cloudName || file.name || baseName(file.path ?? '');

export const songCloudName = (song: NamedFile, sources: NamedFile[]): string => {
  const name = baseName(song.name || song.path || 'song.mp3');
  const taken = sources.some((source) => sameName(cloudFileName(source), name));
  return taken ? `tovix-song-${safeCloudFileName(name)}` : name;
};

const sameName = (one: string, other: string): boolean => one.toLowerCase() === other.toLowerCase();

/** Gives every file its name in the job; cards that repeat their file names get numbers. */
export const assignCloudNames = <File extends NamedFile>(
  files: File[] | null | undefined,
): (File & { cloudName: string })[] => {
  if (!Array.isArray(files)) return [];
  const uses = new Map<string, number>();
  for (const file of files) {
    const name = ownName(file).toLowerCase();
    uses.set(name, (uses.get(name) ?? 0) + 1);
  }
  // Names that files bring along are set aside first, so that no fresh name takes one that belongs
  // to a later file.
  const reserved = new Set(files.flatMap(({ cloudName }) => cloudName?.toLowerCase() ?? []));
  const taken = new Set<string>();
  return files.map((file, index) => {
    const name = ownName(file);
    const prefix = `tovix-f${String(index + 1).padStart(4, '0')}`;
    const repeated = (uses.get(name.toLowerCase()) ?? 0) > 1;
    const isFree = (candidate: string): boolean => {
      const lower = candidate.toLowerCase();
      return !taken.has(lower) && (!!file.cloudName || !reserved.has(lower));
    };
    // Two cards with `C0001.MP4` as files 1 and 2 give `tovix-f0001-C0001.MP4` and
    // `tovix-f0002-C0001.MP4`; if the latter is taken, `tovix-f0002-1-C0001.MP4` is tried next.
    let cloudName = file.cloudName || (repeated ? `${prefix}-${safeCloudFileName(name)}` : name);
    for (let counter = 1; !isFree(cloudName); counter++)
      cloudName = `${prefix}-${counter}-${safeCloudFileName(name)}`;
    taken.add(cloudName.toLowerCase());
    return { ...file, cloudName };
  });
};

/** The clips' paths by the names under which they go up: cards repeat their file names. */
export const clipMapOf = (clips: { name: string; path: string; cloudName?: string }[]) =>
  Object.fromEntries(assignCloudNames(clips).map(({ cloudName, path }) => [cloudName, path]));

import type { StorageClip } from '../../../../common/films/review.ts';
import type { BoardFiles } from '../board-source.ts';

/** Further than any two seconds of one file. */
const BETWEEN_FILES = 1_000_000;

/** Those that were filmed closest to a shot come first. */
export const nearestStorageClips = (
  clips: StorageClip[],
  target: Pick<StorageClip, 'file' | 'start_in_file'>,
  files: BoardFiles,
): StorageClip[] => {
  const places = new Map([...files.values()].map(({ path }, place) => [path, place]));
  const positionOf = ({ file, start_in_file }: typeof target) =>
    (places.get(file) ?? places.size + 1) * BETWEEN_FILES + start_in_file;
  const from = positionOf(target);
  return clips
    .map((clip) => ({ clip, at: positionOf(clip) }))
    .sort((a, b) => Math.abs(a.at - from) - Math.abs(b.at - from) || a.at - b.at)
    .map(({ clip }) => clip);
};

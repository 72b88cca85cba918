import { copyFile, mkdir } from 'node:fs/promises';
import { basename, join, parse } from 'node:path';
import type { AudioLane } from '../../common/films/timeline-slices.ts';
import { isAudioFile } from './audio-files.ts';

/** Seconds of a sound file; all of it from `start` on where `length` is 0. */
export interface SoundRange {
  start: number;
  length: number;
}

export interface CopyMeans {
  copy?: (source: string, target: string) => Promise<unknown>;
  mkdir?: (folder: string) => Promise<unknown>;
  /** Writes a range as a WAV file. */
  convert?: (source: string, target: string, range: SoundRange) => Promise<unknown>;
}

const rangeOf = ({ srcIn, tlStart, tlEnd, speed = 1 }: AudioLane): SoundRange => ({
  start: Math.max(0, srcIn),
  length: Math.max(0, (tlEnd - tlStart) * speed),
});

/**
 * Puts the timeline's sound files into a folder beside it, since the application's own copies of
 * them may move. Sound inside camera files stays where it is.
 */
export const copySongsBeside = async (
  lanes: AudioLane[],
  folder: string,
  means: CopyMeans = {},
): Promise<AudioLane[]> => {
  const { copy = copyFile, convert } = means;
  const makeFolder = means.mkdir ?? ((path) => mkdir(path, { recursive: true }));
  const targets = new Map<string, string>();

  const freeName = (file: string): string => {
    const { name, base } = parse(file);
    const wanted = convert ? `${name}.wav` : base;
    if (targets.size === 0) return wanted;
    const taken = [...targets.values()].map((target) => basename(target).toLowerCase());
    let number = targets.size + 1;
    // The first file may itself be called "2-song.wav".
    while (taken.includes(`${number}-${wanted}`.toLowerCase())) number++;
    return `${number}-${wanted}`;
  };

  const beside: AudioLane[] = [];
  for (const lane of lanes) {
    if (!isAudioFile(lane.file)) {
      beside.push(lane);
      continue;
    }
    const range = rangeOf(lane);
    const key = convert
      ? [lane.file, range.start.toFixed(3), range.length.toFixed(3)].join('|')
      : lane.file;
    let target = targets.get(key);
    if (!target) {
      if (targets.size === 0) await makeFolder(folder);
      target = join(folder, freeName(lane.file));
      await (convert ? convert(lane.file, target, range) : copy(lane.file, target));
      targets.set(key, target);
    }
    beside.push({ ...lane, file: target, ...(convert && { srcIn: 0 }) });
  }
  return beside;
};

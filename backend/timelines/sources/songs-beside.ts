import { copyFile, mkdir, rm } from 'node:fs/promises';
import { basename, join, parse } from 'node:path';
import type { AudioLane } from '../../../common/films/timeline-slices.ts';
import { runJobs } from '../../tools/run-jobs.ts';
import { createSlots } from '../../tools/slots.ts';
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

interface Copy {
  source: string;
  target: string;
  range: SoundRange;
}

const COPIES_AT_ONCE = 4;

/**
 * Puts the timeline's sound files into a new folder beside it, since the application's own copies of
 * them may move. Sound inside camera files stays where it is.
 */
export const copySongsBeside = async (
  lanes: AudioLane[],
  folder: string,
  means: CopyMeans = {},
): Promise<AudioLane[]> => {
  const { copy = copyFile, convert } = means;
  const makeFolder = means.mkdir ?? ((path) => mkdir(path, { recursive: true }));
  const copies = new Map<string, Copy>();

  const freeName = (file: string): string => {
    const { name, base } = parse(file);
    const wanted = convert ? `${name}.wav` : base;
    if (copies.size === 0) return wanted;
    const taken = [...copies.values()].map(({ target }) => basename(target).toLowerCase());
    let number = copies.size + 1;
    // The first file may itself be called "2-song.wav".
    while (taken.includes(`${number}-${wanted}`.toLowerCase())) number++;
    return `${number}-${wanted}`;
  };
  const copyOf = (lane: AudioLane): Copy => {
    const range = rangeOf(lane);
    const key = convert
      ? [lane.file, range.start.toFixed(3), range.length.toFixed(3)].join('|')
      : lane.file;
    const made = copies.get(key) ?? {
      ...{ source: lane.file, range },
      target: join(folder, freeName(lane.file)),
    };
    copies.set(key, made);
    return made;
  };
  const beside = lanes.map((lane) =>
    isAudioFile(lane.file)
      ? { ...lane, file: copyOf(lane).target, exportMedia: undefined, ...(convert && { srcIn: 0 }) }
      : lane,
  );

  if (copies.size > 0) await makeFolder(folder);
  const writes = [...copies.values()].map(
    ({ source, target, range }) =>
      () =>
        convert ? convert(source, target, range) : copy(source, target),
  );
  try {
    await runJobs(createSlots(COPIES_AT_ONCE), writes);
  } catch (error) {
    // Hours of a ceremony's sound would be left without their timeline.
    await rm(folder, { recursive: true, force: true });
    throw error;
  }
  return beside;
};

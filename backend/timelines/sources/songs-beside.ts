import { copyFile, mkdir, rm } from 'node:fs/promises';
import { basename, join, parse } from 'node:path';
import type { AudioLane, GainEnvelope } from '../../../common/films/timeline-slices.ts';
import { runJobs } from '../../tools/run-jobs.ts';
import { createSlots } from '../../tools/slots.ts';
import { isAudioFile } from './audio-files.ts';
import { shareRaise } from './raised-sound.ts';

/** Seconds of a sound file; all of it from `start` on where `length` is 0. */
export interface SoundRange {
  start: number;
  length: number;
  /** Its level, counted from `start` on; as it is if absent. */
  raise?: GainEnvelope;
}

export interface CopyMeans {
  /** Files that are taken in any case; all that hold sound alone if absent. */
  takes?: (file: string) => boolean;
  copy?: (source: string, target: string) => Promise<unknown>;
  mkdir?: (folder: string) => Promise<unknown>;
  /** Writes a range as a WAV file. */
  convert?: (source: string, target: string, range: SoundRange) => Promise<unknown>;
}

const rangeOf = (
  { srcIn, tlStart, tlEnd, speed = 1 }: AudioLane,
  raise: GainEnvelope | undefined,
): SoundRange => ({
  start: Math.max(0, srcIn),
  length: Math.max(0, (tlEnd - tlStart) * speed),
  ...(raise && { raise: raise.map(({ time, gain }) => ({ time: time * speed, gain })) }),
});

interface Copy {
  source: string;
  target: string;
  range: SoundRange;
}

const COPIES_AT_ONCE = 4;

/**
 * Puts the timeline's sound files into a new folder beside it, since the application's own copies of
 * them may move. Sound inside camera files stays where it is, unless it is too soft for an editor.
 */
export const copySongsBeside = async (
  lanes: AudioLane[],
  folder: string,
  means: CopyMeans = {},
): Promise<AudioLane[]> => {
  const { copy = copyFile, convert, takes = isAudioFile } = means;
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
  const copyOf = (lane: AudioLane, raise?: GainEnvelope): Copy => {
    const range = rangeOf(lane, raise);
    const { start, length } = range;
    const key = convert
      ? JSON.stringify([lane.file, start.toFixed(3), length.toFixed(3), range.raise])
      : lane.file;
    const made = copies.get(key) ?? {
      ...{ source: lane.file, range },
      target: join(folder, freeName(lane.file)),
    };
    copies.set(key, made);
    return made;
  };
  const beside = lanes.map((lane) => {
    const raise = convert ? shareRaise(lane) : null;
    if (!raise && !takes(lane.file)) return lane;
    return {
      ...{ ...lane, file: copyOf(lane, raise?.inFile).target, exportMedia: undefined },
      ...(convert && { srcIn: 0 }),
      ...(raise && { gainDb: 0, gainEnvelope: raise.onClip }),
    };
  });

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

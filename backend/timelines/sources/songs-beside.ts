import { copyFile, mkdir, rm } from 'node:fs/promises';
import { basename, join, parse } from 'node:path';
import { FILM_FPS } from '../../../common/films/frame-rate.ts';
import type { AudioLane, GainEnvelope } from '../../../common/films/timeline-slices.ts';
import { runJobs } from '../../tools/run-jobs.ts';
import { createSlots } from '../../tools/slots.ts';
import { framesAt } from '../timeline-frames.ts';
import { isAudioFile } from './audio-files.ts';
import { shareRaise } from './raised-sound.ts';

/** Seconds of a sound file; all of it from `start` on where `length` is 0. */
export interface SoundRange {
  /** Below 0 it begins with silence. */
  start: number;
  length: number;
  /** Its level, counted from `start` on; as it is if absent. */
  raise?: GainEnvelope;
}

export interface CopyMeans {
  /** Of the timeline. */
  fps?: number;
  /** Files that are taken in any case; all that hold sound alone if absent. */
  takes?: (file: string) => boolean;
  copy?: (source: string, target: string) => Promise<unknown>;
  mkdir?: (folder: string) => Promise<unknown>;
  /** Writes a range as a WAV file. */
  convert?: (source: string, target: string, range: SoundRange) => Promise<unknown>;
}

/**
 * How much later than in the film a lane begins in an editor, who takes whole frames. Sound that is
 * written anew begins with that frame too: two microphones that heard one voice would else sound hollow.
 */
const frameAfter = ({ tlStart, speed = 1 }: AudioLane, fps: number): number =>
  Math.round((framesAt(fps)(tlStart) / fps - tlStart) * speed * 1e6) / 1e6;

const rangeOf = (
  { srcIn, tlStart, tlEnd, speed = 1 }: AudioLane,
  raise: GainEnvelope | undefined,
  later: number,
): SoundRange => ({
  start: Math.max(0, srcIn) + later,
  length: Math.max(0, (tlEnd - tlStart) * speed - later),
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
  const { fps = FILM_FPS, copy = copyFile, convert, takes = isAudioFile } = means;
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
    const range = rangeOf(lane, raise, convert ? frameAfter(lane, fps) : 0);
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
      // On its frame, this is the file's beginning.
      ...(convert && { srcIn: 0 - frameAfter(lane, fps) }),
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

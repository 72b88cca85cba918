import { existsSync } from 'node:fs';
import { basename } from 'node:path';
import type { ExportMedia } from '../../../common/films/export-media.ts';
import { nearestFrame } from '../../../common/films/shot-start.ts';
import { framesAt } from '../timeline-frames.ts';
import type { SourceRecord } from './pieces-media.ts';
import { probeSources } from './probe-sources.ts';
import { probeMedia } from './source-media.ts';

/** Cuts as Premiere Pro counts them, whatever the rates of their sources. */

/** Gives each record what an editor must know of its file. */
export const preparePremiereTiming = async <T extends SourceRecord>(
  records: T[],
  { probe = probeMedia }: { probe?: (file: string) => Promise<ExportMedia> } = {},
): Promise<(T & { exportMedia: ExportMedia })[]> => {
  const unread = records.filter(({ exportMedia }) => !exportMedia);
  const media = await probeSources(
    unread.map(({ file }) => file),
    (file) =>
      probe(file).catch((cause) => {
        const advice = existsSync(file)
          ? 'The file is damaged or is no recording.'
          : 'Reconnect the source and export again.';
        throw new Error(`Cannot read original media: ${basename(file)}. ${advice}`, { cause });
      }),
  );
  return records.map((record) => ({
    ...record,
    exportMedia: record.exportMedia ?? (media.get(record.file) as ExportMedia),
  }));
};

/** Whole frames of the sequence. */
export interface ClipTiming {
  input: number;
  output: number;
  duration: number;
  speed: number;
}

/**
 * Where a cut lies in its source. `media.fps` is the sequence's rate: Premiere Pro reads a clip's
 * points on that clock, whatever rate the clip names, and as the source plays at the cut's speed.
 */
export const clipTiming = (
  media: Pick<ExportMedia, 'fps' | 'duration'>,
  startSeconds: number,
  timelineSeconds: number,
  speed = 1,
): ClipTiming => {
  if (!(Number.isFinite(speed) && speed > 0)) throw new Error('Invalid clip speed.');
  const input = nearestFrame((startSeconds * media.fps) / speed);
  return {
    input,
    output: input + Math.max(1, nearestFrame(timelineSeconds * media.fps)),
    duration: Math.ceil((media.duration * media.fps) / speed),
    speed,
  };
};

/** The same on a timeline of `fps`; a source that nobody has read plays at normal speed. */
export const placeInSource = (
  media: ExportMedia | undefined,
  cut: { srcIn: number; frames: number; speed?: number },
  fps: number,
): ClipTiming => {
  const { srcIn, frames, speed } = cut;
  if (media) return clipTiming({ ...media, fps }, srcIn, frames / fps, speed);
  const input = framesAt(fps)(srcIn);
  return { input, output: input + frames, duration: frames, speed: 1 };
};

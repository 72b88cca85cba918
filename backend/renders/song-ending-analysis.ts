/*
 * Finds where a song falls silent by running FFmpeg over it twice and reading the silences from
 * its log; no sound is written. The pass with the laxer threshold gives the length of the silent
 * tail, the other the silent ranges. Answers are remembered by the file's path, size and time and
 * the duration asked for, so a changed file is analysed anew.
 */
import { stat } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import type { SongEndingFacts } from '../../common/bridge/renders.ts';
import { createMemory } from '../../common/memory.ts';
import type { Feature } from '../channels.ts';
import { MediaToolError } from '../tools/media-tool-error.ts';
import { LOST_AFTER_MS, runFFmpeg } from '../tools/run-ffmpeg.ts';
import { silenceEvents } from '../tools/silence-log.ts';
import { parseTrailingSilence } from './song-end-policy.ts';

const KEPT_LOG = 1_000_000;
const REMEMBERED = 24;

const ENDING = 'silencedetect=noise=-55dB:d=0.45';
/** As floating point, 16-bit sound can fall below so strict a threshold. */
const JOINS = 'aformat=sample_fmts=flt,silencedetect=noise=-100dB:d=0.2';

const scan = async (file: string, duration: number, filter: string): Promise<string> => {
  const output = ['-t', String(duration), '-vn', '-af', filter, '-f', 'null', '-'];
  const limits = { stallMs: LOST_AFTER_MS, keptErrors: KEPT_LOG };
  try {
    const { log } = await runFFmpeg({ inputs: [{ file }], output, verbose: true, ...limits });
    return log;
  } catch (error) {
    // Errors of another kind, such as a program that cannot be started, keep their own message.
    if (!(error instanceof MediaToolError)) throw error;
    if (error.isLate) throw new Error('Song ending analysis timed out');
    throw new Error('Could not read the song ending');
  }
};

/**
 * Pairs a start with the end that follows it. A start that never ends gives no range, and an end
 * beyond the duration is drawn back: 10 to 12.01 in a song of 12 becomes 10 to 12.
 */
const closedSilences = (log: string, duration: number): SongEndingFacts['silenceRanges'] => {
  const ranges: SongEndingFacts['silenceRanges'] = [];
  let start: number | null = null;
  for (const { isStart, time } of silenceEvents(log)) {
    if (isStart) {
      start = time;
    } else if (start !== null) {
      ranges.push({ start, end: Math.min(time, duration) });
      start = null;
    }
  }
  return ranges;
};

const analyse = async (file: string, duration: number): Promise<SongEndingFacts> => {
  const ending = await scan(file, duration, ENDING);
  const joins = await scan(file, duration, JOINS);
  return {
    trailingSilence: parseTrailingSilence(ending, duration),
    silenceRanges: closedSilences(joins, duration),
  };
};

const analyses = createMemory<SongEndingFacts>({ most: REMEMBERED });

/** Where a song falls silent; callers of the same song share one analysis. */
export const detectSongEnding = async (
  file: string,
  duration: number,
): Promise<SongEndingFacts> => {
  // The file is looked at before the duration is checked, so a missing file is reported as such
  // even when the duration is invalid too.
  const { size, mtimeMs } = await stat(file);
  if (!Number.isFinite(duration) || duration <= 0) throw new Error('Invalid song duration');
  const key = JSON.stringify([file, size, mtimeMs, duration]);
  return analyses(key, () => analyse(file, duration));
};

export const songEndingChannels: Feature = () => ({
  'song-ending-analysis': async (_caller, { songPath, duration }) => {
    if (typeof songPath !== 'string' || !isAbsolute(songPath))
      throw new Error('Choose a song first');
    return detectSongEnding(songPath, Number(duration));
  },
});

/*
 * Answers pages' requests for the loudness curve of a song, at two levels of detail. A path is
 * relinked and checked, the point count clamped, and a hash of the song's file facts names the
 * drawing. Under that key a memory is asked first, then a file in the user data folder, and only
 * then is the song decoded. Coarse peaks come from FFmpeg samples; the detailed waveform comes
 * from a separate program, with FFmpeg as fallback. Failures of either drawing reach the page as
 * null, not as an error.
 */
import { createHash, randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readFile, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { isFootageName } from '../../common/media/footage-name.ts';
import { createMemory } from '../../common/memory.ts';
import type { Feature } from '../channels.ts';
import { publishFile, withWorkFile } from '../files/publish.ts';
import { relinkProjectMedia } from '../projects/project-media-relink.ts';
import type { Run } from '../run.ts';
import { LOST_AFTER_MS, runFFmpeg } from '../tools/run-ffmpeg.ts';
import { runProgram } from '../tools/run-program.ts';
import { detectSongLeadingSilence } from './leading-silence.ts';
import { isServeSafePath } from './serve-safe.ts';
import { parseAudioWaveformData, peaksOf, type Waveform, waveformOf } from './waveform-data.ts';

/**
 * Part of both the cache key and the tool's arguments, so a changed value leads to new files
 * instead of reading old ones at the wrong scale.
 */
const POINTS_PER_SECOND = 1024;
const DRAW_MS = 120_000;

/** A count that a page asked for, within what is sensible. */
const countOf = (asked: unknown, usual: number, least: number, most: number): number =>
  Math.min(Math.max(Math.trunc(Number(asked)) || usual, least), most);

/** By way of a file: FFmpeg would have to wait for whoever reads its samples from a pipe. */
const decode = (song: string, rate: number): Promise<Int16Array> =>
  withWorkFile(join(tmpdir(), `${randomUUID()}.s16le`), async (work) => {
    // One channel of raw 16-bit samples without a header, so each sample is exactly two bytes of
    // the file.
    const output = ['-ac', '1', '-ar', String(rate), '-f', 's16le', work];
    await runFFmpeg({ inputs: [{ file: song }], output, stallMs: LOST_AFTER_MS });
    const { buffer, byteOffset, length } = await readFile(work);
    // A view on the bytes just read, not a copy. The offset counts in bytes but the length in
    // samples; rounding down drops an odd last byte, so 7 bytes give 3 samples.
    return new Int16Array(buffer, byteOffset, Math.floor(length / 2));
  });

/** The program that draws songs fast, where it is installed. */
export const audioWaveformExecutable = (
  { isPackaged, folders }: Run,
  platform: NodeJS.Platform = process.platform,
  environment: NodeJS.ProcessEnv = process.env,
): string => {
  const name = platform === 'win32' ? 'audiowaveform.exe' : 'audiowaveform';
  const places = [
    isPackaged && join(folders.resources, 'pipeline/audiowaveform', name),
    environment.TOVIX_AUDIOWAVEFORM_PATH,
    platform === 'darwin' && '/opt/homebrew/bin/audiowaveform',
    platform === 'darwin' && '/usr/local/bin/audiowaveform',
  ];
  // The first place that exists wins, the packaged copy before the environment's. Places that
  // don't apply are false or undefined and are skipped; the bare name is returned unchecked.
  return places.find((place) => place && existsSync(place)) || name;
};

export const buildLegacyAudioWaveform = async (
  song: string,
  points: number,
): Promise<Waveform | null> => {
  const samples = await decode(song, 11_025);
  return samples.length ? waveformOf(samples, points) : null;
};

export const waveformChannels: Feature = (app) => {
  const folder = join(app.folders.userData, 'audio-waveforms');
  // Nothing drawn: the next request tries again.
  const isKept = (drawn: unknown) => drawn !== null;
  const peaksMemory = createMemory<number[] | null>({ isKept });
  const waveformMemory = createMemory<Waveform | null>({ isKept });

  /** Changes with the song, so that an edited file is drawn anew. */
  const keyOf = async (song: string, drawing: Record<string, number>): Promise<string> => {
    const { size, mtimeMs } = await stat(song);
    // The drawing's own numbers are hashed too: peaks of 1600 and of 800 points get different
    // keys, and so different files.
    const facts = { version: 2, path: song, size, mtimeMs: Math.round(mtimeMs), ...drawing };
    return createHash('sha1').update(JSON.stringify(facts)).digest('hex');
  };

  const storedPeaks = async (file: string, count: number): Promise<number[] | null> => {
    try {
      const peaks: unknown = JSON.parse(await readFile(file, 'utf8'));
      // A missing file, broken JSON or a list of another length all count as not stored, and the
      // peaks are made again.
      return Array.isArray(peaks) && peaks.length === count ? peaks : null;
    } catch {
      return null;
    }
  };

  const peaks = async (song: string, count: number): Promise<number[] | null> => {
    const key = await keyOf(song, { n: count });
    return peaksMemory(key, async () => {
      const file = join(folder, `${key}.json`);
      const stored = await storedPeaks(file, count);
      if (stored) return stored;
      const samples = await decode(song, 8000);
      if (!samples.length) return null;
      const made = peaksOf(samples, count);
      // The file only saves work later, so a failed write is ignored and the peaks are still
      // returned.
      await publishFile(file, (work) => writeFile(work, JSON.stringify(made))).catch(() => {});
      return made;
    });
  };

  const drawWithTool = (song: string, file: string): Promise<Waveform> =>
    publishFile(file, async (work) => {
      const scale = ['--pixels-per-second', String(POINTS_PER_SECOND), '-b', '8'];
      const args = ['-q', '-i', song, '-o', work, ...scale];
      const run = await runProgram(audioWaveformExecutable(app), args, { timeoutMs: DRAW_MS });
      // The end of the error output is kept, as a long one would swell the warning that `waveform`
      // prints.
      if (run.code !== 0)
        throw new Error(run.errors.slice(-4000) || `audiowaveform exit ${run.code}`);
      // Parsed inside the callback, so output that cannot be read fails the drawing and leads to
      // the fallback.
      return parseAudioWaveformData(await readFile(work));
    });

  const waveform = async (song: string, fallbackPoints: number): Promise<Waveform | null> => {
    // No count in this key: the tool draws at a fixed scale, and `fallbackPoints` matters to
    // FFmpeg's drawing alone.
    const key = await keyOf(song, { pixelsPerSecond: POINTS_PER_SECOND });
    return waveformMemory(key, async () => {
      const file = join(folder, `${key}.dat`);
      try {
        return parseAudioWaveformData(await readFile(file));
      } catch {}
      try {
        return await drawWithTool(song, file);
      } catch (error) {
        console.warn(
          '[audio-waveform] BBC decoder unavailable; using ffmpeg fallback:',
          (error as Error).message,
        );
        // Never stored: the tool is tried again after a restart.
        return buildLegacyAudioWaveform(song, fallbackPoints);
      }
    });
  };

  /** The song as it can be read now; null when pages may not have it. */
  const songAt = (path: string): string | null => {
    const song = relinkProjectMedia(path);
    // Both checks look at the relinked path, the one that will be opened, and not at what the page
    // sent.
    return isServeSafePath(song) || isFootageName(song) ? resolve(song) : null;
  };

  return {
    'audio-peaks': async (_caller, { filePath, points }) => {
      const song = songAt(filePath);
      // Missing, unreadable or 0 gives 1600; 10 is raised to 64 and 70000 lowered to 65536.
      const count = countOf(points, 1600, 64, 65_536);
      return song ? peaks(song, count).catch(() => null) : null;
    },
    'audio-waveform': async (_caller, { filePath, points }) => {
      const song = songAt(filePath);
      const count = countOf(points, 131_072, 4096, 262_144);
      const drawn = song && (await waveform(song, count).catch(() => null));
      // The bytes span the whole buffer under `pairs`, wherever `pairs` itself begins in it.
      return drawn ? { points: drawn.points, data: new Uint8Array(drawn.pairs.buffer) } : null;
    },
    'detect-song-leading-silence': (_caller, song) => detectSongLeadingSilence(song),
  };
};

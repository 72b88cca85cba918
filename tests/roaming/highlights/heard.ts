/*
 * Judges a film's sound in two ways, both from what ffmpeg decodes. Its music is compared sample
 * by sample with a mix worked out from the songs' files, places and gains; its opening is put
 * through the recogniser and matched with the texts of the speeches.
 */
import { execFile } from 'node:child_process';
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { Song } from '../../../common/films/songs.ts';
import { recognise, SAMPLE_RATE } from '../../../service/scans/recogniser.ts';
import { songGainAt } from '../../../ui/media/playing/model/song-gain.ts';
import { removeFolder } from '../../support/remove-folder.ts';

const run = promisify(execFile);

const RATE = 8000;
const WINDOW = RATE / 2;

const samplesOf = async (file: string): Promise<Float32Array> => {
  // Both together would be louder than each.
  const output = ['-vn', '-af', 'pan=mono|c0=c0', '-ar', `${RATE}`, '-f', 'f32le', '-'];
  // By default execFile would turn the samples into text and stop at a much smaller output. This
  // many bytes hold 2 ** 26 floats, some 8,388 seconds at this rate.
  const options = { encoding: 'buffer' as const, maxBuffer: 2 ** 28 };
  const { stdout } = await run('ffmpeg', ['-v', 'error', '-i', file, ...output], options);
  // A Buffer may be a view somewhere inside a larger block of memory: the copy has a block of its
  // own, which starts at the first sample and holds nothing else.
  return new Float32Array(new Uint8Array(stdout).buffer);
};

const loudness = (samples: Float32Array): number =>
  Math.sqrt(samples.reduce((sum, value) => sum + value * value, 0) / samples.length);

/** How far a film's sound is from its songs as they were set, at worst; 0: it is the same. */
export const farFromSongs = async (
  film: string,
  songs: Song[],
  { from, seconds }: { from: number; seconds: number },
): Promise<{ time: number; share: number }> => {
  const heard = await samplesOf(film);
  const sources = await Promise.all(songs.map(({ path }) => samplesOf(path)));
  const set = Float32Array.from({ length: Math.floor(seconds * RATE) }, (_, at) =>
    songs.reduce((sum, song, index) => {
      // Where in the song's file this moment lies: 12 s into the music, a song that starts at 10 s
      // and is trimmed by 5 s is at 7 s, sample 56,000. Beyond either end of the file it adds
      // nothing.
      const since = at / RATE - song.startTime + (song.trimStart ?? 0);
      const value = sources[index]?.[Math.round(since * RATE)] ?? 0;
      return sum + value * songGainAt(song, at / RATE);
    }, 0),
  );
  // Taken over the whole mix, so that a small difference in a quiet window does not count as a
  // large share.
  const loudest = loudness(set);
  const start = Math.round(from * RATE);
  const windows = Array.from({ length: Math.floor(set.length / WINDOW) }, (_, place) => {
    const at = place * WINDOW;
    const [own, wanted] = [heard.subarray(start + at, start + at + WINDOW), set.subarray(at)];
    // Subtracting sample by sample also finds the right music at the wrong moment, which would be
    // just as loud.
    const rest = own.map((value, index) => value - (wanted[index] ?? 0));
    return { time: at / RATE, share: loudness(rest) / loudest };
  });
  return windows.reduce((worst, one) => (one.share > worst.share ? one : worst), {
    time: 0,
    share: 0,
  });
};

const PATIENCE_MS = 120_000;
/** So many words that no other speech has: a few may be left of one that was shortened. */
const FEWEST_WORDS = 4;

/** Which of the speeches, by what is said in them, a film's first seconds have. */
export const hearSpeeches = async (
  film: string,
  seconds: number,
  speeches: Record<string, string>,
): Promise<string[]> => {
  if (seconds === 0) return [];
  const folder = await mkdtemp(join(tmpdir(), 'tovix-heard-'));
  try {
    const samples = join(folder, 'heard');
    const output = ['-vn', '-ac', '1', '-ar', `${SAMPLE_RATE}`, '-f', 's16le', samples];
    await run('ffmpeg', ['-v', 'error', '-t', `${seconds}`, '-i', film, ...output]);
    const signal = AbortSignal.timeout(PATIENCE_MS);
    const { words } = await recognise(samples, [{ start: 0, end: seconds }], { signal });
    const heard = new Set(words.map(({ text }) => text.toLowerCase()));
    const texts = Object.entries(speeches).map(([name, text]) => ({
      name,
      words: text.split(' '),
    }));
    const isHeard = ({ name, words }: (typeof texts)[number]): boolean => {
      const others = texts.filter((other) => other.name !== name).flatMap((other) => other.words);
      // Words that another speech has too prove nothing, as "dance" in both samples, and a
      // repeated word counts once.
      const own = new Set(words.filter((word) => !others.includes(word) && heard.has(word)));
      return own.size >= FEWEST_WORDS;
    };
    return texts.filter(isHeard).map(({ name }) => name);
  } finally {
    removeFolder(folder);
  }
};

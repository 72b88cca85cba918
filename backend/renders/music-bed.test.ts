/*
 * Builds music beds through the real channel and measures the resulting files with FFmpeg's own
 * filters, so the tests judge what can be heard and not the graph. `build` fills in partial songs
 * around one shared tone, and `loudness` reads levels from the log that `listen` returns. Most
 * expectations compare a bed with its source, as the tone's absolute level does not matter.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Song } from '../../common/films/songs.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeMedia, tone } from '../../tests/support/media.ts';
import { probeMedia } from '../tools/probe-media.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';
import { silenceEvents } from '../tools/silence-log.ts';
import { musicBedChannels } from './music-bed.ts';
import { whileUnchanged } from './sources.ts';

const app = testApplication();
afterAll(app.remove);

let path: string;
beforeAll(async () => {
  path = await makeMedia(app.folders.application, 'song.wav', ...tone(20), '-ac', '2');
});

/**
 * A `trimEnd` of 0 does not lie after `trimStart`, so the bed takes such a song up to its full
 * duration.
 */
const songOf = (more: Partial<Song>): Song => ({
  path,
  name: 'song.wav',
  duration: 20,
  trimStart: 0,
  trimEnd: 0,
  startTime: 0,
  fadeIn: 0,
  fadeOut: 0,
  ...more,
});

const build = async (...songs: Partial<Song>[]) => {
  const call = callerOf(app, musicBedChannels);
  const { path: bed = '', duration } = await call('build-veloran-music-bed', {
    songs: songs.map(songOf),
  });
  return { bed, duration };
};

/**
 * The sound goes nowhere; the filter's measurements are in the log, which is why the run is
 * verbose.
 */
const listen = async (file: string, filter: string, options: string[] = []) => {
  const output = ['-af', filter, '-f', 'null', '-'];
  return (await runFFmpeg({ inputs: [{ file, options }], output, verbose: true })).log;
};

/** Decibels, of a stretch of seconds. */
const loudness = async (file: string, start: number, length: number) => {
  const log = await listen(file, 'volumedetect', ['-ss', String(start), '-t', String(length)]);
  // A log without the wanted line gives NaN, which fails the comparisons instead of passing as
  // silence.
  const read = (name: string) => Number(new RegExp(`${name}_volume: (\\S+) dB`).exec(log)?.[1]);
  return { mean: read('mean'), peak: read('max') };
};

test('two songs keep their level, alone and in their crossfade, as long as planned', async () => {
  // The bed takes two songs, so the third is dropped; with it the film would last 60 + 20 = 80
  // seconds. The second ends at 8 + (12 - 4) = 16.
  const { bed, duration } = await build(
    { trimEnd: 10, fadeOut: 2 },
    { trimStart: 4, trimEnd: 12, startTime: 8, fadeIn: 2 },
    { startTime: 60 },
  );
  const { mean } = await loudness(path, 0, 5);
  // The stretches hear the first song alone, the crossfade from 8 to 10, and the second alone. At
  // second 9 both songs are at half, which adds up to the full level.
  for (const start of [0, 7.5, 10.5])
    expect((await loudness(bed, start, 3)).mean).toBeCloseTo(mean, 0);
  expect(duration).toBe(16);
  const { format } = await probeMedia(bed, ['-show_format']);
  expect(Number(format.duration)).toBeCloseTo(16, 3);
});

test('a bed that is asked for again stays as it is: a film may just be made with it', async () => {
  const { bed } = await build({ trimEnd: 1 });
  await whileUnchanged([bed], async () =>
    expect(await build({ trimEnd: 1 })).toMatchObject({ bed }),
  );
});

test('a song of one channel keeps its level, and fades for half of its length at most', async () => {
  const mono = await makeMedia(app.folders.application, 'mono.wav', ...tone(8));
  const { mean } = await loudness(mono, 0, 8);
  const { bed } = await build({ path: mono, duration: 8, fadeIn: 8 });
  // The wished fade of 8 seconds is cut to 4, so around second 2 the amplitude is half, about 6 dB
  // less.
  const half = 20 * Math.log10(0.5);
  expect((await loudness(bed, 1.9, 0.2)).mean).toBeCloseTo(mean + half, 0);
  expect((await loudness(bed, 4, 4)).mean).toBeCloseTo(mean, 0);
});

test('songs begin when they should, and are never too loud together', async () => {
  const loud = await makeMedia(
    app.folders.application,
    'loud.wav',
    ...['-f', 'lavfi', '-i', 'sine=440:duration=6', '-af', 'volume=18dB', '-ac', '2'],
  );
  const song = { path: loud, duration: 6, volume: 1.5 };
  const { bed } = await build({ ...song, trimEnd: 1 }, { ...song, startTime: 3 });
  const silences = silenceEvents(await listen(bed, 'silencedetect=noise=-50dB:d=0.5'));
  // One silence, given by its start and its end: the first song stops at 1 and the second begins
  // at 3.
  expect(silences.map(({ time }) => Math.round(time * 100) / 100)).toEqual([1, 3]);
  const { peak } = await loudness(bed, 3, 3);
  // Raised by 18 dB and then by 1.5, the tone would go over full scale. The limiter must hold it
  // just below, without making it needlessly soft.
  expect(peak).toBeGreaterThan(-1);
  expect(peak).toBeLessThan(-0.3);
});

test('a file that holds less than it says is filled up, and is mixed anew once it changes', async () => {
  const short = await makeMedia(app.folders.application, 'short.wav', ...tone(2));
  const first = await build({ path: short, duration: 5 });
  const { format } = await probeMedia(first.bed, ['-show_format']);
  expect(Number(format.duration)).toBeCloseTo(5, 3);
  expect(await build({ path: short, duration: 5 })).toEqual(first);
  // The path stays the same, but size and time of change are part of the bed's hash, so a new file
  // is made.
  await makeMedia(app.folders.application, 'short.wav', ...tone(4));
  expect((await build({ path: short, duration: 5 })).bed).not.toBe(first.bed);
});

// From 19.6 to the end at 20 only 0.4 seconds are left, less than the 0.5 a song needs.
test.each<[string, Partial<Song>[]]>([
  ['Music is missing', []],
  ['Music file is unavailable', [{}, { path: '/gone.wav' }]],
  ['Music selection is too short', [{ trimStart: 19.6 }]],
])('%s', async (message, songs) => {
  await expect(build(...songs)).rejects.toThrow(message);
});

/*
 * Checks the plan of joins by its numbers, then renders small films with FFmpeg and compares each
 * frame and chosen moments of sound with that plan. Flat colours tell which chapter is seen,
 * constant levels tell the gain, and numbered frames tell exactly where a recording is entered and
 * left. The rendered clips share one temporary folder, which is removed at the end.
 */
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeNumberedClip, readNumbers } from '../../../tests/support/clips.ts';
import { makeMedia } from '../../../tests/support/media.ts';
import { removeFolder } from '../../../tests/support/remove-folder.ts';
import { runFFmpeg } from '../../tools/run-ffmpeg.ts';
import { buildMovieFilter, movieInputs } from './full-movie-filter.ts';
import { audioEnvelope, type JoinBlock, planJoins, visibleRanges } from './full-movie-joins.ts';

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tovix-joins-'));
});
afterAll(() => removeFolder(folder));

const blocks = (...durations: number[]) =>
  durations.map((duration, chapterIndex) => ({ duration, chapterIndex }));

// Each place is start, end and video track. Long chapters overlap by 5 s; one of 12 s between two
// others gives 2.6 s to each join and keeps 6.8 s to itself; one of 0.8 s is too short and simply
// follows at 85.
test.each([
  { durations: [60], places: [[0, 60, 0]] },
  {
    durations: [60, 60, 60],
    places: [
      [0, 60, 1],
      [55, 115, 0],
      [110, 170, 1],
    ],
  },
  {
    durations: [60, 30, 0.8],
    places: [
      [0, 60, 1],
      [55, 85, 0],
      [85, 85.8, 1],
    ],
  },
  {
    durations: [60, 12, 60],
    places: [
      [0, 60, 1],
      [57.4, 69.4, 0],
      [66.8, 126.8, 1],
    ],
  },
  {
    durations: [4, 4],
    places: [
      [0, 4, 1],
      [2.52, 6.52, 0],
    ],
  },
])('chapters of $durations seconds overlap as far as they can', ({ durations, places }) => {
  const plan = planJoins(blocks(...durations));
  expect(plan.map(({ start, end, videoTrack }) => [start, end, videoTrack])).toEqual(places);
});

// The song runs 2.16 s longer than its picture, and that stretch must not be seen.
test('the black in which a song ends does not flash up before a short recording', () => {
  const [song, ...recordings] = blocks(50.56, 7, 7) as [JoinBlock, ...JoinBlock[]];
  const plan = planJoins([{ ...song, pictureEnd: 48.4 }, ...recordings]);
  expect(visibleRanges(plan)[0]).toEqual({ start: 0, end: 48.4 });
});

// NaN needs a case of its own: every comparison with it is false, so a check for too small a
// number could let it pass.
test.each([Number.NaN, 0.01])('a chapter of %s seconds joins nothing', (duration) => {
  expect(() => planJoins(blocks(10, duration))).toThrow('A chapter has no readable duration.');
});

const RED = ['-f', 'lavfi', '-i', 'color=red:size=64x36:rate=25'];
/**
 * FFmpeg's `green` is only half bright, at 128, and would fail the test for more than 128 below;
 * `lime` is 255.
 */
const GREEN = ['-f', 'lavfi', '-i', 'color=lime:size=64x36:rate=25'];
const BLUE = ['-f', 'lavfi', '-i', 'color=blue:size=64x36:rate=25'];
/** A level that stands still, so that every sample tells its gain. */
const steady = (level: number) => ['-f', 'lavfi', '-i', `aevalsrc=${level}:s=48000`];
/**
 * Uncompressed samples keep their level exactly.
 */
const SOUND = ['-c:a', 'pcm_s16le'];

test('the rendered film is as long as its plan, and each chapter is seen and heard in its place', async () => {
  const films = [
    await makeMedia(folder, 'a.mov', ...RED, ...steady(0.5), ...SOUND, '-t', '4'),
    // Its picture ends before its sound.
    await makeMedia(
      ...([folder, 'b.mov', ...GREEN, ...steady(0), ...SOUND] as const),
      ...['-filter_complex', '[0:v]trim=duration=3.92[v];[1:a]atrim=duration=4[a]'],
      ...['-map', '[v]', '-map', '[a]'],
    ),
    await makeMedia(folder, 'c.mov', ...BLUE, '-t', '4'),
    await makeMedia(folder, 'd.mov', ...RED, ...steady(0.5), ...SOUND, '-t', '3'),
  ];
  const [first, ...others] = blocks(4, 4, 4, 3) as [JoinBlock, ...JoinBlock[]];
  const plan = planJoins([{ ...first, pictureEnd: 3.2 }, ...others]);
  // The third film was made without a sound track, so the filter has to supply silence for it.
  const sources = films.map((path, index) => ({ path, hasAudio: index !== 2 }));
  const graph = buildMovieFilter(plan, sources);
  const inputs = movieInputs(sources);
  // Each run takes one result and sends the other to a sink, since every output of a filter graph
  // must be connected. The picture shrinks to one pixel, 3 bytes a frame; the sound is mono with 2
  // bytes a sample.
  const [picture, sound] = await Promise.all([
    runFFmpeg({
      inputs,
      output: [
        ...['-filter_complex', `${graph};[v]scale=1:1,format=rgb24[dot];[a]anullsink`],
        ...['-map', '[dot]', '-f', 'rawvideo', '-'],
      ],
    }),
    runFFmpeg({
      inputs,
      output: [
        ...['-filter_complex', `${graph};[v]nullsink`],
        ...['-map', '[a]', '-ac', '1', '-f', 's16le', '-'],
      ],
    }),
  ]);

  const end = plan.at(-1)?.end ?? 0;
  // A frame with no bright channel gives an empty string, so black shows up as a missing letter in
  // the comparison.
  const seen = Array.from({ length: picture.output.length / 3 }, (_, frame) =>
    'rgb'.charAt([0, 1, 2].findIndex((part) => (picture.output[frame * 3 + part] ?? 0) > 128)),
  );
  const planned = visibleRanges(plan).flatMap((range, index) =>
    Array<string>(Math.round((range.end - range.start) * 25)).fill('rgbr'.charAt(index)),
  );
  expect(seen.join('')).toBe(planned.join(''));
  // Green begins at frame 80, where the first chapter's picture ends, although its sound goes on
  // to 4 s.
  expect(seen.indexOf('g')).toBe(3.2 * 25);
  expect(seen).toHaveLength(Math.round(end * 25));

  expect(sound.output.length / 2).toBe(Math.round(end * 48_000));
  // Rounding comes before doubling, so that the offset always falls on the first byte of a sample.
  const heard = (time: number) => sound.output.readInt16LE(Math.round(time * 48_000) * 2) / 32_768;
  const gainAt = (time: number) =>
    plan.reduce((sum, segment, index) => {
      // Only the first and last films have a level to hear; the second is silent and the third has
      // no sound.
      if ((index !== 0 && index !== 3) || time < segment.start || time > segment.end) return sum;
      // A lane that begins at the very moment asked for has its gain there as the first point of
      // its envelope; without an envelope the gain is 1.
      const lane = { tlStart: time, tlEnd: segment.end };
      return sum + (audioEnvelope(lane, segment)?.[0]?.gain ?? 1);
    }, 0);
  for (const time of [1, 2.6, 3.2, 3.9, 5, 8, 8.5, end - 0.1])
    expect(heard(time), `at ${time} s`).toBeCloseTo(0.5 * gainAt(time), 2);
});

// At 25 frames a second, 1.0033 s is frame 25.08 and rounds to 25. In the second case 0.3 s rounds
// to frame 8 and the end at 0.48 s to 12, so four frames are left for five places and the last,
// 11, is held.
test.each([
  ['behind one of a phone begins on its own first frame', 1.0033, 0.2, [25, 26, 27, 28, 29]],
  ['that ends between two frames shows none of the next', 0.3, 0.18, [8, 9, 10, 11, 11]],
])('a recording %s', async (_, sourceStart, duration, numbers) => {
  const path = await makeNumberedClip(folder, 'recordings.mp4', { frames: 50 });
  const sourceEnd = sourceStart + duration;
  const plan = planJoins([{ duration, chapterIndex: 0, sourceStart, sourceEnd }]);
  const sources = [{ path, hasAudio: false }];
  const film = join(folder, 'second.mp4');
  const graph = `${buildMovieFilter(plan, sources)};[a]anullsink`;
  // One input is enough here: the only film has no sound, so the graph never asks for its second
  // input.
  await runFFmpeg({
    inputs: [{ file: path }],
    output: ['-filter_complex', graph, '-map', '[v]', '-preset', 'ultrafast', film],
  });
  expect(await readNumbers(film)).toEqual(numbers);
});

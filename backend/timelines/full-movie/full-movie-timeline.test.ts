/*
 * Feeds small hand-made chapters through fullMovieSlices and checks where they land, how their
 * sound crosses over and which colours they carry. The first test goes on through the XMEML text
 * and reads it back, so it also covers the writer; the others look at the returned slices. No
 * media is opened, as the paths only have to come through unchanged.
 */
import { expect, test } from 'vitest';
import { gainAt } from '../../../tests/support/gain-at.ts';
import { readXmeml } from '../../../tests/support/read-timeline.ts';
import { xmemlFaults } from '../../../tests/support/xmeml-structure.ts';
import { elementsOf, parseXml } from '../../../tests/support/xml.ts';
import { buildXmemlFromSlices } from '../xmeml/slices.ts';
import type { FullMovieEditorChapter } from './chapters.ts';
import { fullMovieSlices } from './full-movie-timeline.ts';

/**
 * One clip under one song of the same length. The song's own two-second fade lets the tests tell
 * it from the fade of a join.
 */
const montage = (name: string, seconds: number): FullMovieEditorChapter => ({
  kind: 'montage',
  name,
  clips: [{ file: `/${name}.mp4`, duration: seconds }],
  songs: [{ path: `/${name}.mp3`, inSec: 0, outSec: seconds, fadeOutSec: 2 }],
});

const noLive = async () => ({ ok: false as const });

test('chapters alternate between two tracks and cross over in sound', async () => {
  const chapters = [montage('a', 60), montage('b', 30), montage('c', 60)];
  const { video, audio, ...movie } = await fullMovieSlices(chapters, { buildLive: noLive });
  // 60 + 30 + 60 less two overlaps of five seconds. The block of 30 seconds sets both: one second
  // and 2/15 of its length, 1 + 4 = 5.
  expect(movie.total).toBe(140);
  // Keys follow the exported tracks, not the chapters: the lower track holds only b, so b is 0,
  // then a and c follow from the upper one.
  expect(movie.resolveColors).toEqual({ 0: 'Teal', 1: 'Blue', 2: 'Purple' });
  expect(movie.chapters.map(({ name, start, end }) => [name, start, end])).toEqual([
    ['a', 0, 60],
    ['b', 55, 85],
    ['c', 80, 140],
  ]);

  const xml = buildXmemlFromSlices({ videoSlices: video, audioLanes: audio });
  expect(xmemlFaults(xml)).toEqual([]);
  const { cuts, length } = readXmeml(xml);
  expect(length).toBe(140);
  const pictures = cuts.filter(({ kind }) => kind === 'video');
  expect(pictures.map(({ file, track, start, end }) => [file, track, start, end])).toEqual([
    ['/b.mp4', 1, 55, 85],
    ['/a.mp4', 2, 0, 60],
    ['/c.mp4', 2, 80, 140],
  ]);
  expect(elementsOf(parseXml(xml), 'label2').map(({ text }) => text)).toEqual([
    ...['Caribbean', 'Iris', 'Lavender', 'Caribbean', 'Iris', 'Lavender'],
  ]);

  // The sounds come in the same track order as the pictures, hence b before a.
  const [b, a, c] = cuts.filter(({ kind }) => kind === 'audio').map(({ levels }) => levels);
  const gains = (levels = b, times: number[] = []) =>
    times.map((time) => gainAt(levels ?? [], time));
  const half = expect.closeTo(0.5, 2);
  // A song without a fade in begins at once: only the joins and its own end change its level.
  expect(gains(a, [0.2, 30, 54, 57.5])).toEqual([1, 1, 1, half]);
  // b rises over the overlap from 55 to 60, so 57.5 is its middle. At 139 c is halfway through its
  // own last two seconds, with no join involved.
  expect(gains(b, [55, 57.5, 60, 75])).toEqual([0, half, 1, 1]);
  expect(gains(c, [85, 137, 139])).toEqual([1, 1, half]);
});

test('separate recordings are separate moments; what was built from several cameras stays whole', async () => {
  const recording = (file: string, tlStart: number, tlEnd: number) => ({
    ...{ file, tlStart, tlEnd, srcIn: 0 },
  });
  // Falls evenly from 1 to 0 across both recordings, so a level read later tells which second of
  // the mix it belongs to.
  const envelope = [
    { time: 0, gain: 1 },
    { time: 60, gain: 0 },
  ];
  const { video, audio, segments } = await fullMovieSlices(
    [
      {
        kind: 'uncut',
        name: 'Toasts',
        video: [recording('/1.mp4', 0, 30), recording('/2.mp4', 30, 60)],
        audio: [{ ...recording('/mix.wav', 0, 60), gainEnvelope: envelope }],
      },
      { kind: 'live', name: 'Empty' },
      { kind: 'live', name: 'Ceremony' },
    ],
    {
      buildLive: async ({ name }) => ({
        ok: true,
        videoSlices:
          name === 'Empty' ? [] : [recording('/3.mp4', 0, 10), recording('/4.mp4', 10, 30)],
      }),
    },
  );
  // The empty chapter takes no time but keeps its index: Ceremony has the third label, Lavender,
  // and not the second.
  expect(segments.map(({ name, start, end }) => [name, start, end])).toEqual([
    ['Toasts', 0, 30],
    ['Toasts', 25, 55],
    ['Ceremony', 50, 80],
  ]);
  expect(video.map(({ label }) => label)).toEqual(['Iris', 'Iris', 'Lavender', 'Lavender']);
  // The second half of the sound goes on where the first ended, at its level there.
  expect(audio[1]).toMatchObject({ tlStart: 25, tlEnd: 55, srcIn: 30 });
  // Five seconds into the second half is second 35 of the mix: 1 - 35/60 = 25/60. The join's rise
  // has just reached 1 there, so only the chapter's own envelope counts.
  const clear = audio[1]?.gainEnvelope?.find(({ time }) => time === 5);
  expect(clear?.gain).toBeCloseTo(25 / 60, 6);
});

test('a clip that nobody turned stays as its file says', async () => {
  const clips = [
    { file: '/upright.mp4', duration: 1 },
    { file: '/turned.mp4', duration: 1, rotation: 0 },
  ];
  const { video } = await fullMovieSlices([{ kind: 'montage', name: 'a', clips }], {
    buildLive: noLive,
  });
  expect(video.map(({ rotation }) => rotation)).toEqual([undefined, 0]);
});

// The builder gives no error text here, so the message falls back to the general one behind the
// chapter's name.
test('a chapter that cannot be built is named', async () => {
  const chapters = [montage('a', 10), { kind: 'live' as const, name: 'Ceremony' }];
  await expect(fullMovieSlices(chapters, { buildLive: noLive })).rejects.toThrow(
    'Ceremony: timeline build failed',
  );
});

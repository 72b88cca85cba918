/*
 * Checks how chapters become the slices of one film: where they overlap, on which tracks they lie,
 * how they are coloured and how loud they are. The first test also writes the slices as XML and
 * reads them back, so its clip places are in frames at 25 a second. The others look at the slices
 * directly, in seconds.
 */
import { expect, test } from 'vitest';
import { type ReadTrack, readSlices } from '../../tests/support/read-slices.ts';
import { type FullMovieEditorChapter, fullMovieSlices } from './full-movie-timeline.ts';
import { buildXmemlFromSlices } from './xmeml-slices.ts';

const montage = (name: string, seconds: number): FullMovieEditorChapter => ({
  kind: 'montage',
  name,
  clips: [{ file: `/${name}.mp4`, duration: seconds }],
  songs: [{ path: `/${name}.mp3`, inSec: 0, outSec: seconds, fadeOutSec: 2 }],
});

/**
 * Fails for each chapter it is asked to build, so only films of montages get through with it.
 */
const noLive = async () => ({ ok: false as const });

const places = (tracks: ReadTrack[]) =>
  tracks.map(({ clips }) => clips.map(({ file, start, end }) => [file, start / 25, end / 25]));

test('chapters alternate between two tracks and cross over in sound', async () => {
  const chapters = [montage('a', 60), montage('b', 30), montage('c', 60)];
  const { video, audio, ...movie } = await fullMovieSlices(chapters, { buildLive: noLive });
  // Two joins of 5 s shorten 60 + 30 + 60 to 140.
  expect(movie.total).toBe(140);
  // The keys follow the clips in track order, not the chapters: 0 is b, which has a track to
  // itself, then come a and c.
  expect(movie.resolveColors).toEqual({ 0: 'Teal', 1: 'Blue', 2: 'Purple' });
  expect(movie.chapters.map(({ name, start, end }) => [name, start, end])).toEqual([
    ['a', 0, 60],
    ['b', 55, 85],
    ['c', 80, 140],
  ]);

  const xml = buildXmemlFromSlices({ videoSlices: video, audioLanes: audio });
  const { pictureTracks, soundTracks, duration } = readSlices(xml);
  expect(duration).toBe(140 * 25);
  // b overlaps both its neighbours and needs a track of its own; a ends at 60, before c begins at
  // 80, so they share one.
  expect(places(pictureTracks)).toEqual([
    [['/b.mp4', 55, 85]],
    [
      ['/a.mp4', 0, 60],
      ['/c.mp4', 80, 140],
    ],
  ]);
  expect(pictureTracks.flatMap(({ clips }) => clips.map(({ label }) => label))).toEqual([
    ...['Caribbean', 'Iris', 'Lavender'],
  ]);
  const songs = soundTracks.flatMap(({ clips }) => clips);
  const [b, a, c] = songs;
  // A song without a fade of its own begins at once: only the joins and its end change its level.
  expect([0.2, 30, 54, 57.5].map((time) => a?.gainAt(time))).toEqual([
    ...[1, 1, 1, expect.closeTo(0.5, 2)],
  ]);
  // Times count from the beginning of each clip: 2.5 is the middle of the 5 s join into b, as 57.5
  // is for a's way out.
  expect([0, 2.5, 5, 20].map((time) => b?.gainAt(time))).toEqual([
    ...[0, expect.closeTo(0.5, 2), 1, 1],
  ]);
  // Nothing follows c, so its own fade of 2 s, from 58 to 60, is what lowers it.
  expect([5, 57, 59].map((time) => c?.gainAt(time))).toEqual([1, 1, expect.closeTo(0.5, 2)]);
});

test('separate recordings are separate moments; what was built from several cameras stays whole', async () => {
  const recording = (file: string, tlStart: number, tlEnd: number) => ({
    ...{ file, tlStart, tlEnd, srcIn: 0 },
  });
  const envelope = [
    { time: 0, gain: 1 },
    { time: 40, gain: 0 },
  ];
  const { video, audio, segments } = await fullMovieSlices(
    [
      {
        kind: 'uncut',
        name: 'Toasts',
        video: [recording('/1.mp4', 0, 20), recording('/2.mp4', 20, 40)],
        audio: [{ ...recording('/mix.wav', 0, 40), gainEnvelope: envelope }],
      },
      { kind: 'live', name: 'Empty' },
      { kind: 'live', name: 'Ceremony' },
    ],
    {
      // A build that succeeds without any pictures is no failure: its chapter is left out.
      buildLive: async ({ name }) => ({
        ok: true,
        videoSlices:
          name === 'Empty' ? [] : [recording('/3.mp4', 0, 10), recording('/4.mp4', 10, 30)],
      }),
    },
  );
  // The `uncut` chapter falls into its two recordings, which overlap by 5 s like chapters; the
  // `live` one stays a single block of 30 s.
  expect(segments.map(({ name, start, end }) => [name, start, end])).toEqual([
    ['Toasts', 0, 20],
    ['Toasts', 15, 35],
    ['Ceremony', 30, 60],
  ]);
  // Colours go by the chapter's place in the list: the empty chapter still uses up the second,
  // Caribbean.
  expect(video.map(({ label }) => label)).toEqual(['Iris', 'Iris', 'Lavender', 'Lavender']);
  // The second half of the sound goes on where the first ended, at its level there.
  expect(audio[1]).toMatchObject({ tlStart: 15, tlEnd: 35, srcIn: 20 });
  // At 5 s the join is over and only the song's envelope counts: 20 + 5 s into a fall over 40 s
  // leaves 1 - 25/40 = 0.375.
  const clear = audio[1]?.gainEnvelope?.find(({ time }) => time === 5);
  expect(clear?.gain).toBeCloseTo(0.375, 6);
});

test('a chapter that cannot be built is named', async () => {
  const chapters = [montage('a', 10), { kind: 'live' as const, name: 'Ceremony' }];
  await expect(fullMovieSlices(chapters, { buildLive: noLive })).rejects.toThrow(
    'Ceremony: timeline build failed',
  );
});

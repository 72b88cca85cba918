/*
 * Checks the sound files that are written beside an editor's timeline, and the lanes that then
 * point at them. The first tests pass in functions that record or fail, so they see names, ranges
 * and cleanup without real audio. The later ones convert generated sound, build a Premiere
 * timeline, read it back and measure its loudness, which shows whether file, level and position
 * still fit together.
 */
import { existsSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { testApplication } from '../../../tests/support/application.ts';
import { makeMedia, tone } from '../../../tests/support/media.ts';
import { loudnessOfTimeline } from '../../../tests/support/play-sound.ts';
import { readXmeml } from '../../../tests/support/read-timeline.ts';
import { buildEditorTimeline } from '../editor-timeline.ts';
import { convertAudioForEditor } from './editor-audio.ts';
import { copySongsBeside, type SoundRange } from './songs-beside.ts';

const app = testApplication();
afterAll(app.remove);

/**
 * Starts at second 100, so that a mix-up of timeline time and source time shows in the expected
 * ranges. Tests that need another place overwrite `tlStart` and `tlEnd`.
 */
const lane = (file: string, srcIn: number, seconds: number, speed?: number) => ({
  ...{ file, srcIn, speed, tlStart: 100, tlEnd: 100 + seconds, name: 'kept' },
});

test('each stretch of a sound file is written once, under a name of its own', async () => {
  const written: [target: string, range: SoundRange][] = [];
  const folders: string[] = [];
  // The camera file is not taken, since it needs no raise. The two equal lanes share one copy,
  // while the last differs in start and speed and gets its own.
  const lanes = [
    lane('/a/2-song.mp3', 0, 10),
    lane('/film/C0001.MP4', 4, 10),
    lane('/b/Song.mp3', 5, 4),
    lane('/b/Song.mp3', 5, 4),
    lane('/b/Song.mp3', 6, 4, 1.5),
  ];
  const beside = await copySongsBeside(lanes, '/out', {
    mkdir: async (folder) => folders.push(folder),
    convert: async (_source, target, range) => written.push([target, range]),
  });
  expect(folders).toEqual(['/out']);
  expect(written).toEqual([
    ['/out/2-song.wav', { start: 0, length: 10 }],
    // "2-Song.wav" would be the first file on a disk that takes small letters for capitals.
    ['/out/3-Song.wav', { start: 5, length: 4 }],
    ['/out/4-Song.wav', { start: 6, length: 6 }],
  ]);
  // A written file begins where its lane does, so `srcIn` falls to 0; the camera file keeps its 4.
  expect(beside.map(({ file, srcIn }) => [file, srcIn])).toEqual([
    ['/out/2-song.wav', 0],
    ['/film/C0001.MP4', 4],
    ['/out/3-Song.wav', 0],
    ['/out/3-Song.wav', 0],
    ['/out/4-Song.wav', 0],
  ]);
  expect(beside[4]).toMatchObject({ tlStart: 100, tlEnd: 104, speed: 1.5, name: 'kept' });
});

// Without `convert` the path alone tells copies apart. The whole file is copied, so each lane must
// keep its own `srcIn`.
test('copied as it is, a file serves all its lanes', async () => {
  const copies: string[][] = [];
  const lanes = [lane('/a/song.mp3', 0, 10), lane('/a/song.mp3', 30, 4)];
  const beside = await copySongsBeside(lanes, '/out', {
    mkdir: async () => {},
    copy: async (...paths) => copies.push(paths),
  });
  expect(copies).toEqual([['/a/song.mp3', '/out/song.mp3']]);
  expect(beside.map(({ file, srcIn }) => [file, srcIn])).toEqual([
    ['/out/song.mp3', 0],
    ['/out/song.mp3', 30],
  ]);
});

test('sound that cannot be written whole leaves nothing', async () => {
  const folder = join(tmpdir(), `tovix-sounds-${process.pid}`);
  const convert = async (source: string, target: string) => {
    if (source === '/gone.mp3') throw new Error('Reconnect the source.');
    writeFileSync(target, 'sound');
  };
  // The first file may already be on disk when the second fails, so the whole folder has to go
  // before the error is passed on.
  const lanes = [lane('/a/song.mp3', 0, 10), lane('/gone.mp3', 0, 4)];
  await expect(copySongsBeside(lanes, folder, { convert })).rejects.toThrow('Reconnect');
  expect(existsSync(folder)).toBe(false);
});

test('somebody who spoke too softly for an editor’s levels is as loud as in the film', async () => {
  const { application } = app.folders;
  const quiet = [...tone(5), '-af', 'volume=0.05', '-c:a', 'pcm_s16le'];
  const file = await makeMedia(application, 'C0001.mov', ...quiet);
  // The level climbs from 1 to 10 between seconds 1 and 2, past the 12 dB (about 3.98) that a clip
  // takes. The clip stops at 3.98 and the file carries the rest, up to 10 / 3.98 ≈ 2.51. This is
  // why even sound in a camera file is written anew here.
  const gainEnvelope = [1, 1, 10, 10].map((gain, time) => ({ time, gain }));
  const lanes = [{ ...lane(file, 1, 3), tlStart: 0, tlEnd: 3, gainEnvelope }];
  const played = async (audioLanes: typeof lanes) => {
    const text = await buildEditorTimeline('premiere', { videoSlices: [], audioLanes });
    const timeline = readXmeml(text);
    return { timeline, loudness: await loudnessOfTimeline(timeline) };
  };
  const wanted = await played(lanes);
  const beside = await copySongsBeside(lanes, join(application, 'beside'), {
    convert: convertAudioForEditor,
  });
  const { timeline, loudness } = await played(beside as typeof lanes);
  const levels = timeline.cuts.flatMap((cut) => cut.levels.map(([, gain]) => gain));
  expect(Math.max(...levels)).toBeCloseTo(3.98, 2);
  expect(loudness).toEqual(wanted.loudness.map((level) => expect.closeTo(level, 3)));
  // Two silent results would also match each other, so the raised part must really be heard.
  expect(Math.max(...loudness)).toBeGreaterThan(0.04);
});

// Both starts lie 13 ms from a whole second, one before and one after. With a frame at 1 s, the
// range shifts by 0.013 or -0.013 s; from source second 0 the latter begins below 0 and needs
// silence in front, while from 0.5 it does not.
test.each([
  [0.987, 0],
  [1.013, 0],
  [1.013, 0.5],
])(
  'what two microphones heard stays together, the second from %f s on, at its second %f',
  async (at, from) => {
    const { application } = app.folders;
    const near = await makeMedia(application, 'near.wav', ...tone(3));
    // The second hears it turned around: together they are silent.
    const turned = ['-i', near, '-af', `atrim=start=${at - from},asetpts=PTS-STARTPTS,volume=-1`];
    const far = await makeMedia(application, 'far.wav', ...turned);
    const place = { tlStart: at, tlEnd: 2.5, srcIn: from };
    const lanes = [
      { ...lane(near, 0, 0), tlStart: 0, tlEnd: 3 },
      { ...lane(far, 0, 0), ...place },
    ];
    const audioLanes = await copySongsBeside(lanes, join(application, `from ${at} ${from}`), {
      convert: convertAudioForEditor,
    });
    const text = await buildEditorTimeline('premiere', { videoSlices: [], audioLanes });
    const loudness = await loudnessOfTimeline(readXmeml(text));
    // Before the second lane enters, the tone is heard alone; afterwards the two cancel only if
    // they are aligned far more finely than a frame. The entries around the join are left out.
    expect(Math.min(...loudness.slice(0, 9))).toBeGreaterThan(0.05);
    expect(Math.max(...loudness.slice(11, 24))).toBeLessThan(0.003);
  },
);

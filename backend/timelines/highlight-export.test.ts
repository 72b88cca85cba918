/*
 * Exports one short film made of generated camera files and a song, and reads the resulting XMEML
 * back. The film is prepared and written once before the tests, which then only read the shared
 * timeline: its picture cuts, the cameras' silent sound and the audible sound. Positions are in
 * frames at 25 a second, while source points are in seconds.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeMedia } from '../../tests/support/media.ts';
import { type ReadSlices, readSlices } from '../../tests/support/read-slices.ts';
import { prepareHighlightExport } from './highlight-export.ts';
import { buildXmemlFromSlices } from './xmeml-slices.ts';

const folder = mkdtempSync(join(tmpdir(), 'tovix-slices-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/**
 * Twelve seconds of test picture with a tone. The rate is text because some rates are fractions,
 * such as 24000/1001.
 */
const camera = (name: string, rate: string, channels: number) =>
  makeMedia(
    ...([folder, name] as const),
    ...['-f', 'lavfi', '-i', `testsrc2=size=64x36:rate=${rate}:duration=12`],
    ...['-f', 'lavfi', '-i', 'sine=440:duration=12', '-c:a', 'pcm_s16le', '-ac', String(channels)],
  );

/** What the film is made of, as the page sends it. */
let shots: { file: string; inSec: number; duration: number; speed: number; rotation: number }[];
let timeline: ReadSlices;

beforeAll(async () => {
  // The files differ in frame rate and channel count, and their names hold spaces, signs such as &
  // # % and Hebrew letters, all of which must survive the way through XML.
  const [stereo, mono, four] = await Promise.all([
    camera('Müller & Söhne #1.mov', '50', 2),
    camera('חתונה 100%.mov', '24000/1001', 1),
    camera('C0003.mov', '30000/1001', 4),
  ]);
  const song = await makeMedia(folder, 'song.wav', '-f', 'lavfi', '-i', 'sine=330:duration=9');
  // The duration is counted in film seconds, whatever the speed: 1.52 seconds at half speed fill
  // 38 frames, 50 to 88.
  shots = [
    { file: stereo, inSec: 1.3, duration: 2, speed: 1, rotation: 0 },
    { file: mono, inSec: 4.52, duration: 1.52, speed: 0.5, rotation: 270 },
    { file: four, inSec: 2, duration: 1.2, speed: 2, rotation: 90 },
    { file: stereo, inSec: 7, duration: 3, speed: 1, rotation: 180 },
  ];
  // The shots add up to 7.72 seconds, or 193 frames. The blackout from 5.72 to 6.52 covers frames
  // 143 to 163, in the middle of the last shot.
  const film = {
    clips: shots.map((shot) => ({ ...shot, outSec: shot.inSec + shot.duration })),
    songs: [
      { path: song, inSec: 0, outSec: 8, fadeInSec: 1, fadeOutSec: 2, gainDb: -6 },
      { path: mono, inSec: 3, outSec: 5, tlStartSec: 2, kind: 'live' as const },
    ],
    songEnding: {
      ...{ schema: 1, fps: 25, video_end: 7.72, audio_end: 8, output_end: 8.5 },
      join_blackouts: [{ start: 5.72, end: 6.52 }],
    },
  };
  const { video, audio } = await prepareHighlightExport(film, join(folder, 'kept'));
  const xml = buildXmemlFromSlices({ videoSlices: video, audioLanes: audio, name: 'A & B' });
  timeline = readSlices(xml);
});

test('an editor has each cut as the film has it, and black where the song pauses', () => {
  const [stereo = '', mono = '', four = ''] = shots.map(({ file }) => file);
  const cuts = timeline.pictureTracks.flatMap(({ clips }) => clips);
  expect(
    cuts.map(({ file, start, end, speed, rotation }) => [file, start, end, speed, rotation]),
  ).toEqual([
    [stereo, 0, 50, 1, 0],
    [mono, 50, 88, 0.5, 270],
    [four, 88, 118, 2, 90],
    [stereo, 118, 143, 1, 180],
    [expect.stringContaining('join-black-20.mp4'), 143, 163, 1, 0],
    [stereo, 163, 193, 1, 180],
  ]);
  // After the pause the last shot goes on as if it had run beneath the black: 7 + (163 - 118) / 25
  // = 8.8.
  const inPoints = [1.3, 4.52, 2, 7, 0, 8.8];
  // An in point may be off by half a film frame, which is more or less of the source depending on
  // speed: 0.04 seconds at double speed, 0.01 at half.
  for (const [index, { srcIn, speed }] of cuts.entries())
    expect(Math.abs(srcIn - (inPoints[index] ?? 0))).toBeLessThanOrEqual((0.5 / 25) * speed + 1e-9);
  // 200 frames are the 8 seconds of the song; the picture ends seven frames earlier.
  expect(timeline).toMatchObject({ name: 'A & B', duration: 200 });
});

test('each camera’s own sound lies silent below its cut and moves with it', () => {
  const [first, slow, fast] = timeline.pictureTracks.flatMap(({ clips }) => clips);
  // The pause splits the last shot, so five cuts come from cameras. All five have a first channel,
  // four a second, and only the four-channel file a third and fourth; the black clip brings no
  // sound.
  const source = timeline.soundTracks.filter(({ name }) => name === 'source');
  // One track for each channel of the richest file.
  expect(source.map(({ isEnabled, output, clips }) => [isEnabled, output, clips.length])).toEqual([
    [false, 1, 5],
    [false, 2, 4],
    [false, 1, 1],
    [false, 2, 1],
  ]);
  for (const [clip, channels] of [
    [first, 2],
    [slow, 1],
    [fast, 4],
  ] as const) {
    // Sounds are matched to their cut by equal start and end, which works because no two cuts
    // share a place.
    const sounds = source.flatMap(({ clips }) =>
      clips.filter(({ start, end }) => start === clip?.start && end === clip.end),
    );
    expect(sounds.map(({ channel }) => channel)).toEqual([1, 2, 3, 4].slice(0, channels));
    for (const sound of sounds) {
      expect(sound).toMatchObject({ file: clip?.file, srcIn: clip?.srcIn, speed: clip?.speed });
      expect(sound.linked).toEqual(clip?.linked);
    }
    // Picture and sounds all carry the same list of links, the picture first and then the channels
    // in order.
    expect(clip?.linked.map(({ id }) => id)).toEqual([clip?.id, ...sounds.map(({ id }) => id)]);
  }
});

test('a song has its level and its fades; live sound lies over it', () => {
  expect(timeline.soundTracks.map(({ name }) => name)).toEqual([
    ...['live', 'source', 'source', 'source', 'source', 'music'],
  ]);
  const [live] = timeline.soundTracks[0]?.clips ?? [];
  // It starts at second 2, frame 50, and lasts the two seconds from 3 to 5 of its source. It is
  // linked to nothing, so it does not belong to a camera cut.
  expect(live).toMatchObject({ start: 50, end: 100, srcIn: 3, speed: 1, linked: [] });
  const [song] = timeline.soundTracks.at(-1)?.clips ?? [];
  const level = 10 ** (-6 / 20);
  // The points lie in the one-second rise, the level middle and the two-second fall: 7 is halfway
  // down, 7.5 three quarters. A missing song gives NaN, which fails every comparison.
  const gains = [0, 0.5, 1, 4, 6, 7, 7.5, 8].map((time) => song?.gainAt(time) ?? Number.NaN);
  for (const [index, share] of [0, 0.5, 1, 1, 1, 0.5, 0.25, 0].entries())
    expect(gains[index]).toBeCloseTo(share * level, 3);
});

/*
 * Checks how source files are measured for a Premiere Pro timeline: frame rates, timecodes, a
 * cut's place in frames, speed effects and rotations. Some tests probe small films that ffmpeg
 * makes in one temporary folder, others pass in written probe results or plain numbers. Probes can
 * be replaced through an option, which lets a test count the reads. The folder is shared by all
 * tests, so each film needs a name of its own.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { turnClip } from '../../tests/support/clips.ts';
import { makeMedia, tone, video } from '../../tests/support/media.ts';
import { compensationFromProbe, preparePremiereRotations } from './premiere-rotation.ts';
import {
  clipTiming,
  frameRate,
  mediaFromProbe,
  preparePremiereTiming,
  probeMedia,
  speedFilter,
} from './premiere-timing.ts';

const folder = mkdtempSync(join(tmpdir(), 'tovix-timing-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/**
 * One second of a test picture without sound. The options follow the input and so apply to the
 * file that is written, as -timecode needs.
 */
const clip = (name: string, rate: string, ...options: string[]) =>
  makeMedia(
    folder,
    name,
    ...['-f', 'lavfi', '-i', `testsrc2=size=64x48:rate=${rate}:duration=1`],
    ...options,
  );

// The rate is compared exactly, so the rounded 23.976 has to come out as 24000/1001, not as the
// number that was given.
test.each([
  [23.976, 24, true],
  ['30000/1001', 30, true],
  ['48000/1001', 48, true],
  ['25/1', 25, false],
  [50, 50, false],
])('a rate of %s counts %i frames, NTSC: %s', (rate, timebase, ntsc) => {
  const fps = ntsc ? (timebase * 1000) / 1001 : timebase;
  expect(frameRate(rate)).toEqual({ fps, timebase, ntsc });
});

test.each([24.5, '0/0', '', undefined])('a rate of %j is refused', (rate) => {
  expect(() => frameRate(rate)).toThrow('Cannot export this source frame rate accurately.');
});

// Drop-frame stamps skip numbers, not pictures: two a minute at 30 frames, four at 60, except in
// every tenth minute. One hour is 108,000 - 54 * 2 = 107,892; ten minutes and four frames are
// 36,004 - 9 * 4 = 35,968. The other stamps count straight on: 37,230 seconds * 50 + 15 =
// 1,861,515.
test.each([
  // rate, stamped, frame on the file's clock
  ['30000/1001', '01:00:00;00', 107_892],
  ['60000/1001', '00:10:00;04', 35_968],
  ['24000/1001', '01:00:00:00', 86_400],
  ['50', '10:20:30:15', 1_861_515],
])('a clip of %s frames a second that was stamped %s', async (rate, stamp, frame) => {
  // The slash of a rate would be read as a folder in the file's name.
  const file = await clip(`${rate.replace('/', '-')}.mov`, rate, '-timecode', stamp);
  const media = await probeMedia(file);
  expect(media).toMatchObject({ ...frameRate(rate), width: 64, height: 48, hasAudio: false });
  expect(media.startTimecode).toEqual({ frame, isDropFrame: stamp.includes(';') });
});

test('a timecode that counts every second frame is found on the clip’s own clock', () => {
  const picture = { codec_type: 'video', avg_frame_rate: '60000/1001', duration: '1' };
  const clock = { codec_type: 'data', avg_frame_rate: '30000/1001' };
  const tags = { timecode: '00:01:00;02' };
  const streams = [
    { ...picture, tags },
    { ...clock, tags },
  ];
  // On the data stream's clock of 30 the stamp is frame 1800 + 2 - 2 = 1800, which is 3600 on the
  // picture's clock of 60. Read at 60 directly it would give 3600 + 2 - 4 = 3598.
  expect(mediaFromProbe({ streams }).startTimecode?.frame).toBe(3600);
});

test('a song’s cover is no picture', async () => {
  const cover = await makeMedia(folder, 'cover.png', ...video(1), '-frames:v', '1');
  // An attached picture is a video stream to ffmpeg as well; only its disposition sets it apart
  // from a film.
  const song = await makeMedia(
    folder,
    'song.mp3',
    ...[...tone(2), '-i', cover, '-map', '0', '-map', '1', '-disposition:v', 'attached_pic'],
  );
  const media = await probeMedia(song);
  expect(media).toMatchObject({ fps: 25, hasVideo: false, width: 0, channels: 1 });
  expect(media.duration).toBeCloseTo(2, 0);
});

test('each file is read once, and the one that cannot be read is named', async () => {
  const read: string[] = [];
  const good = await clip('good.mp4', '25');
  const probe = (file: string) => {
    read.push(file);
    return probeMedia(file);
  };
  // Three records share one file, so the test sees both that it is read once and that the records
  // keep their order.
  const records = [1, 2, 3].map((place) => ({ file: good, place }));
  const prepared = await preparePremiereTiming(records, { probe });
  expect(prepared.map(({ place, exportMedia }) => [place, exportMedia.fps])).toEqual([
    [1, 25],
    [2, 25],
    [3, 25],
  ]);
  expect(read).toEqual([good]);

  const bad = join(folder, 'a broken one.mp4');
  writeFileSync(bad, 'no film');
  // The message holds the file's name without its folder, and one unreadable file fails the whole
  // call, good records included.
  await expect(preparePremiereTiming([...records, { file: bad }])).rejects.toThrow(
    'Cannot read original media: a broken one.mp4. Reconnect the source and export again.',
  );
});

test('a cut is placed on the sequence’s clock as its source plays', () => {
  const media = { fps: 25, duration: 60 };
  // At 25 frames a second, second 10 is frame 250, or 125 at double speed. Two seconds on the
  // sequence add 50 frames, and the source's 1500 frames shrink to 750.
  expect(clipTiming(media, 10, 2, 2)).toEqual({ input: 125, output: 175, duration: 750, speed: 2 });
  // A hundredth of a second is a quarter of a frame, yet a cut keeps at least one.
  expect(clipTiming(media, 0, 0.01)).toMatchObject({ input: 0, output: 1 });
  for (const speed of [0, -1, Number.NaN])
    expect(() => clipTiming(media, 0, 1, speed)).toThrow('Invalid clip speed.');
});

test('only a changed speed needs an effect', () => {
  expect(speedFilter(1, false)).toBe('');
  expect(speedFilter(0.5, true)).toContain('<name>speed</name><value>50</value>');
  expect(speedFilter(1 / 3, false)).toContain('<value>33.33333333</value>');
});

// A display matrix wins over the tag, and entries without a rotation are passed over: -90 becomes
// 270. The tag counts the other way, so its 90 becomes 270 too. An angle that is no quarter turn
// gives 0.
test.each([
  [{ side_data_list: [{}, { rotation: -90 }], tags: { rotate: '180' } }, 270],
  [{ side_data_list: [{ rotation: 90 }] }, 90],
  [{ tags: { rotate: '90' } }, 270],
  [{ side_data_list: [{ rotation: 45 }] }, 0],
  [{}, 0],
])('what undoes %j', (stream, degrees) => {
  expect(compensationFromProbe({ streams: [stream] })).toBe(degrees);
});

test('the rotation that a clip was given stands in place of its file’s', async () => {
  const file = await clip('upright.mp4', '25');
  await turnClip(file, 90);
  const clips = ['0', 360, 90, 180, 45, null, undefined, ' '].map((rotation) => ({
    file,
    rotation,
  }));
  const turned = [270, 270, 0, 90, 45, null, undefined, ' '];
  const rotations = (records: { rotation?: unknown }[]) => records.map(({ rotation }) => rotation);
  expect(rotations(await preparePremiereRotations(clips))).toEqual(turned);
  // What was read with the rest of the file's facts is not read again.
  const probe = () => Promise.reject(new Error('read twice'));
  const known = await preparePremiereTiming(clips);
  expect(rotations(await preparePremiereRotations(known, { probe }))).toEqual(turned);
  // The default probe fails on this file, which counts as a compensation of 0, and the record
  // comes back as it was.
  const lost = [{ file: join(folder, 'lost.mp4'), rotation: 0 }];
  expect(await preparePremiereRotations(lost)).toEqual(lost);
});

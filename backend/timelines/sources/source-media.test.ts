/*
 * Checks what is read from a source: its rate, start timecode and streams, as editors count them.
 * Generated clips go through the real probe, while cases that are hard to film are given as probe
 * data to `mediaFromProbe`. The rate is settled first, because a timecode becomes a frame number
 * only on that clock.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { hideTimecode } from '../../../tests/support/clips.ts';
import { makeMedia, tone, video } from '../../../tests/support/media.ts';
import { removeFolder } from '../../../tests/support/remove-folder.ts';
import { frameRate, mediaFromProbe, probeMedia } from './source-media.ts';
import { parseTimecode, timecodeText } from './start-timecode.ts';

const folder = mkdtempSync(join(tmpdir(), 'tovix-source-'));
afterAll(() => removeFolder(folder));

const clip = (name: string, rate: string, ...options: string[]) =>
  makeMedia(
    folder,
    name,
    ...['-f', 'lavfi', '-i', `testsrc2=size=64x48:rate=${rate}:duration=1`],
    ...options,
  );

// 23.976 is not exactly 24000/1001, but lies within the tolerance of 0.002 and so takes the exact
// value.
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

test('a rate at which no editor counts is told as it is', () => {
  // 12.5 is half a frame from the nearest whole rate, so it is kept, and only the timebase is
  // rounded, to 13.
  expect(frameRate(12.5)).toEqual({ fps: 12.5, timebase: 13, ntsc: false });
});

test('a phone’s clip has the rate that is meant, though it plays a hair off', async () => {
  // In steps of 1/600 s a frame at 30000/1001 would last 20.02 steps, which cannot be written
  // exactly.
  const steps = ['-video_track_timescale', '600'];
  expect(await probeMedia(await clip('phone.mov', '30000/1001', ...steps))).toMatchObject({
    timebase: 30,
    ntsc: true,
  });
  const playing = (average: string, stored = '30/1') => {
    const picture = { codec_type: 'video', duration: '1', r_frame_rate: stored };
    return mediaFromProbe({ streams: [{ ...picture, avg_frame_rate: average }] }).fps;
  };
  // 29.92 misses the stored 30 by less than 1 %, so the stored rate is taken.
  expect(playing('2992/100')).toBe(30);
  // Pictures are left out in the dark.
  expect(playing('720/29', '300/1')).toBe(30);
  // Far from the stored rate, the lowest phone rate that is not below the average counts: 0.041
  // gives 30, and 43.21 gives 60.
  expect(playing('41/1000', '600/1')).toBe(30);
  expect(playing('4321/100', '600/1')).toBe(60);
});

// Drop-frame skips numbers, not pictures: two a minute at 30, four at 60, except in every tenth
// minute. One hour at 30 is therefore 108,000 - 54 × 2 = 107,892, and ten minutes and four frames
// at 60 are 36,000 - 9 × 4 + 4 = 35,968.
test.each([
  // rate, stamped, frame on the file's clock
  ['30000/1001', '01:00:00;00', 107_892],
  ['60000/1001', '00:10:00;04', 35_968],
  ['24000/1001', '01:00:00:00', 86_400],
  ['50', '10:20:30:15', 1_861_515],
])('a clip of %s frames a second that was stamped %s', async (rate, stamp, frame) => {
  const file = await clip(`${rate.replace('/', '-')}.mov`, rate, '-timecode', stamp);
  const media = await probeMedia(file);
  expect(media).toMatchObject({ ...frameRate(rate), width: 64, height: 48, hasAudio: false });
  expect(media.startTimecode).toEqual({ frame, isDropFrame: stamp.includes(';') });
});

test('a timecode that counts every second frame is found on the clip’s own clock', () => {
  const picture = { codec_type: 'video', avg_frame_rate: '60000/1001', duration: '1' };
  const clock = { codec_type: 'data', codec_tag_string: 'tmcd', avg_frame_rate: '30000/1001' };
  const tags = { timecode: '00:01:00;02' };
  const streams = [
    { ...picture, tags },
    { ...clock, tags },
  ];
  // On the track's clock of 30 this stamp is frame 1800, since ;00 and ;01 are skipped; the clip's
  // clock of 60 doubles it.
  expect(mediaFromProbe({ streams }).startTimecode?.frame).toBe(3600);
});

test('a timecode among a Sony camera’s data is told apart: Final Cut Pro does not read it', async () => {
  const file = await clip('C0001.MP4', '25', '-timecode', '10:20:30:15');
  await hideTimecode(file, '10:20:30:15');
  // The flag is set only when neither a `tmcd` track nor the file's own tags give a timecode and
  // another stream does.
  const startTimecode = { frame: 930_765, isDropFrame: false, isCameraData: true };
  expect(await probeMedia(file)).toMatchObject({ startTimecode });
});

// The first two rows are neighbours, frames 1799 and 1800, across a minute that skips numbers; the
// third is a tenth minute, which skips none.
test.each([
  ['00:00:59;29', 30],
  ['00:01:00;02', 30],
  ['00:10:00;00', 30],
  ['01:19:59;59', 60],
  ['23:59:59:23', 24],
])('%s is written as it was read', (text, timebase) => {
  const rate = { fps: timebase, timebase, ntsc: false };
  const timecode = parseTimecode(text, rate);
  expect(timecode && timecodeText(timecode, rate)).toBe(text);
});

test('a song’s cover is no picture', async () => {
  const cover = await makeMedia(folder, 'cover.png', ...video(1), '-frames:v', '1');
  const song = await makeMedia(
    folder,
    'song.mp3',
    ...[...tone(2), '-i', cover, '-map', '0', '-map', '1', '-disposition:v', 'attached_pic'],
  );
  const media = await probeMedia(song);
  // With the cover passed over, the file counts as sound alone: it takes the fixed rate of 25 and
  // has no size.
  expect(media).toMatchObject({ fps: 25, hasVideo: false, width: 0, channels: 1 });
  expect(media.duration).toBeCloseTo(2, 0);
});

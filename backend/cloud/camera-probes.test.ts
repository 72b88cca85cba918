/*
 * Checks what is read from camera clips: frame rate, slow motion recorded in the camera, and
 * rotation. The rate is computed from plain stream records, slow motion is looked for in small MP4
 * files put together here byte by byte, and the two channels run on real clips made by FFmpeg. All
 * tests share one application and its temporary folder, which is removed at the end.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeMedia, video } from '../../tests/support/media.ts';
import { cameraProbeChannels, frameRateOf } from './camera-probes.ts';
import { probeInCameraSlow } from './in-camera-slow.ts';

const app = testApplication();
const folder = app.folders.temp;
beforeAll(() => mkdirSync(join(folder, 'b'), { recursive: true }));
afterAll(() => app.remove());

// Rates are fractions rounded to hundredths: 30000/1001 is 29.97002…, so 29.97, and 24000/1001 is
// 23.976…, so 23.98. Sound streams are passed over, and in the last case the average of 50 wins
// over the implausible 90000.
test.each([
  [[{ codec_type: 'audio', r_frame_rate: '0/0', avg_frame_rate: '0/0' }], 0],
  [[{ codec_type: 'video', r_frame_rate: '30000/1001', avg_frame_rate: '0/0' }], 29.97],
  [
    [
      { codec_type: 'audio', avg_frame_rate: '9/1' },
      { codec_type: 'video', avg_frame_rate: '24000/1001' },
    ],
    23.98,
  ],
  [[{ codec_type: 'video', r_frame_rate: '90000/1', avg_frame_rate: '50/1' }], 50],
])('FFprobe saying %j is %f frames a second', (probed, rate) => {
  expect(frameRateOf(probed)).toBe(rate);
});

/**
 * An MP4 box is a big-endian 32-bit size, a four-letter type and the content. The size counts its
 * own 8 bytes of header too, so an empty box says 8.
 */
const box = (type: string, ...content: (string | Buffer)[]): Buffer => {
  const body = Buffer.concat(content.map((part) => Buffer.from(part)));
  const head = Buffer.alloc(8);
  head.writeUInt32BE(body.length + 8);
  head.write(type, 4, 'latin1');
  return Buffer.concat([head, body]);
};

/**
 * One rate stands in double quotes and the other in single ones, so both forms the parser accepts
 * are used.
 */
const cameraXml = (capture: string, format: string, mode = 'slowAndQuickMotion'): string =>
  `<VideoFrame videoCodec="AVC" captureFps="${capture}" formatFps='${format}'/>` +
  `<RecordingMode type="${mode}" cacheRec="false"/>`;

const cameraFile = (xml: string): Buffer =>
  Buffer.concat([
    box('ftyp', 'XAVC'),
    box('mdat', Buffer.alloc(100_000)),
    box('moov', box('mvhd', Buffer.alloc(100)), box('udta', box('free'), box('meta', xml))),
  ]);

const toTheEnd = Buffer.from(cameraFile(cameraXml('100p', '25p')));
// The size field lies in the 4 bytes before the type. A size of 0 means that the box runs to the
// end of the file.
toTheEnd.writeUInt32BE(0, toTheEnd.indexOf('moov') - 4);
const beyondTheEnd = Buffer.concat([box('ftyp'), cameraFile(cameraXml('100p', '25p'))]);
// The first box now claims about 2 GB, so the intact boxes behind it cannot be reached.
beyondTheEnd.writeUInt32BE(0x7fffffff, 0);

test.each<[string, Buffer, number, boolean]>([
  ['100p stored as 25p', cameraFile(cameraXml('100p', '25p')), 25, true],
  ['a box that runs to the end', toTheEnd, 25, true],
  ['a rate without its letter', cameraFile(cameraXml('100p', '25')), 25, false],
  ['hardly faster', cameraFile(cameraXml('26p', '25p')), 25, false],
  ['an ordinary recording', cameraFile(cameraXml('100p', '25p', 'normal')), 25, false],
  ['another playback rate', cameraFile(cameraXml('100p', '25p')), 30, false],
  ['played at 50', cameraFile(cameraXml('100p', '50p')), 50, false],
  ['a box beyond the end', beyondTheEnd, 25, false],
  ['words the camera did not write', box('mdat', cameraXml('100p', '25p')), 25, false],
])('slow motion in the camera: %s', async (_name, content, rate, slow) => {
  const path = join(folder, 'slow.mp4');
  writeFileSync(path, content);
  expect(await probeInCameraSlow(path, rate)).toBe(slow);
});

test('clips of one name are told apart; what cannot be read is left out or 0', async () => {
  const flat = await makeMedia(join(folder, 'b'), 'C0001.MP4', ...video(0.2));
  // This FFmpeg writes the tag's turn as the matrix's, which counts the other way.
  const turned = ['-i', flat, '-c', 'copy', '-metadata:s:v:0', 'rotate=270'];
  const upright = await makeMedia(folder, 'C0001.MP4', ...turned);
  const damaged = join(folder, 'damaged.mp4');
  writeFileSync(damaged, 'no film');
  const filePaths = [upright, flat, damaged, join(folder, 'missing.mp4')];
  const call = callerOf(app, cameraProbeChannels);
  // The unturned clip and the two unreadable files get no entry, which leaves the bare name,
  // shared by two clips, to the turned one.
  expect(await call('probe-rotations', { filePaths })).toEqual({
    ok: true,
    rotTags: { [upright]: 90, 'C0001.MP4': 90 },
  });
  const each = (...values: unknown[]) =>
    Object.fromEntries(filePaths.map((path, index) => [path, values[index]]));
  expect(await call('probe-framerates', { filePaths })).toEqual({
    ok: true,
    fpsByPath: each(25, 25, 0, 0),
    inCameraSlowByPath: each(false, false, false, false),
  });
});

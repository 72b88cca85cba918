/*
 * Writes small MP4 files box by box, most of them without any real film in them, and checks what
 * the header readers make of them. The helpers nest: numbers make the fields, boxes wrap them, and
 * files are boxes in a row. Broken and hostile layouts have to end in null instead of an error.
 * The last test uses a real encoded clip and takes FFprobe's frame rate as the measure.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { makeMedia, video } from '../../tests/support/media.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { playbackRate } from '../tools/frame-rate.ts';
import { PICTURE, probeMedia } from '../tools/probe-media.ts';
import {
  readMp4CreationTime,
  readMp4Duration,
  readMp4FrameRate,
  readMp4PictureDuration,
} from './mp4-header.ts';

const folder = mkdtempSync(join(tmpdir(), 'tovix-header-'));
afterAll(() => removeFolder(folder));

const numbers = (...values: number[]): Buffer => {
  const bytes = Buffer.alloc(4 * values.length);
  for (const [index, value] of values.entries()) bytes.writeUInt32BE(value, 4 * index);
  return bytes;
};
/**
 * The size in front counts its own 8 bytes of header as well.
 */
const box = (type: string, ...content: Buffer[]): Buffer => {
  const body = Buffer.concat(content);
  return Buffer.concat([numbers(body.length + 8), Buffer.from(type), body]);
};
/**
 * A size of 1 says that the real one follows the type in 64 bits, which makes the header 16 bytes
 * long.
 */
const wideBox = (type: string, ...content: Buffer[]): Buffer => {
  const body = Buffer.concat(content);
  return Buffer.concat([numbers(1), Buffer.from(type), numbers(0, body.length + 16), body]);
};
/**
 * Only a header, whose size need not agree with what follows it.
 */
const sized = (size: number, type: string): Buffer =>
  Buffer.concat([numbers(size), Buffer.from(type)]);

const VERSION_1 = 0x01000000;
/**
 * The fields are version, creation, modification, time scale and duration, each 32 bits wide.
 */
const header = (created: number, scale: number, duration: number): Buffer =>
  box('mvhd', numbers(0, created, 0, scale, duration), Buffer.alloc(80));
/**
 * In version 1 the times and the duration take 64 bits: the pair 1, 0 is a duration of 2 ** 32
 * units.
 */
const wideHeader = box('mvhd', numbers(VERSION_1, 0, 3_786_912_000, 0, 0, 90_000, 1, 0, 0, 0));
const minute = box('moov', header(3_786_912_000, 600, 36_000));
/**
 * The creation time 3,786,912,000 less the 2,082,844,800 seconds from 1904 to 1970, in
 * milliseconds.
 */
const NEW_YEAR_2024 = 1_704_067_200_000;

// An index without a time scale passes the question for the length on to the next one, which says
// 60. Its creation time of 0 is an answer, though: null, and the next index is not asked.
test.each<[string, Buffer[], number | null, number | null]>([
  ['index in front', [minute, box('mdat', Buffer.alloc(99))], 60, NEW_YEAR_2024],
  ['index behind', [box('mdat', Buffer.alloc(99)), minute], 60, NEW_YEAR_2024],
  ['behind a wide box', [wideBox('mdat', Buffer.alloc(9)), minute], 60, NEW_YEAR_2024],
  ['in a wide box', [wideBox('moov', header(1, 600, 600)), minute], 1, null],
  ['wide numbers', [box('moov', wideHeader)], 2 ** 32 / 90_000, NEW_YEAR_2024],
  ['no camera clock', [box('moov', header(2_082_844_800, 1000, 1500))], 1.5, null],
  ['no time scale in the first', [box('moov', header(0, 0, 9)), minute], 60, null],
  ['fragments', [box('moov', header(1, 600, 600), box('mvex', Buffer.alloc(32)))], null, null],
  ['an open end', [sized(0, 'mdat'), minute], null, null],
  ['a box smaller than its header', [sized(5, 'free'), minute], null, null],
  ['a wide box without a size', [sized(1, 'free'), numbers(0, 0), minute], null, null],
  ['millions of boxes', [Buffer.alloc(8_000_000, sized(8, 'free')), minute], null, null],
  ['a text', [Buffer.from('Dear diary, this is no film at all')], null, null],
  ['nothing', [], null, null],
])('reads a header with %s', async (_name, boxes, duration, created) => {
  const file = join(folder, 'film.mp4');
  writeFileSync(file, Buffer.concat(boxes));
  expect(await readMp4Duration(file)).toBe(duration);
  expect(await readMp4CreationTime(file)).toBe(created);
});

test('tells the length of the picture apart from that of the sound', async () => {
  const track = (kind: string, scale: number, duration: number): Buffer => {
    // The kind of track has to stand 8 bytes into the content, where the reader looks for it.
    const handler = box('hdlr', numbers(0, 0), Buffer.from(kind), Buffer.alloc(13));
    const length = box('mdhd', numbers(0, 0, 0, scale, duration, 0));
    return box('trak', box('tkhd', Buffer.alloc(84)), box('mdia', length, handler));
  };
  // The sound lasts 2,880,000 / 48,000 = 60 seconds, the picture below 128,000 / 12,800 = 10.
  const sound = track('soun', 48_000, 2_880_000);
  const film = join(folder, 'cut-off.mp4');
  const movie = header(1, 600, 36_000);
  writeFileSync(film, box('moov', movie, sound, track('vide', 12_800, 128_000)));
  expect(await readMp4PictureDuration(film)).toBe(10);
  // Without a picture track the answer is null, not the 60 seconds of the whole movie.
  writeFileSync(film, box('moov', movie, sound));
  expect(await readMp4PictureDuration(film)).toBeNull();
});

test('counts pictures a second as FFprobe does, however unequally long they are shown', async () => {
  // Keeps every third picture up to number 12 and all after it, so the early ones are shown longer
  // than the late ones.
  const uneven = ['-vf', "select='not(mod(n,3))+gt(n,12)'", '-fps_mode', 'vfr'];
  const film = await makeMedia(folder, 'uneven.mp4', ...video(1, '64x36'), ...uneven);
  const { streams } = await probeMedia(film, [...PICTURE, '-show_entries', 'stream']);
  const rate = await readMp4FrameRate(film);
  expect(rate).toBeCloseTo(playbackRate(streams[0]), 6);
  expect(rate).toBeLessThan(20);
  // Here the index in front counts no pictures, as they are all described in the fragments, so no
  // rate can be told.
  const fragments = ['-i', film, '-c', 'copy', '-movflags', 'frag_keyframe+empty_moov'];
  expect(await readMp4FrameRate(await makeMedia(folder, 'parts.mp4', ...fragments))).toBeNull();
});

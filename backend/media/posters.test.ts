import { execFileSync } from 'node:child_process';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { BRIGHT_COLOURS, filmPaper, makeMedia, video } from '../../tests/support/media.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { FAILS_WITHOUT_FRAMES, withScriptedFFmpeg } from '../../tests/support/scripted-ffmpeg.ts';
import { killAllChildren } from '../tools/children.ts';
import type { NativeAddon } from './native-addon.ts';
import { enqueueFilmstrip } from './picture-jobs.ts';
import { posterChannels } from './posters.ts';
import { probeChannels } from './probes.ts';
import { filmstripCachePath, thumbnailCacheOf } from './thumbnail-cache.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;
const call = callerOf(app, posterChannels);
const cache = thumbnailCacheOf(app);

/**
 * Leaves `at` and `rotation` undefined unless given, and turns a refused request into null, so
 * that tests compare plain paths.
 */
const poster = async (filePath: string, at?: number, rotation?: number | null) =>
  (await call('generate-poster', { filePath, clipId: 'c', at, rotation }))?.posterPath ?? null;

let clip: string;
let dark: string;
/** Two seconds of red above blue, told to be shown turned a quarter to the left. */
let upright: string;
beforeAll(async () => {
  const black = ['-f', 'lavfi', '-i', 'color=black:s=320x180:r=25:d=3'];
  const halves = 'drawbox=w=iw:h=ih/2:color=red:t=fill';
  const blue = ['-f', 'lavfi', '-i', 'color=blue:s=640x360:r=25:d=2'];
  // The upright film is a plain copy of the halves with only a mark added: its stored pixels still
  // have red on top, which is what a rotation of 0 must show.
  [clip, dark, upright] = await Promise.all([
    makeMedia(folder, 'clip.mp4', ...video(3)),
    makeMedia(folder, 'dark.mp4', ...black),
    makeMedia(folder, 'halves.mp4', ...blue, '-vf', halves).then((halves) =>
      makeMedia(folder, 'upright.mp4', '-i', halves, '-c', 'copy', '-metadata:s:v:0', 'rotate=90'),
    ),
  ]);
});

/** The colour at the middle of each side of a picture: top, right, bottom, left. */
const sides = (picture: string): string => {
  // Shrinks the picture to nine by nine averaged pixels of three bytes each, so that one pixel
  // speaks for a whole area.
  const args = ['-v', 'error', '-i', picture, '-vf', 'scale=9:9:flags=area', '-f', 'rawvideo'];
  const pixels = execFileSync('ffmpeg', [...args, '-pix_fmt', 'rgb24', '-']);
  const colour = (x: number, y: number) => {
    // The pixel at (7, 4) starts at byte 3 * (9 * 4 + 7) = 129: red is byte 129, blue is byte 131,
    // and green is skipped.
    const [red = 0, , blue = 0] = pixels.subarray(3 * (9 * y + x));
    // Where the border between the halves runs through a pixel, red and blue come out nearly
    // equal, hence `both`.
    return Math.abs(red - blue) < 100 ? 'both' : red > blue ? 'red' : 'blue';
  };
  return [colour(4, 1), colour(7, 4), colour(4, 7), colour(1, 4)].join(' ');
};

// Null obeys the mark in the file and so equals -90 here, with red at the left. Every number, 0
// included, replaces the mark and turns the stored picture instead.
test.each([
  [null, 'both blue both red'],
  [0, 'red both blue both'],
  [90, 'both red both blue'],
  [180, 'blue both red both'],
  [-90, 'both blue both red'],
])('a rotation of %s shows %s', async (rotation, colours) => {
  expect(sides((await poster(upright, 0, rotation)) ?? '')).toBe(colours);
});

test('a clip of wide pixels has the shape in which it is seen', async () => {
  // 1440 pixels that are each 4/3 wide are seen as 1920, so the picture is 16:9 and 320 wide gives
  // 180 high.
  const hdv = await makeMedia(folder, 'hdv.mp4', ...video(1, '1440x1080'), '-vf', 'setsar=4/3');
  const seen = ['-v', 'error', '-show_entries', 'stream=width,height', '-of', 'csv=p=0'];
  const size = execFileSync('ffprobe', [...seen, (await poster(hdv)) ?? '']);
  expect(String(size).trim()).toBe('320,180');
});

test.each(BRIGHT_COLOURS)('paper that a phone filmed in %s is white, not grey', async (colours) => {
  const picture = (await poster(await filmPaper(folder, colours))) ?? '';
  // One byte of brightness for each pixel; the first is the top left corner, where 255 would be
  // full white.
  const gray = ['-f', 'rawvideo', '-pix_fmt', 'gray', '-'];
  expect(execFileSync('ffmpeg', ['-v', 'error', '-i', picture, ...gray])[0]).toBeGreaterThan(240);
});

test('the grey poster that an older version made of a phone’s clip is made anew', async () => {
  const film = await filmPaper(folder, 'smpte2084');
  const path = (await poster(film)) ?? '';
  const white = readFileSync(path);
  // Puts another film's picture in the place of the right one and removes the note of its source,
  // as a cache without such notes would have it.
  copyFileSync((await poster(clip)) ?? '', path);
  rmSync(join(dirname(path), 'source.txt'));
  await poster(film);
  expect(readFileSync(path)).toEqual(white);
});

test('a poster is made once and outlives its film', async () => {
  const film = join(folder, 'film.mp4');
  renameSync(clip, film);
  // Second 0.4 rounds to 0 and shares `poster.jpg` with the start, so two of these requests want
  // the same file at once. Second 2.4 rounds to 2.
  const made = await Promise.all([poster(film), poster(film, 0.4), poster(film, 2.4)]);
  expect(made.map((path) => path?.split('/').at(-1))).toEqual([
    'poster.jpg',
    'poster.jpg',
    'poster_2.jpg',
  ]);
  // The film is gone from the path that is asked for, yet its posters must still be found. This
  // also gives the clip back to the tests that follow.
  renameSync(film, clip);
  expect(await Promise.all([poster(film), poster(film, 0.4), poster(film, 2.4)])).toEqual(made);
  expect(await call('read-poster-base64', made[0] ?? '')).toMatch(/^\/9j\//);
});

test('a new recording under an old name gets its own poster', async () => {
  // Probing durations is what drops the pictures of a replaced recording, before any poster is
  // asked for.
  const add = (filePath: string) =>
    callerOf(app, probeChannels)('probe-durations', { filePaths: [filePath] });
  const card = join(folder, 'C0001.MP4');
  copyFileSync(upright, card);
  const path = (await poster(card)) ?? '';
  const turned = (await poster(card, 0, 90)) ?? '';
  const before = readFileSync(path);
  await add(card);
  // Probing a recording that has not changed must leave its posters alone.
  expect(existsSync(path)).toBe(true);

  copyFileSync(clip, card);
  await add(card);
  // The posters for every rotation go, not just the one made without a turn.
  expect([existsSync(path), existsSync(turned)]).toEqual([false, false]);
  // The path follows from the film's path and not its content, so the new poster lies where the
  // old one was.
  expect(await poster(card)).toBe(path);
  expect(readFileSync(path)).not.toEqual(before);

  // Put there while the page that shows it is open, and filmed long before the first was added.
  const copyAsFilmed = async (film: string) => {
    copyFileSync(film, card);
    // Dates the file to 1970, older than any poster: a check for whether the film is newer than
    // its picture would miss this change.
    utimesSync(card, 1000, 1000);
    return readFileSync((await poster(card)) ?? '');
  };
  expect(await copyAsFilmed(upright)).toEqual(before);
  // Older versions did not tell whose pictures they had made.
  rmSync(join(dirname(path), 'source.txt'));
  // Without the note the cached picture cannot be matched to a film, so it must be made anew.
  expect(await copyAsFilmed(clip)).not.toEqual(before);
});

test('a recording that comes while posters wait in line gets none of the one before it', async () => {
  const card = join(folder, 'C0002.MP4');
  copyFileSync(clip, card);
  const before = readFileSync((await poster(card, 1)) ?? '');
  let goOn = () => {};
  const line = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  // Two unfinished jobs fill both places of the line, so the next poster has to wait until `goOn`
  // is called.
  const others = [0, 1].map(() => enqueueFilmstrip(() => line));
  // Not awaited here: it cannot settle before the line moves on.
  const waiting = poster(card);
  // It has looked at the recording, and stands in line.
  await new Promise((resolve) => setTimeout(resolve, 100));
  copyFileSync(upright, card);
  goOn();
  await Promise.all([waiting, ...others]);
  // The picture of second 1 came from the first recording. The job that waited through the
  // exchange must not make it pass for one of the second.
  expect(readFileSync((await poster(card, 1)) ?? '')).not.toEqual(before);
});

test('what holds no picture has no poster', async () => {
  const text = join(folder, 'text.mp4');
  writeFileSync(text, 'Dear diary');
  expect(await Promise.all([poster(text), poster(join(folder, 'gone.mp4'))])).toEqual([null, null]);
});

test('a dark moment is made again, as the best that there is', async () => {
  // A black frame compresses to less than the 4096 bytes that a poster from inside a film needs to
  // count as made.
  const path = (await poster(dark, 1)) ?? '';
  expect(statSync(path).size).toBeLessThan(4096);
  // The path stays the same when a poster is made again, so the file's inode number tells whether
  // it was replaced.
  const first = statSync(path).ino;
  expect(await poster(dark, 1)).toBe(path);
  expect(statSync(path).ino).not.toBe(first);
});

test('a dark moment before the end keeps its frame when there is none behind it', async () => {
  // The tries are at 2.6, 2.0 and 3.2 seconds, and the last lies beyond the three seconds of the
  // film. Its failure must not cost the frame already found.
  const made = await withScriptedFFmpeg(folder, FAILS_WITHOUT_FRAMES, () => poster(dark, 2.6));
  expect(statSync(made ?? '').size).toBeGreaterThan(0);
});

test('an address is never taken for a file', async () => {
  let asked = 0;
  const server = createServer((_request, response) => {
    asked++;
    response.end();
  });
  // Port 0 lets the system choose a free one.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  expect(await poster(`http://127.0.0.1:${port}/film.mp4`)).toBeNull();
  server.close();
  // A null poster alone would prove little, as the server answers with nothing; the count shows
  // that it was not even asked.
  expect(asked).toBe(0);
});

const picturesIn = (cached: string): string[] =>
  readdirSync(cached).filter((name) => name.endsWith('.jpg'));

test('quitting while a poster is made leaves nothing broken behind', async () => {
  const film = await makeMedia(folder, 'quit.mp4', ...video(1));
  const cached = filmstripCachePath(film, null, cache);
  // The loop leaves the last argument, FFmpeg's output path, in `last`. `exec` puts `sleep` in the
  // shell's place, so that killing the child ends the sleep as well.
  const script = 'for last; do :; done; echo half > "$last"; exec sleep 600';
  await withScriptedFFmpeg(folder, script, async () => {
    const making = poster(film);
    // Waits until the half-written picture exists, or the kill could come before there was
    // anything to clean up.
    await vi.waitFor(() => expect(picturesIn(cached)).toHaveLength(1));
    killAllChildren();
    expect(await making).toBeNull();
  });
  expect(picturesIn(cached)).toEqual([]);
  // An empty file under the final name must not count as a made poster either.
  writeFileSync(join(cached, 'poster.jpg'), '');
  expect(statSync((await poster(film)) ?? '').size).toBeGreaterThan(1000);
});

test('a poster cut short by a full disk is none', async () => {
  const film = await makeMedia(folder, 'full.mp4', ...video(1));
  // Writes something and then fails, so a file that has bytes is no proof of success.
  const script = 'for last; do :; done; echo half > "$last"; exit 1';
  expect(await withScriptedFFmpeg(folder, script, () => poster(film))).toBeNull();
  expect(statSync((await poster(film)) ?? '').size).toBeGreaterThan(1000);
});

test('only posters of the cache are read out', async () => {
  const outside = join(folder, 'outside.jpg');
  writeFileSync(outside, 'x');
  const inside = join(cache.root, 'other.jpeg');
  mkdirSync(dirname(inside), { recursive: true });
  writeFileSync(inside, 'x');
  // Begins with the cache's path as text but leads out of it, so comparing the beginnings of
  // unresolved paths would let it through.
  const climbing = `${cache.root}/../../outside.jpg`;
  for (const path of [outside, climbing, inside, join(cache.root, 'gone.jpg')])
    expect(await call('read-poster-base64', path)).toBeNull();
});

/**
 * Writes the six bytes `native` for every film except `broken`, which gets an empty file and a
 * failure: thrown for a single poster, told as `success: false` in a batch.
 */
const madeUpAddon = (broken: string) => {
  const write = (input: string, output: string): boolean => {
    writeFileSync(output, input === broken ? '' : 'native');
    return input !== broken;
  };
  return {
    extractThumbnail: async (input: string, output: string) => {
      if (!write(input, output)) throw new Error('No frame');
    },
    extractThumbnailBatch: async (files: { inputPath: string; outputPath: string }[]) =>
      files.map(({ inputPath, outputPath }) => ({ success: write(inputPath, outputPath) })),
  } as unknown as NativeAddon;
};

test('the native decoder makes start posters, and FFmpeg those that it cannot', async () => {
  // Posters left by earlier tests would be returned before the addon was asked.
  removeFolder(cache.root);
  const native = callerOf(app, () => posterChannels(app, madeUpAddon(dark)));
  const ask = (filePath: string, rotation: number | null) =>
    native('generate-poster', { filePath, clipId: 'c', at: 0, rotation });
  // Only the first is the addon's: a rotation of 0 already counts as turned by hand, and for the
  // dark film the addon throws.
  const sizes = [await ask(clip, null), await ask(clip, 0), await ask(dark, null)].map(
    (made) => statSync(made?.posterPath ?? '').size,
  );
  expect(sizes[0]).toBe('native'.length);
  expect(Math.min(...sizes.slice(1))).toBeGreaterThan(500);
});

test('a batch of posters is only for the native decoder and for films not turned by hand', async () => {
  removeFolder(cache.root);
  const native = callerOf(app, () => posterChannels(app, madeUpAddon(dark)));
  const files = [dark, clip, upright].map((filePath) => ({ filePath, clipId: filePath }));
  // Makes this poster beforehand, so that the batch finds it in the cache.
  await native('generate-poster', { filePath: upright, clipId: 'c', at: 0, rotation: null });
  const posterOf = (path: string) => join(filmstripCachePath(path, null, cache), 'poster.jpg');
  // Cached posters come first, although `upright` was asked for last; the others keep their order.
  expect(await native('generate-posters-batch', { files })).toEqual({
    results: [
      { clipId: upright, posterPath: posterOf(upright), cached: true },
      { clipId: dark, posterPath: posterOf(dark), success: false },
      { clipId: clip, posterPath: posterOf(clip), success: true },
    ],
  });
  // The empty file that the addon left for the failed film must be gone.
  expect(picturesIn(dirname(posterOf(dark)))).toEqual([]);
  const turned = [{ filePath: clip, clipId: 'c', rotation: 0 }];
  expect(await native('generate-posters-batch', { files: turned })).toEqual({ useFallback: true });
  // `call` was given no addon of its own, so this holds where `nativeAddon` is null.
  expect(await call('generate-posters-batch', { files })).toEqual({ useFallback: true });
});

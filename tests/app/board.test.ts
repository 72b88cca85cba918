/*
 * Takes films from their review to rendered rounds and compares what the page shows with what is
 * in the files. All tests share one page, and each opens a film under its own job name through
 * filmOf. Rendering and saving go on in the background, so results are awaited with until. Colours
 * are compared as small raw pictures: pixelsOf has ffmpeg shrink a frame, and meanDifference
 * averages the distance of the bytes. The third test puts a file where the previews belong and
 * leaves it there for the test after it.
 */
import { execFileSync } from 'node:child_process';
import { renameSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { readColourShots } from '../../scripts/sample/colour-clips.ts';
import { makeMedia } from '../support/media.ts';
import { openFilm, savedFilm } from '../support/open-film.ts';
import { removeFolder } from '../support/remove-folder.ts';
import {
  openForShortShots,
  type ShortShots,
  shortShotsFilm,
  withRound,
} from '../support/short-shots.ts';
import { type Stage, until } from './harness.ts';

let stage: Stage;
let page: Page;
let clips: string[];
let song: string;

beforeAll(async () => {
  ({ stage, page, clips, song } = await openForShortShots());
});
afterAll(() => stage.remove());

const button = (name: string) => page.getByRole('button', { name, exact: true });

/**
 * Accurate rounding and full chroma are asked for in the step to RGB, before the picture is
 * shrunk, so that the conversion itself adds little to the difference that is measured.
 */
const EXACT = 'scale=flags=accurate_rnd+full_chroma_int+full_chroma_inp,format=gbrp';

/** The pixels of a picture, or of a film's frame, as large as the board shows a shot. */
const pixelsOf = (file: string, ...seek: string[]): Buffer =>
  execFileSync('ffmpeg', [
    ...['-v', 'error', ...seek, '-i', file, '-frames:v', '1'],
    ...['-vf', `${EXACT},scale=80:45:flags=area`, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'],
  ]);

/**
 * The mean distance per colour byte, from 0 to 255: 10 and 20 against 13 and 19 give (3 + 1) / 2 =
 * 2. Bytes the other picture lacks count as 0, and an empty first picture gives NaN, which fails
 * every comparison below.
 */
const meanDifference = (one: Buffer, other: Buffer): number =>
  one.reduce((sum, byte, index) => sum + Math.abs(byte - (other[index] ?? 0)), 0) / one.length;

const filmOf = (job: string, counts: ShortShots['counts']) =>
  shortShotsFilm(job, { clips, song, counts });

/**
 * The films have 25 frames a second: 0.95 seconds is 23.75, so frame 24.
 */
const frame = (seconds: number) => Math.round(seconds * 25);

test('a review becomes a film by itself, with every cut on its frame, and it plays', async () => {
  const film = filmOf('small', { outdoor: 5, party: 4 });
  await openFilm(page, film);
  await button('GENERATE').waitFor();
  // A film is saved before it has a round, so null keeps the wait going until there is one.
  const { drafts } = await until(async () => {
    const saved = await savedFilm(page);
    return saved.drafts?.length ? saved : null;
  }, 'the saved round');
  const shots = await readColourShots(drafts?.[0]?.moviePath ?? '');
  // Slot n of the song is expected to show clip n: a slot from 0.4 to 1.2 seconds becomes frames
  // 10 to 30.
  const planned = film.review?.song_contract?.slots.map(({ start, end }, clip) => ({
    clip,
    from: frame(start),
    to: frame(end),
  }));
  // Only as many shots as there are slots are compared, so the film may go on after them.
  expect(shots.slice(0, planned?.length)).toEqual(planned);

  // The monitor plays it, and the board frames the shot that is seen.
  await button('Open outdoor').click();
  await page.keyboard.press('Space');
  // Only the tile whose playhead is not hidden matches, and its title is the file name of the
  // clip.
  const playing = await until(
    () =>
      page.locator('.vel-boardtile:has(.vel-film-playhead:not([hidden]))').getAttribute('title'),
    'the playing shot',
  );
  expect(clips.map((path) => basename(path))).toContain(playing);
  await page.keyboard.press('Space');
  expect(await page.locator('video').evaluate((video: HTMLVideoElement) => video.paused)).toBe(
    true,
  );

  // Session storage outlives a reload, so the page can still read this key when it starts again.
  await page.evaluate(() => sessionStorage.setItem('tovix.resume.product.v1', 'veloran'));
  // So late the last change may be on the disk.
  await page.waitForTimeout(2000);
  await page.reload();
  await button('Close outdoor').waitFor();
  // Opening a film that already has its round must not make a second one.
  expect((await savedFilm(page)).drafts).toHaveLength(1);
});

test('a graded shot has the same colours on its tile, in the preview and in the film', async () => {
  const picture = fileURLToPath(
    new URL('../../scripts/sample/pictures/outdoor-01.jpg', import.meta.url),
  );
  // The picture stands still for three seconds, so the comparison does not depend on hitting the
  // same frame everywhere.
  const still = ['-loop', '1', '-i', picture, '-t', '3', '-vf', 'scale=960:540,format=yuv420p'];
  const path = await makeMedia(stage.folder, 'Couple.mp4', ...still);
  const film = filmOf('graded', { outdoor: 4 });
  // The clip takes the place of the third file, which is why the tile and the pick are taken at
  // index 2 below.
  const files = film.files?.map((file, index) =>
    index === 2 ? { ...file, path, duration: 3 } : file,
  );
  // The film’s first round was made and removed: the monitor plays what would be rendered.
  await openFilm(page, { ...film, files, initialRoundPreparedJobId: film.cloudJobId });
  await button('Open outdoor').click();
  const tile = page.locator('.vel-boardtile').nth(2);
  await tile.click({ button: 'right', delay: 200 });
  await page.getByRole('menuitem', { name: 'Color' }).click();
  const pictureOf = () =>
    tile.evaluate((shown) => (shown.firstElementChild as HTMLElement).style.backgroundImage);
  await until(async () => (await pictureOf()).includes('media:'), 'the shot as it was filmed');
  for (const [name, value] of Object.entries({ Exposure: '0.5', Temperature: '60', Tint: '-40' }))
    await page.getByRole('slider', { name }).fill(value);
  await page.getByRole('slider', { name: 'Saturation' }).fill('40');
  // Each value in turn is drawn, the last one stays.
  let last = '';
  // Two readings at least half a second apart must be the same data address. A picture from an
  // earlier slider value would soon be replaced and fail this.
  const graded = await until(async () => {
    const before = last;
    last = await pictureOf();
    await page.waitForTimeout(500);
    return last.startsWith('url("data:') && last === before ? last : null;
  }, 'the graded shot');
  const poster = join(stage.folder, 'graded.jpg');
  // The style reads url("data:…"): the last two characters are cut off, and what follows the comma
  // is the picture in base64.
  writeFileSync(poster, Buffer.from(graded.slice(0, -2).split(',')[1] ?? '', 'base64'));

  await button('Color').click();
  const player = page.locator('.vel-dockplayer');
  const preview = player.locator('video');
  await preview.waitFor();
  // It is played until the canvas is hidden and then paused, so that the video itself is what the
  // screenshot shows.
  await page.keyboard.press('Space');
  await page.locator('.vel-viewercanvas').waitFor({ state: 'hidden' });
  await page.keyboard.press('Space');
  const middle = 1.45;
  // The time is set on the song, and the video has to follow it. The wait below ends once the
  // video has finished seeking, is within 0.2 seconds and has a filter on its parent.
  await player.locator('audio').evaluate((song: HTMLAudioElement, at) => {
    song.currentTime = at;
  }, middle);
  await until(
    () =>
      preview.evaluate(
        (video: HTMLVideoElement, at) =>
          !video.seeking &&
          Math.abs(video.currentTime - at) < 0.2 &&
          getComputedStyle(video.parentElement as Element).filter !== 'none',
        middle,
      ),
    'the shot in the preview',
  );
  const played = join(stage.folder, 'played.png');
  await preview.screenshot({ path: played });

  await button('GENERATE').click();
  const round = await until(async () => (await savedFilm(page)).drafts?.[0], 'the round');
  // The middle of the third shot in the finished film: a start of 1 and a length of 0.9 give
  // second 1.45.
  const { timelineStart = 0, dur } = round.picks?.[2] ?? { dur: 0 };
  const rendered = pixelsOf(round.moviePath ?? '', '-ss', String(timelineStart + dur / 2));
  expect(meanDifference(pixelsOf(poster), rendered)).toBeLessThan(3);
  expect(meanDifference(pixelsOf(played), rendered)).toBeLessThan(3);
  const filmed = pixelsOf(round.picks?.[2]?.file ?? '', '-ss', '1');
  // The shot as it was filmed has to be clearly different, or the two checks above would also pass
  // with no grading at all.
  expect(meanDifference(filmed, rendered)).toBeGreaterThan(10);
});

test('a film of which no preview can be made is played from its sources', async () => {
  // With a plain file in place of the folder, nothing can be written below that path, so no
  // preview comes about.
  const previews = join(stage.userData, 'veloran_timeline_cache');
  removeFolder(previews);
  writeFileSync(previews, 'no folder');
  const film = filmOf('unseen', { outdoor: 4 });
  // The film’s first round was made and removed.
  await openFilm(page, { ...film, initialRoundPreparedJobId: film.cloudJobId });
  const player = page.locator('.vel-dockplayer');
  // Wraps drawImage in the page to note the last video drawn and its time, then draws as before.
  // The handle refers to the living object, so each jsonValue reads its present state.
  const drawn = await page.evaluateHandle(() => {
    const last = { file: '', time: 0 };
    const pen = CanvasRenderingContext2D.prototype;
    const draw = pen.drawImage as (...args: unknown[]) => void;
    pen.drawImage = function (this: typeof pen, image: CanvasImageSource, ...place: unknown[]) {
      if (image instanceof HTMLVideoElement)
        Object.assign(last, { file: image.src, time: image.currentTime });
      draw.call(this, image, ...place);
    } as typeof pen.drawImage;
    return last;
  });
  // The song itself plays until its mix for the film is there.
  await player.locator('audio[src*=".wav"]').waitFor({ state: 'attached' });
  // Second of the film, its shot, and the second of that one's source.
  for (const [time, shot, source] of [
    [0.95, 1, 1],
    [1.9, 3, 0.85],
    [0.3, 0, 0.95],
  ] as const) {
    await player.locator('audio').evaluate((song: HTMLAudioElement, at) => {
      song.currentTime = at;
    }, time);
    // The times go forward and then back, so seeking is tried both ways. At second 0.95 of the
    // film, for instance, shot 1 must be drawn at second 1 of its clip, within 0.05.
    const name = basename(clips[shot] ?? '');
    await until(async () => {
      const seen = await drawn.jsonValue();
      return seen.file.includes(name) && Math.abs(seen.time - source) < 0.05;
    }, `second ${source} of shot ${shot}`);
  }
});

test('a shot gets its picture once its drive is back', async () => {
  const path = clips[1] ?? '';
  // The file is gone before the film opens, so the tile never has it at hand at first.
  renameSync(path, `${path}.away`);
  await openFilm(page, withRound(filmOf('away', { outdoor: 2 })));
  await button('Open outdoor').click();
  const tile = page.locator('.vel-boardtile').nth(1);
  const offline = tile.getByText('Offline');
  await offline.waitFor();
  // Behind the tile's own request.
  await page.evaluate((path) => window.desktopBridge?.generatePoster(path, path, 1), path);
  renameSync(`${path}.away`, path);
  await offline.waitFor({ state: 'detached' });
  const hasPicture = (shown: Element) =>
    (shown.firstElementChild as HTMLElement).style.backgroundImage.includes('media:');
  await until(() => tile.evaluate(hasPicture), 'the picture');

  // Also when nobody looked at the board meanwhile.
  renameSync(path, `${path}.away`);
  // The loss has to be noticed before the board is left, or the return would not start from an
  // offline tile.
  await offline.waitFor();
  await page.getByRole('button', { name: /Tag$/ }).click();
  await page.getByRole('heading', { name: 'Tag your clips' }).waitFor();
  renameSync(`${path}.away`, path);
  await page.getByRole('button', { name: /Export$/ }).click();
  await offline.waitFor({ state: 'detached' });
});

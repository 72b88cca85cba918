/*
 * Makes a reel from five coloured clips and a song, then reads the colours of the finished film to
 * see which clip each shot came from. It goes on to reload the page in another product and find
 * the same reel through the project list. Clips, song and application are prepared once, side by
 * side.
 */
import { mkdirSync, renameSync } from 'node:fs';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeColourClips, readColourShots } from '../../scripts/sample/colour-clips.ts';
import { makeSong } from '../../scripts/sample/song.ts';
import { type RunningApplication, type Stage, setStage, signIn } from './harness.ts';

let stage: Stage;
let app: RunningApplication;
let clips: string[];
let song: string;

/** Five clips, of which the last has the name of the first. */
const fillCards = async (): Promise<string[]> => {
  const other = join(stage.folder, 'other card');
  mkdirSync(other);
  const own = await makeColourClips(stage.folder, 5, { seconds: 2 });
  const twin = join(other, basename(own[0] ?? ''));
  // Moves the fifth clip to the other folder under the first one's name: two paths, one file name.
  // Code that tells clips apart by name would mix them up.
  renameSync(own[4] ?? '', twin);
  return [...own.slice(0, 4), twin];
};

beforeAll(async () => {
  stage = await setStage();
  [app, clips, song] = await Promise.all([
    stage.launch(),
    fillCards(),
    makeSong(stage.folder, 'First dance.mp3', { bpm: 120, seconds: 9 }),
  ]);
  await signIn(stage, app.page, 'editor@example.com');
});
afterAll(() => stage.remove());

test('a reel shows the shots that were picked, and is found among the projects', async () => {
  const { page } = app;
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  // The product is read when the page starts, so the reload has to follow.
  await page.evaluate(() => localStorage.setItem('tovix.productMode.v1', 'reel'));
  await page.reload();
  // Says what the next file dialog will return, and so comes before the click that opens it.
  stage.choose(...clips);
  await page.getByText('Drop clips here — or click to add').click();
  await page.locator('.reel-tile').nth(4).waitFor();
  expect(await button('Generate Reel').isDisabled()).toBe(true);
  stage.choose(song);
  await button('Choose song').click();
  // Not the order of the tiles, and with both clips of the same name, 4 and 0, among them.
  const picks = [4, 2, 0, 3, 1];
  for (const pick of picks) await page.locator('.reel-tile').nth(pick).click();
  // Little of the song is left: the reel is made in a moment.
  await page.getByLabel('from').fill('5');
  // The song lasts 9 seconds and starts at 5, which leaves 4.
  await page.getByText('The song ends 4s after that').waitFor();
  await button('Generate Reel').click();
  await button('OK').click();

  await page.getByText('Export complete').waitFor();
  const told = await page.getByText(/^Reel · .+ · 45s\.mp4/).textContent();
  await button('Back to your picks').click();
  const film = page.getByLabel('Your reel').locator('video');
  const address = await film.evaluate((video: HTMLVideoElement) => video.src);
  // The path comes out of an address, where spaces and other signs are encoded; the disk needs
  // them plain.
  const path = decodeURIComponent(new URL(address).pathname);
  expect(told).toContain(basename(path));
  const shots = await readColourShots(path);
  expect(shots.map(({ clip }) => clip)).toEqual(picks);

  await page.evaluate(() => localStorage.setItem('tovix.productMode.v1', 'veloran'));
  await page.reload();
  await button('Projects').click();
  await button('All projects').click();
  await page.getByRole('tab', { name: 'Reels' }).click();
  await page.getByText('5 clips · ♪ First dance.mp3').waitFor();
  await page.getByTitle('Open project').click();
  await page.getByText('Pick about 28 clips (5 picked)').waitFor();
  // The locator looks again in the reloaded page, so an equal address means that the very same
  // file was found.
  expect(await film.getAttribute('src')).toBe(address);
});

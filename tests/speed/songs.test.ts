/*
 * Checks the page's work with songs: a file's bytes arrive complete, a long song is zoomed and
 * dragged, and a section boundary is moved, each with the page held up for less than 50. The three
 * tests share one signed-in application and bring the page to the state they need themselves. Slow
 * preparation, such as making the song, the first waveform or the cut map, is finished before a
 * measurement starts.
 */
import { createHash, randomBytes } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeSong } from '../../scripts/sample/song.ts';
import { type RunningApplication, type Stage, setStage, signIn, until } from '../app/harness.ts';
import { makeMedia, tone } from '../support/media.ts';
import { openFilm, savedFilm } from '../support/open-film.ts';
import { ownPageTask } from '../support/page-tasks.ts';
import { drag, isReady, middleOf, openSongs } from '../support/song-page.ts';

let stage: Stage;
let app: RunningApplication;

beforeAll(async () => {
  stage = await setStage();
  app = await stage.launch();
  await signIn(stage, app.page, 'editor@example.com');
});
afterAll(() => stage.remove());

test('a song comes whole, and the page stays free meanwhile', async () => {
  const song = join(stage.folder, 'song.wav');
  // The size is odd, 8,388,613 bytes, so a transfer in blocks of an even size ends with a partial
  // one. Random content makes a lost or swapped block show in the hash.
  const bytes = randomBytes(8 * 1024 * 1024 + 5);
  writeFileSync(song, bytes);
  // A handle to an object in the page: the bytes are put into it and stay there, so bringing them
  // to the test isn't measured.
  const read = await app.page.evaluateHandle(() => ({ bytes: new Uint8Array() }));
  const longest = await ownPageTask(app.page, () =>
    read.evaluate(async (read, path) => {
      // Without a bridge or an answer the empty array stays, and the hashes below differ.
      read.bytes = (await window.desktopBridge?.readAudioFile(path)) ?? read.bytes;
    }, song),
  );
  // Hashed in the page after the measurement, so only the 32 numbers of the digest travel to the
  // test.
  const sum = await read.evaluate(async ({ bytes }) => [
    ...new Uint8Array(await crypto.subtle.digest('SHA-256', bytes)),
  ]);
  expect(Buffer.from(sum)).toEqual(createHash('sha256').update(bytes).digest());
  expect(longest).toBeLessThan(50);
});

test('a song of 20 minutes is zoomed and dragged without holding up the page', async () => {
  const long = await makeMedia(stage.folder, 'long.mp3', ...tone(1195), '-b:a', '64k');
  const { page } = app;
  await openSongs(stage, page, long);
  await isReady(page);
  // The page asked for it before: its own waveform is there, too. Brought to the test, it would keep
  // the page busy for long.
  await page.evaluate(async (path) => {
    await window.desktopBridge?.audioWaveform(path, 262_144);
  }, long);
  const [x, y] = await middleOf(page, '.music-clip');
  // Alt must be held through all 24 wheel steps and let go afterwards, or it would change the
  // drags that follow.
  const zoom = async (turn: number) => {
    await page.mouse.move(x, y);
    await page.keyboard.down('Alt');
    for (let step = 0; step < 24; step++) await page.mouse.wheel(0, turn);
    await page.keyboard.up('Alt');
  };
  const shape = async () => {
    await zoom(100);
    await drag(page, [x, y + 60], 200);
    await zoom(-100);
    // The end handle is looked up only now, because the zooming and the first drag can have moved
    // it.
    await drag(page, await middleOf(page, '[data-part="end"]'), -200);
  };
  expect(await ownPageTask(page, shape)).toBeLessThan(50);
});

test('a boundary between sections follows the pointer over the song', async () => {
  const { page } = app;
  const path = await makeSong(stage.folder, 'First dance.mp3', { bpm: 120, seconds: 48 });
  await openFilm(page, {
    ...{ projectId: 'proj_1', stepIndex: 2, stepOrderVersion: 1 },
    songs: [{ path, name: 'First dance', duration: 48, trimEnd: 48 }],
    files: [{ path: '/clips/a.mp4', name: 'a.mp4', duration: 8 }],
  });
  // With its cuts known there is more to draw.
  await page.getByRole('button', { name: 'Continue', exact: true }).click();
  // The map is waited for in the saved film, so the sections are opened only once the cuts are
  // known.
  await until(async () => (await savedFilm(page)).preflightContract, 'the cut map');
  await page.getByRole('button', { name: /Sections$/ }).click();
  await page.locator('[data-song-play]:enabled').waitFor();
  const dragBoth = async () => {
    // There and back by 90 pixels. The boundary's place is read anew for each drag, since the
    // first one moves it.
    for (const pixels of [-90, 90])
      await drag(page, await middleOf(page, '[title="Drag — snaps to transitions"]', 2), pixels);
  };
  expect(await ownPageTask(page, dragBoth)).toBeLessThan(50);
});

/*
 * Drives the section editor of a running application with mouse and keyboard, and checks the
 * result by the texts it shows, the film it saves and the messages it sends. The tests share one
 * stage, page and song, which are made before the first. The second test goes on from the film
 * that the first leaves open, so these two depend on their order. The third lays an editor of its
 * own into the page and feeds it by hand; the fourth opens another film.
 */
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Song } from '../../common/films/songs.ts';
import { makeSong } from '../../scripts/sample/song.ts';
import { scanOf, smallContract } from '../support/film.ts';
import { openFilm, savedFilm } from '../support/open-film.ts';
import { bundleForPage } from '../support/page-bundle.ts';
import type {} from '../support/sections-page.tsx';
import { type Stage, setStage, signIn, until } from './harness.ts';

const SECONDS = 48;

let stage: Stage;
let page: Page;
let song: Song;

beforeAll(async () => {
  stage = await setStage();
  const [app, path] = await Promise.all([
    stage.launch(),
    makeSong(stage.folder, 'First dance.mp3', { bpm: 120, seconds: SECONDS }),
  ]);
  page = app.page;
  await page.setViewportSize({ width: 1440, height: 900 });
  await signIn(stage, page, 'editor@example.com');
  // The application measures the song itself, since an encoded file need not last exactly as long
  // as was asked. Without an answer the duration is 0; trimEnd takes the same figure, so the song
  // starts untrimmed.
  const asked = await page.evaluate((path) => window.desktopBridge?.probeDurations([path]), path);
  const duration = asked?.durationsByPath[path] ?? 0;
  song = {
    ...{ path, name: 'First dance', duration, trimStart: 0, trimEnd: duration },
    ...{ startTime: 0, fadeIn: 0, fadeOut: 0, volume: 1 },
  };
});
afterAll(() => stage.remove());

const button = (name: string) => page.getByRole('button', { name, exact: true });
const segments = () => page.getByRole('group', { name: /Drag to reorder/ });
const names = () => segments().locator('b').allTextContents();
const spans = () => segments().locator('span').allTextContents();
/**
 * Answers the first reading that differs from the one given; null makes the wait go on. It tells
 * that something changed, not that the change is right, so callers compare what comes back.
 */
const changed = async (before: string[], read: () => Promise<string[]> = spans) =>
  until(async () => {
    const now = await read();
    return now.join() === before.join() ? null : now;
  }, 'a change of the sections');

const drag = async (held: Locator, pixels: number, whileHeld = async () => {}) => {
  const box = await held.boundingBox();
  if (!box) throw new Error('Nothing to drag');
  // Holds at most 40 pixels from the left edge: a box 300 wide is held at 40, one 10 wide at its
  // middle, 5.
  const [x, y] = [box.x + Math.min(box.width / 2, 40), box.y + box.height / 2];
  await page.mouse.move(x, y);
  await page.mouse.down();
  // Twenty small moves, as a hand makes them: 70 pixels go in steps of 3.5, and the last lands
  // exactly on the full distance. A negative distance goes left.
  for (let step = 1; step <= 20; step++) await page.mouse.move(x + (pixels * step) / 20, y);
  await whileHeld();
  await page.mouse.up();
};

test('the story is laid over a real song, shaped by hand, and taken back', async () => {
  const files = [{ path: '/clips/a.mp4', name: 'a.mp4', duration: 8 }];
  await openFilm(page, {
    projectId: 'proj_1',
    songs: [song],
    files,
    stepIndex: 2,
    stepOrderVersion: 1,
  });
  await button('Continue').waitFor();
  expect(await names()).toEqual(['Preparation', 'Outdoor', 'Reception', 'Ceremony', 'Party']);
  await page.locator('[data-song-play]:enabled').waitFor();

  const laidOut = await spans();
  const divider = page.getByTitle('Drag — snaps to transitions').nth(1);
  await drag(divider, 70);
  const shaped = await changed(laidOut);
  await page.keyboard.press('Control+z');
  expect(await changed(shaped)).toEqual(laidOut);
  await page.keyboard.press('Control+Shift+z');
  expect(await changed(laidOut)).toEqual(shaped);

  await segments().nth(0).focus();
  await page.keyboard.press('Alt+ArrowRight');
  // The keyboard has to stay with the moved section: the second press takes Preparation on from
  // second place to third. The order after one press is therefore the one to wait past.
  await page.keyboard.press('Alt+ArrowRight');
  expect(
    await changed(['Outdoor', 'Preparation', 'Reception', 'Ceremony', 'Party'], names),
  ).toEqual(['Outdoor', 'Reception', 'Preparation', 'Ceremony', 'Party']);
  await drag(segments().nth(2), -600);
  await until(async () => (await names())[0] === 'Preparation', 'the section at its old place');

  await button('Add section').click();
  await page.getByRole('button', { name: /^New section/ }).click();
  await page.keyboard.type(' Family photos ');
  await page.keyboard.press('Enter');
  await until(async () => (await names()).at(-1) === 'Family photos', 'the new section');
  await segments().last().getByRole('button', { name: 'Remove section' }).click();
  await until(async () => (await names()).length === 5, 'the section to go');
});

test('with its cuts known, a boundary lands between two of them', async () => {
  await button('Continue').click();
  const contract = await until(
    async () => (await savedFilm(page)).preflightContract,
    'the cut map',
  );
  await page.getByRole('button', { name: /Sections$/ }).click();
  await page.locator('[data-song-play]:enabled').waitFor();
  const before = await spans();
  const divider = page.getByTitle('Drag — snaps to transitions').nth(2);
  await drag(divider, 90);
  const dragged = await changed(before);
  await divider.press('ArrowRight');
  await changed(dragged);
  const film = await until(async () => {
    const saved = await savedFilm(page);
    const cut = saved.sections?.[2]?.end;
    return cut === contract.content_sections[2]?.requested_end ? null : saved;
  }, 'the boundary to be saved');
  // A slot starts where a cut falls: with starts 0, 1 and 2 an end of 1 would pass and 1.5 would
  // not.
  const joins = contract.slots.map(({ start }) => start);
  expect(joins).toContain(film.sections?.[2]?.end);
  expect(film.preflightContract?.slots).toHaveLength(contract.slots.length);
});

test('a song is trimmed and faded where it is heard', async () => {
  const layEditor = await bundleForPage('sections-page.tsx');
  await layEditor(page);
  // Out of sight the film's own editor leaves the keys to this one.
  await page.evaluate(() => document.getElementById('root')?.setAttribute('hidden', ''));
  const sections = [0, 1, 2].map((index) => ({
    ...{ id: `custom_${index}`, label: `Part ${index + 1}` },
    ...{ start: index * 16, end: index * 16 + 16 },
  }));
  const segments = [{ start: 0, end: SECONDS, label: 'all' }];
  const analysis = {
    bpm: 120,
    beats: [],
    downbeats: [],
    segments,
    multi_song: false,
    music_regions: [],
  };
  await page.evaluate((shown) => window.chapter.show(shown), {
    song: { ...song, duration: SECONDS, trimEnd: SECONDS },
    sections,
    analysis,
  });
  const stage = page.locator('#chapter');
  const handle = (name: string) => stage.getByRole('slider', { name, exact: true });
  // Taking the messages also empties the list, so a check sees what was told since the one before.
  const told = () => page.evaluate(() => window.chapter.takeTold());
  const times = () => stage.getByRole('group').locator('span').allTextContents();
  await stage.locator('[data-song-play]:enabled').waitFor();

  // To the end of the second part: there the edge snaps.
  const width = (await stage.locator('canvas').boundingBox())?.width ?? 0;
  // Five pixels short of 16 seconds: on a canvas of 960 pixels the edge is let go at 32.25, and
  // snapping must make it 32.00. The last part has to vanish while the mouse is still down.
  await drag(handle('Trim end'), -(width * 16) / SECONDS + 5, async () => {
    await until(async () => (await times()).length === 2, 'the last part to go');
  });
  expect(await told()).toEqual(['trim 0.00-32.00']);
  await page.keyboard.down('Shift');
  // With Shift the handle moves a tenth as far: a drag worth 40 seconds puts the start at 4.
  await drag(handle('Trim start'), (width * 40) / SECONDS);
  await page.keyboard.up('Shift');
  expect(await told()).toEqual(['trim 4.00-32.00']);
  // Times count from the trimmed start: the part from 4 to 16 shows as 0:00–0:12, that from 16 to
  // 32 as 0:12–0:28.
  expect(await times()).toEqual(['0:00–0:12', '0:12–0:28']);

  // The fades meet, but never pass each other.
  await handle('Fade out').focus();
  for (let press = 0; press < 4; press++) await page.keyboard.press('ArrowLeft');
  await drag(handle('Fade in'), width);
  // Four presses give 2 seconds of fade-out. Of the 28 seconds that are heard 26 remain, and there
  // the fade-in stops although it was dragged across the whole width.
  expect((await told()).slice(-2)).toEqual(['fades 0.00 2.00', 'fades 26.00 2.00']);
  await handle('Fade in').dblclick();
  expect((await told()).at(-1)).toBe('fades 0.00 2.00');

  const audio = stage.locator('audio');
  const heard = () =>
    audio.evaluate(({ paused, currentTime, volume }: HTMLAudioElement) => ({
      ...{ paused, currentTime, volume },
    }));
  await page.keyboard.press('Space');
  await until(async () => (await heard()).currentTime > 4.1, 'the song to begin at its trim');
  expect((await heard()).volume).toBe(1);
  const wave = await stage.locator('canvas').boundingBox();
  // 30.5 seconds lies in the fade-out, which runs from 30 to the trim at 32; from there the volume
  // sinks and the song soon stops.
  await page.mouse.click((wave?.x ?? 0) + (width * 30.5) / SECONDS, (wave?.y ?? 0) + 90);
  await until(async () => (await heard()).volume < 0.6, 'the song to fade');
  await until(async () => (await heard()).paused, 'the song to end at its trim');
  expect((await heard()).currentTime).toBeLessThan(33);
});

test('a film of one section that lacks clips leads to its music: no other section takes time from it', async () => {
  const files = [{ path: '/clips/a.mp4', name: 'a.mp4', duration: 2, tag: 'party' }];
  await openFilm(page, {
    ...{ projectId: 'proj_2', songs: [song], files, stepIndex: 3, stepOrderVersion: 1 },
    sections: [{ id: 'party', label: 'Party', start: 0, end: SECONDS }],
    ...{ preflightContract: smallContract(), dupScan: scanOf(files) },
    capacityWarningRevealed: true,
  });
  await page.getByText('Party needs 1 more moment, or shorten the music here.').waitFor();
  await button('here').click();
  await button('Replace').waitFor();
});

/*
 * Opens one large film and works on its board in five ways: moving, scrubbing, playing, folding
 * and grading. Each is done once unmeasured, so that what happens the first time only is not
 * counted, and then again under ownPageTask, whose answer must stay below 50. All share one page
 * and run in this order, so each has to leave the board fit for its own repetition and for the
 * next.
 */
import { basename } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { BoardRow } from '../../common/films/review.ts';
import { type Stage, until } from '../app/harness.ts';
import { openFilm } from '../support/open-film.ts';
import { ownPageTask } from '../support/page-tasks.ts';
import { openForShortShots, shortShotsFilm, withRound } from '../support/short-shots.ts';

let stage: Stage;
let page: Page;
let clips: string[];
let song: string;

beforeAll(async () => {
  ({ stage, page, clips, song } = await openForShortShots());
});
afterAll(() => stage.remove());

const button = (name: string) => page.getByRole('button', { name, exact: true });

test('a board of 120 shots and 300 reserves is moved without a stutter', async () => {
  const film = shortShotsFilm('large', { clips, song, counts: { outdoor: 60, party: 60 } });
  // Goes round the clips and starts 0.1 later in each round, so no two reserves are the same
  // moment: with 10 clips, number 23 is the fourth clip from 0.25.
  const reserves = Array.from({ length: 300 }, (_, index) => {
    const file = basename(clips[index % clips.length] ?? '');
    // The film's own moments would not be shown beside it as well.
    const start = 0.05 + 0.1 * Math.floor(index / clips.length);
    const row: BoardRow = { key: `reserve ${index}`, file, section_id: 'outdoor', start };
    return { row: { ...row, section_rank: 1000 + index, end: start + 2 }, forPrimary: null };
  });
  await openFilm(page, withRound(film, { reserveShelves: { outdoor: reserves } }));
  await button('Open outdoor').click();
  await page.getByTitle('Reserves for this section').click();
  // These are the 60 outdoor shots and the 300 reserves; the party's shots belong to another
  // section.
  await until(async () => (await page.locator('.vel-boardtile').count()) === 360, 'all tiles');

  // The way ends where it began, with the tiles in sight.
  const wander = async () => {
    await page.mouse.move(300, 500);
    // Steps to the left and right alternate, and 15 down are followed by 15 up, so the sum is zero
    // both ways.
    for (let step = 0; step < 30; step++)
      await page.mouse.wheel(step % 2 ? 40 : -40, step < 15 ? 50 : -50);
    // Has to be released afterwards, or the later presses would count as made with Control.
    await page.keyboard.down('Control');
    for (let step = 0; step < 20; step++) await page.mouse.wheel(0, step < 10 ? 12 : -12);
    await page.keyboard.up('Control');
  };
  await wander();
  expect(await ownPageTask(page, wander)).toBeLessThan(50);

  const tiles = page.locator('.vel-boardtile');
  const scrub = async () => {
    for (const place of [8, 9, 10, 11]) {
      const { x, y, width } = (await tiles.nth(place).boundingBox()) ?? { x: 0, y: 0, width: 0 };
      // Crosses the tile in twelfths without touching its edges: at a width of 120 from 10 to 110.
      for (let step = 1; step < 12; step++) await page.mouse.move(x + (width * step) / 12, y + 9);
    }
  };
  await scrub();
  expect(await ownPageTask(page, scrub)).toBeLessThan(50);

  // The second press stops what the first began, so the repetition starts from rest.
  const play = async () => {
    await page.keyboard.press('Space');
    await page.waitForTimeout(1500);
    await page.keyboard.press('Space');
  };
  await play();
  expect(await ownPageTask(page, play)).toBeLessThan(50);

  // To find a bar by its name among so many tiles takes the driver itself too long.
  const press = (bar: Locator) => bar.evaluate((element: HTMLElement) => element.click());
  const bar = page.locator('.vel-clusterbar').first();
  // Closes the section and opens it again. Both counts are waited for, so the work of drawing all
  // tiles falls within the measured time.
  const collapse = async () => {
    await press(bar);
    await until(async () => (await tiles.count()) === 0, 'the closed section');
    await press(bar);
    await until(async () => (await tiles.count()) === 360, 'all tiles again');
  };
  await collapse();
  expect(await ownPageTask(page, collapse)).toBeLessThan(50);

  await button('Color').click();
  const exposure = page.getByRole('slider', { name: 'Exposure' });
  const grade = async () => {
    const { x, y, width } = (await exposure.boundingBox()) ?? { x: 0, y: 0, width: 0 };
    await page.mouse.move(x + width / 2, y + 8);
    await page.mouse.down();
    // The mouse moves one pixel at a time, so the grade changes in many small steps while the
    // button is held.
    for (let step = 0; step < 30; step++) await page.mouse.move(x + width / 2 + step, y + 8);
    await page.mouse.up();
  };
  await grade();
  expect(await ownPageTask(page, grade)).toBeLessThan(50);
});

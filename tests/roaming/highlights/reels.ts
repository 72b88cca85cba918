/*
 * Saves a reel project of the first couple’s clips, and later opens it, changes its picks and
 * exports it again. The saved project must be there before the action runs, since that finds it by
 * way of the project list. After the export, the colours in the video are read back as clip
 * numbers and compared with the order shown on the tiles. The action ends in the film that was
 * open, where the next one goes on.
 */
import { strict as assert } from 'node:assert';
import { statSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { Locator } from 'playwright-core';
import type { ReelProject } from '../../../common/projects/reel-project.ts';
import { readColourShots } from '../../../scripts/sample/colour-clips.ts';
import type { Desk } from '../desk.ts';
import type { Action } from '../engine.ts';
import { CLIPS, COUPLES, hasBoard, type Known, openFilm, SONG_NAMES } from './film.ts';

/** The first couple has a reel, which is found among the projects and made anew of other shots. */

export const [COUPLE = ''] = COUPLES;
/**
 * Serves twice: so many clips are picked in the saved reel, and the action doesn’t go below that
 * number.
 */
const FEWEST_PICKS = 5;

export const keepReel = async (desk: Desk): Promise<void> => {
  const clips = Array.from({ length: CLIPS }, (_, at) => {
    const name = `C${String(at + 1).padStart(2, '0')}.mp4`;
    const path = join(desk.drive, COUPLE, name);
    const { size: bytes } = statSync(path);
    return { id: `rc${at + 1}`, path, name, duration: null, bytes, expanded: false };
  });
  const picked = clips.slice(0, FEWEST_PICKS).map(({ id }) => id);
  const songPath = join(desk.drive, COUPLE, SONG_NAMES[0] ?? '');
  const project: ReelProject = {
    ...{ type: 'reel', name: `Reel of ${COUPLE}`, savedAt: Date.now() },
    reel: { clips, picked, length: 30, songPath, songStart: 0 },
  };
  await desk.page.evaluate((reel) => window.desktopBridge?.saveProject('reel_0', reel), project);
};

/** Answers its clips. */
export const openReel = async ({ page, button }: Desk): Promise<Locator> => {
  await button('Projects').first().click();
  await button('All projects').click();
  await page.getByRole('tab', { name: 'Reels' }).click();
  await page.getByTitle('Open project').click();
  const tiles = page.locator('.reel-tile');
  // The last tile stands for them all: callers count the tiles at once, and a count doesn’t wait.
  await tiles.nth(CLIPS - 1).waitFor();
  return tiles;
};

export const reelActions: Action<Known>[] = [
  {
    name: 'Make the reel anew',
    often: 0.25,
    isPossible: hasBoard,
    act: async (world, { below, of }) => {
      const { desk, open } = world;
      const { page, button } = desk;
      const tiles = await openReel(desk);
      const free = page.locator('.reel-tile[aria-pressed=false]');
      // At five picks, `CLIPS - 5` tiles are free and one of those is clicked, which makes six.
      // From six on, a picked tile may be clicked as well, which takes it out.
      const isLeast = (await free.count()) >= CLIPS - FEWEST_PICKS;
      const other = isLeast ? free : tiles;
      await other.nth(below(await other.count())).click();
      const places = await tiles.evaluateAll((all) =>
        all.map((tile) => Number(tile.querySelector('b')?.textContent)),
      );
      // Turns the numbers on the tiles into clips in playing order: 2, none, 1 gives the clips 2
      // and 0. A tile without a number yields 0 or NaN, and neither is above 0.
      const picks = places
        .flatMap((place, clip) => (place > 0 ? { place, clip } : []))
        .sort((a, b) => a.place - b.place)
        .map(({ clip }) => clip);

      const start = of([0, 12, 15]);
      await page.getByLabel('from').fill(`${start}`);
      const advice = await page.locator('.reels-note').innerText();
      // With a start at 0 there is nothing earlier to advise.
      assert(start > 0 || !/earlier/.test(advice), `It begins with the song: ${advice}`);

      await button('Generate Reel').click();
      await button('OK').click();
      await page.getByText('Export complete').waitFor();
      const told = await page.getByText(/\.mp4 · /).innerText();
      await button('Back to your picks').click();
      const address = await page.getByLabel('Your reel').locator('video').getAttribute('src');
      const path = decodeURIComponent(new URL(address ?? '').pathname);
      assert(told.startsWith(`${basename(path)} `), `“${told}” is ${path}`);
      const shots = (await readColourShots(path)).map(({ clip }) => clip).slice(0, picks.length);
      // The reel may hold fewer shots than there are picks. Then as many of the first picks are
      // compared, in their order.
      assert.deepEqual(shots, picks.slice(0, shots.length));
      await button('Highlights').click();
      await openFilm(world, open);
      return `Made the reel of clips ${picks.map((clip) => clip + 1)} from ${start} s: ${advice}`;
    },
  },
];

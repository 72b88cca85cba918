/*
 * Makes a reel out of the clips of two works, clicked in a random order, and checks in the
 * exported film that the shots follow that order. The drawn order in `picks` drives both the
 * clicks and the expected colours. The page is switched to the reel product first and back to the
 * other one before the reel is deleted. Nothing is noted in `works`, so the reel must be gone at
 * the end.
 */
import { strict as assert } from 'node:assert';
import { readdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import { readColourShots } from '../../../scripts/sample/colour-clips.ts';
import type { Desk } from '../desk.ts';
import type { Action } from '../engine.ts';
import { answer, CLIPS, type Known, showView, type Work } from './works.ts';

/** The reels stand in no menu yet: who has found them comes back to them. */
const showProduct = async ({ page }: Desk, product: 'reel' | 'veloran'): Promise<void> => {
  await page.evaluate((name) => {
    localStorage.setItem('tovix.productMode.v1', name);
    // Else the page would go on with the film that is open.
    sessionStorage.setItem('tovix.resume.product.v1', name);
  }, product);
  await page.reload();
};

export const reelActions: Action<Known>[] = [
  {
    name: 'Pick shots for a reel, and delete it',
    often: 0.5,
    // The clips of one are too few.
    isPossible: ({ works }) => works.length > 1,
    act: async ({ desk, works }, chance) => {
      const { page, button, stage } = desk;
      const first = chance.of(works);
      const both = [first, chance.of(works.filter((work) => work !== first))];
      const filesOf = ({ id }: Work, type: string) => {
        const folder = join(desk.drive, id);
        const names = readdirSync(folder).filter((name) => name.endsWith(type));
        return names.sort().map((name) => join(folder, name));
      };
      const clips = both.flatMap((work) => filesOf(work, '.mp4'));
      await showProduct(desk, 'reel');
      stage.choose(...clips);
      await page.getByText('Drop clips here — or click to add').click();
      const tiles = page.locator('.reel-tile');
      // Tiles count from 0, so the last one stands only once there are as many as clips; picking
      // sooner could miss some.
      await tiles.nth(clips.length - 1).waitFor();
      stage.choose(...filesOf(first, '.wav').slice(0, 1));
      await button('Choose song').click();
      const left = clips.map((_clip, place) => place);
      // Each draw takes its place out of `left`, so no clip is picked twice: of [0, 1, 2], draws
      // of 1, 1, 0 give 1, 2, 0.
      const picks = clips.map(() => left.splice(chance.below(left.length), 1)[0] ?? 0);
      for (const pick of picks) await tiles.nth(pick).click();
      await button('Generate Reel').click();
      await button('OK').click();

      await page.getByText('Export complete').waitFor();
      const told = await page.getByText(/^Reel · .+\.mp4/).innerText();
      await button('Back to your picks').click();
      const address = await page.getByLabel('Your reel').locator('video').getAttribute('src');
      const film = decodeURIComponent(new URL(address ?? '').pathname);
      const shots = await readColourShots(film);
      // Clip numbers in the order of the tiles: works starting at 4 and 12 give 4 to 7, then 12 to
      // 15, so pick 5 is clip 13. This needs the sorted file names to follow the clip numbers.
      const colours = both.flatMap(({ firstClip }) =>
        Array.from({ length: CLIPS }, (_, place) => firstClip + place),
      );
      assert.deepEqual(
        shots.map(({ clip }) => clip),
        picks.map((pick) => colours[pick]),
        'The shots of the reel',
      );
      assert.ok(told.includes(basename(film)), `${told} lies there as ${basename(film)}`);

      await showProduct(desk, 'veloran');
      await showView(desk, 'Projects');
      await page.getByRole('tab', { name: 'Reels' }).click();
      // Playwright refuses to click when several elements match, so a reel left behind would fail
      // here.
      await page.getByTitle('Remove project').click();
      await answer(desk, true);
      return `Picked a reel of ${both.map(({ tag }) => tag).join(' and ')}, and deleted it`;
    },
  },
];

import { strict as assert } from 'node:assert';
import { join } from 'node:path';
import { readColourShots } from '../../../scripts/sample/colour-clips.ts';
import type { Action } from '../engine.ts';
import type { Known } from './movies.ts';
import { comeBack, isOnScreen, look, openOf, pills } from './page.ts';

/** The chapters' films as they are played above the cards. */
export const monitorActions: Action<Known>[] = [
  {
    name: 'Watch a chapter',
    isPossible: async (world) => (await isOnScreen(world)) && (await pills(world)).includes('Done'),
    act: async (world, { of }) => {
      const { page, stage, until } = world.desk;
      const movie = openOf(world);
      const places = (await pills(world)).flatMap((pill, place) => (pill === 'Done' ? place : []));
      const dock = page.getByRole('complementary', { name: 'Chapters' });
      const tiles = dock.locator('.vel-dockround');
      const tile = tiles.nth(of(places));
      const monitor = page.locator('.vel-boardviewerbody');
      await comeBack(world);
      await tile.click();
      // It was open with this chapter.
      if (!(await monitor.isVisible())) await tile.click();
      await page.locator('.vel-viewerfoot').getByRole('button', { name: 'Play' }).click();
      const time = page.locator('.vel-viewerfoot time');
      await until(async () => !(await time.innerText()).startsWith('0:00'), 'a chapter to play');
      const picture = join(stage.folder, 'watched.png');
      await monitor.screenshot({ path: picture });
      // Another one may have been finished meanwhile: it takes the place of one that stands still.
      const place = await tiles.evaluateAll((all) =>
        all.findIndex(({ classList }) => classList.contains('is-active')),
      );
      const name = (await look(world))[place]?.name ?? '';
      const [seen] = await readColourShots(picture);
      assert.ok(movie.colours[name]?.includes(seen?.clip ?? -1), `${name} shows ${seen?.clip}`);
      await dock.getByRole('button', { name: 'Monitor' }).click();
      return `${movie.name}: watched ${name}`;
    },
  },
];

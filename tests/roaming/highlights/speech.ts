import type { Page } from 'playwright-core';
import type { Action } from '../engine.ts';
import {
  isOnBoard,
  type Known,
  RECORDER,
  showBoard,
  showStep,
  songOf,
  type World,
} from './film.ts';

/** What an editor decides about the speeches that a film opens with. */

const isSpoken = async (world: World) => world.open.hasSpeech && (await isOnBoard(world));

const scriptWindow = ({ desk }: World): Promise<Page> =>
  desk.until(async () => {
    const pages = desk.browser.contexts().flatMap((context) => context.pages());
    for (const page of pages) if ((await page.locator('.doc-clip').count()) > 0) return page;
    return null;
  }, 'the script');

export const speechActions: Action<Known>[] = [
  {
    name: 'Choose speech in the script',
    isPossible: isSpoken,
    act: async (world, { below }) => {
      await showStep(world, 'Tag');
      const script = world.desk.button('Script');
      await script.click();
      const clips = (await scriptWindow(world)).locator('.doc-clip');
      const clip = clips.nth(below(await clips.count()));
      const before = await clip.getAttribute('aria-checked');
      await clip.locator('header').click();
      await world.desk.until(
        async () => (await clip.getAttribute('aria-checked')) !== before,
        'the speech to be chosen, or not',
      );
      await script.click();
      await showStep(world, 'Export');
      return `${world.open.couple}: ${before === 'true' ? 'left out' : 'chose'} a speech`;
    },
  },
  {
    name: 'Take a word out of a speech',
    isPossible: isSpoken,
    act: async (world, { below }) => {
      const { page } = world.desk;
      await showBoard(world);
      const speeches = page.locator('[data-docu-kind=speech]');
      const count = await speeches.count();
      if (count === 0) return `${world.open.couple}: has no speech on its board`;
      await speeches.nth(below(count)).dblclick();
      const text = page.getByRole('textbox', { name: 'Words of the clip' });
      await text.press('Home');
      const before = await text.inputValue();
      await text.press('Delete');
      const after = await text.inputValue();
      await page.keyboard.press('Escape');
      await page.getByRole('dialog', { name: 'Edit clip' }).waitFor({ state: 'hidden' });
      return `${world.open.couple}: “${before}” is “${after}” now`;
    },
  },
  {
    name: 'Add or remove the recorder',
    isPossible: isSpoken,
    act: async (world) => {
      const { button, page, stage } = world.desk;
      await showStep(world, 'Footage');
      const remove = button('Remove recording');
      const isThere = await remove.isVisible();
      if (isThere) await remove.click();
      else {
        stage.choose(songOf(world, RECORDER));
        await button('Recorder audio').click();
        await page.locator('.sound-files').getByText(RECORDER).waitFor();
      }
      await showStep(world, 'Export');
      return `${world.open.couple}: ${isThere ? 'removed' : 'added'} the recorder`;
    },
  },
];

/*
 * Walks the keyboard focus through the opened files of one chapter and asserts that nothing lies
 * over a control while it has the focus. `coveredFocus` runs in the page after each key press and
 * gives a sentence or null. The action gathers the sentences and compares the list with an empty
 * one only at the end, so a single failure names all covered controls.
 */
import { strict as assert } from 'node:assert';
import type { Action } from '../engine.ts';
import type { Known, World } from './movies.ts';
import { canExport, cardOf, openOf, setOpen } from './page.ts';
import { showFiles, showFilm } from './remaking.ts';

/** What has the focus and lies under something that stays there; null: it can be seen. */
const coveredFocus = ({ desk }: World): Promise<string | null> =>
  desk.page.evaluate(() => {
    const own = document.activeElement;
    if (!own) return null;
    const { x, y, width, height } = own.getBoundingClientRect();
    // The probe is the horizontal middle, at most 10 px below the top edge: a control 200 px high
    // is tested 10 px down, not at its centre. Outside the viewport `elementFromPoint` gives null,
    // which counts as not covered.
    const seen = document.elementFromPoint(x + width / 2, y + Math.min(height / 2, 10));
    if (!seen || own.contains(seen) || seen.contains(own) || seen.closest('.toast-stack'))
      return null;
    return `“${own.getAttribute('aria-label') ?? own.textContent}” lies under “${seen.textContent || seen.outerHTML}”`;
  });

/** Chapters for which nobody reaches for the mouse. */
export const keyboardActions: Action<Known>[] = [
  {
    name: 'Go through the files of a finished chapter with the Tab key',
    often: 0.5,
    isPossible: canExport,
    act: async (world, { of }) => {
      const { page } = world.desk;
      const { chapters, name: couple } = openOf(world);
      const { name } = of(chapters);
      const card = cardOf(world, name);
      await showFiles(card);
      await card.locator('.hm-caret').focus();
      const isInside = () => card.evaluate((own) => own.contains(document.activeElement));
      const covered: string[] = [];
      let count = 0;
      // Tab goes on until the focus has left the card; Shift+Tab then enters it again from behind
      // and leaves it at the front. The card is asked after the press, so the control just outside
      // is looked at and counted too.
      for (const key of ['Tab', 'Shift+Tab'])
        do {
          await page.keyboard.press(key);
          count += 1;
          const told = await coveredFocus(world);
          if (told) covered.push(told);
        } while (await isInside());
      assert.deepEqual(covered, [], `What is reached in ${name}`);
      await showFilm(card);
      await setOpen(card, false);
      return `${couple}: went through ${count} controls of ${name}`;
    },
  },
];

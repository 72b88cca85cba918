/*
 * Steps for tests that work the song page through a real browser page. openSongs leads from the
 * list of projects to a film with its songs added; middleOf finds the point at which drag can then
 * take hold of something.
 */
import type { Page } from 'playwright-core';
import type { Stage } from '../app/harness.ts';

export const isReady = (page: Page) =>
  page.getByRole('button', { name: 'Continue' }).and(page.locator(':enabled')).waitFor();

/** A new film with these songs. */
export const openSongs = async (
  { choose }: Pick<Stage, 'choose'>,
  page: Page,
  ...songs: string[]
): Promise<void> => {
  const startNew = page.getByRole('button', { name: 'New project' });
  await startNew.click();
  // The dialog has a button of the same name, so the same locator is looked up again inside it.
  await page.getByRole('dialog').and(page.locator(':visible')).locator(startNew).click();
  await page.getByText('Add the music').waitFor();
  for (const [index, song] of songs.entries()) {
    if (index === 1) await page.getByRole('button', { name: 'Second song' }).click();
    // The file is chosen before the click that asks for it. Waiting for the song's number
    // afterwards keeps the next one from starting too early.
    choose(song);
    await page.getByText('Drop your song here').first().click();
    await page.getByText(`SONG ${index + 1}`).waitFor();
  }
};

export const drag = async (page: Page, [x, y]: [number, number], right: number, down = 0) => {
  await page.mouse.move(x, y);
  await page.mouse.down();
  // The last two arguments are distances, not a target. Twenty steps send moves along the way, as
  // a hand would, instead of one jump.
  await page.mouse.move(x + right, y + down, { steps: 20 });
  await page.mouse.up();
};

export const middleOf = async (
  page: Page,
  selector: string,
  place = 0,
): Promise<[number, number]> => {
  // The box is null for an element that is not visible, which fails here by name and not later as
  // a drag from nowhere.
  const box = await page.locator(selector).nth(place).boundingBox();
  if (!box) throw new Error(`Nothing to be seen of ${selector}`);
  return [box.x + box.width / 2, box.y + box.height / 2];
};

import type { Locator, Page } from 'playwright-core';
import type { Stage } from '../app/harness.ts';
import { patienceMs } from './patience.ts';

interface Media {
  /** Two. */
  songs: string[];
  clips: string[];
}

/** By their text alone: to look for roles among many clips would be a page's longest task. */
export const buttonsOf = (page: Page) => (text: RegExp) =>
  page.locator('button', { hasText: text });

/** From an empty film to its tagged clips, with as few clicks as a user needs; answers how many. */
export const walkToTags = async (
  { choose }: Pick<Stage, 'choose'>,
  page: Page,
  { songs: [first = '', second = ''], clips }: Media,
): Promise<number> => {
  let clicks = 0;
  const click = async (target: Locator) => {
    await target.click();
    clicks += 1;
  };
  const button = (name: RegExp) => page.getByRole('button', { name });
  const plainButton = buttonsOf(page);

  choose(first);
  await click(button(/Drop your song/));
  await button(/Replace/)
    .first()
    .waitFor();
  await click(button(/second lane/));
  choose(second);
  await click(button(/Drop your song/));
  await button(/Replace/)
    .nth(1)
    .waitFor();
  await click(plainButton(/^Continue$/));
  choose(...clips);
  await click(button(/Add footage/));
  await click(plainButton(/^Continue$/));
  await plainButton(/^Add section$/).waitFor();
  await click(plainButton(/^Continue$/));
  return clicks;
};

/**
 * Clips that have their tags say that the footage was looked at: pressed before, Generate only begins
 * that.
 */
export const generateFilm = async (page: Page, timeout = patienceMs()): Promise<void> => {
  const button = buttonsOf(page);
  await button(/^Clear all$/).waitFor({ timeout });
  await button(/^Generate$/).click({ timeout });
};

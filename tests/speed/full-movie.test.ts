/*
 * Builds a large movie project from made camera cards, saves it through the page's bridge and
 * measures how long the page is held up when it is opened and when a chapter is changed. The
 * project must be saved after signing in and before the reload, and the test then works on the
 * page as the setup left it. Both measured actions end with a fixed wait, so that work which
 * follows from them is counted too.
 */
import { basename, join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { FootageFile } from '../../common/films/footage.ts';
import type { FullMovieProject } from '../../common/projects/full-movie-project.ts';
import { type Stage, setStage, signIn, until } from '../app/harness.ts';
import { makeCards } from '../support/camera-cards.ts';
import { ownPageTask } from '../support/page-tasks.ts';

const CHAPTERS = 12;
const CLIPS = 2000;

let stage: Stage;
let page: Page;

/** A montage of each card's clips. */
const movieOf = (clips: string[]): FullMovieProject => {
  // Rounded up so that no clip is left over: 2000 / 12 gives 167, so the first eleven chapters
  // take 1837 clips and the last one the remaining 163.
  const each = Math.ceil(CLIPS / CHAPTERS);
  const chapters = Array.from({ length: CHAPTERS }, (_, index) => {
    const [id, name] = [`part${index}`, `Part ${index + 1}`];
    const section = { id: `custom_${id}`, label: name, color: '#88aa77', start: 0, end: 1 };
    // Each file carries its section's id as its tag, which is what ties the two together, here and
    // in the library below.
    const files = clips.slice(index * each, (index + 1) * each).map(
      (path): FootageFile => ({
        ...{ path, name: basename(path), duration: 1, tag: section.id, taggedAt: 1 },
      }),
    );
    return { id, name, engine: null, explicitMode: true, flow: { files, sections: [section] } };
  });
  const files = chapters.flatMap(({ flow }) => flow.files);
  const sections = chapters.flatMap(({ flow }) => flow.sections);
  return { type: 'zaze', name: 'Day', zaze: { chapters, projectLibrary: { files, sections } } };
};

beforeAll(async () => {
  stage = await setStage();
  // Not awaited yet: the 8 cards of 250 clips are made while the application starts, and movieOf
  // waits for them below.
  const cards = makeCards(join(stage.folder, 'day'), 8, CLIPS / 8);
  ({ page } = await stage.launch());
  await signIn(stage, page, 'editor@example.com');
  const movie = movieOf(await cards);
  await page.evaluate((movie) => window.desktopBridge?.saveProject('zaze_day', movie), movie);
  await page.reload();
  await page.getByRole('button', { name: 'Full movie' }).click();
});
afterAll(() => stage.remove());

test('a full movie of 12 chapters and 2,000 clips is opened and changed without a stutter', async () => {
  const cards = page.locator('.hm-card');
  const open = async () => {
    await page.getByRole('button', { name: 'Show projects' }).click();
    await page.getByRole('button', { name: /^Open project/ }).click();
    // The count must reach exactly 12, so the measurement cannot end with chapters still to come.
    await until(async () => (await cards.count()) === CHAPTERS, 'all chapters');
    // Its chapters begin one after the other, and it is saved.
    await page.waitForTimeout(1500);
  };
  expect(await ownPageTask(page, open)).toBeLessThan(50);

  const change = async () => {
    const first = cards.first();
    await first.locator('.hm-caret').click();
    // A clip has to be there before the caret is clicked again, or the chapter's clips might never
    // be drawn within the measurement.
    await first.locator('[data-path]').first().waitFor();
    await first.locator('.hm-caret').click();
    await first.getByRole('button', { name: /^Reorder/ }).press('Alt+ArrowDown');
    await page.waitForTimeout(700);
  };
  expect(await ownPageTask(page, change)).toBeLessThan(50);
});

/*
 * Tests the clip pool in two surroundings. The first three tests lay bare pools into the page with
 * addPools and read their state through window.pools; the last one works on a saved film in the
 * application's own page. All share one page and one session, so each of the first three reloads
 * before it lays its pools.
 */
import { rename } from 'node:fs/promises';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeSong } from '../../scripts/sample/song.ts';
import { makeCards } from '../support/camera-cards.ts';
import { makeNumberedClip } from '../support/clips.ts';
import { openFilm, savedFilm } from '../support/open-film.ts';
import { bundleForPage } from '../support/page-bundle.ts';
import type {} from '../support/pool-page.tsx';
import { type Stage, setStage, signIn, until } from './harness.ts';

/**
 * The ids are the labels in lower case, and they are what a tagged file carries: "Outdoor" becomes
 * "outdoor".
 */
const SECTIONS = ['Outdoor', 'Ceremony', 'Party'].map((label) => ({
  id: label.toLowerCase(),
  label,
}));

let stage: Stage;
let page: Page;
/** Puts pools over lists of their own into a page. */
let addPools: (page: Page) => Promise<void>;

beforeAll(async () => {
  stage = await setStage();
  const [app, lay] = await Promise.all([stage.launch(), bundleForPage('pool-page.tsx')]);
  page = app.page;
  addPools = lay;
  // A fixed size settles how many cards fit into sight, and cards far below are not drawn.
  await page.setViewportSize({ width: 1024, height: 680 });
  await signIn(stage, page, 'editor@example.com');
});
afterAll(() => stage.remove());

const filesOf = (paths: string[]) =>
  paths.map((path) => ({ path, name: path.split('/').at(-1) ?? '' }));

/**
 * Pool a unless another selector is given; the last test passes the application's own page.
 */
const cards = (pool = '#a') => page.locator(`${pool} .mp-card`);
const counts = () => page.locator('.mp-actions output').first().textContent();

test('pools side by side keep apart, and the first with a step to take back takes it', async () => {
  const paths = await makeCards(join(stage.folder, 'two'), 2, 5);
  await page.reload();
  await addPools(page);
  await page.evaluate(
    ([sections, one, other]) =>
      window.pools.show({ a: { sections, files: one }, b: { sections, files: other } }),
    [SECTIONS, filesOf(paths.slice(0, 5)), filesOf(paths.slice(5))] as const,
  );
  // One string for each pool, with a dash for an untagged clip, so that place and tag are compared
  // together.
  const tags = async () =>
    page.evaluate(() =>
      ['a', 'b'].map((name) =>
        window.pools
          .host(name)
          ?.files.map(({ tag }) => tag ?? '-')
          .join(' '),
      ),
    );
  await cards('#b').nth(1).click();
  // This click in a falls between two in b. The range that follows must still start at b's own
  // clip 1 and reach 3, instead of starting from the clip clicked here.
  await cards('#a').nth(2).click();
  await cards('#b')
    .nth(3)
    .click({ modifiers: ['Shift'] });
  expect(await tags()).toEqual(['- - outdoor - -', '- outdoor outdoor outdoor -']);
  // The pool where the user was last goes first.
  await page.keyboard.press('Control+z');
  // The whole range was one step: clips 2 and 3 lose their tags together, while clip 1 keeps the
  // one from its own click.
  expect(await tags()).toEqual(['- - outdoor - -', '- outdoor - - -']);
  // A click with Control tags nothing, but makes a the pool used last. The undo therefore takes
  // back the earlier tag on clip 2 of a, and b stays as it is.
  await cards('#a')
    .nth(0)
    .click({ modifiers: ['Control'] });
  await page.keyboard.press('Control+z');
  expect(await tags()).toEqual(['- - - - -', '- outdoor - - -']);

  await cards('#b')
    .nth(0)
    .click({ modifiers: ['Control'] });
  await page.keyboard.press('Delete');
  // Four clips are left. The tagged one moved from place 1 to 0.
  expect((await tags())[1]).toBe('outdoor - - -');
  // The keyboard goes on from the clip that took the removed one's place.
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('Enter');
  expect((await tags())[1]).toBe('outdoor outdoor - -');

  // Whoever opens a section's name types the new one.
  await page.locator('#a').getByText('Party').dblclick();
  // Typed without clearing the field, so the old name must be selected when it opens; otherwise
  // "Party" would remain in the new one.
  await page.keyboard.type('First dance');
  await page.keyboard.press('Enter');
  const names = () =>
    page.evaluate(() => window.pools.host('a')?.sections.map(({ label }) => label));
  expect(await names()).toEqual(['Outdoor', 'Ceremony', 'First dance']);
});

test('clips are there as soon as those above them have gone', async () => {
  await page.reload();
  await addPools(page);
  const above = filesOf(Array.from({ length: 300 }, (_, place) => `/gone/above-${place}.mp4`));
  await page.evaluate(([a, b]) => window.pools.show({ a: { files: a }, b: { files: b } }), [
    above,
    filesOf(['/gone/below.mp4']),
  ] as const);
  await cards().first().waitFor();
  // The start has to be certain: were the lower clip already drawn, its appearance at the end
  // would prove nothing.
  expect(await cards('#b').count()).toBe(0);
  // Nobody scrolls or moves the pointer here, so the lower pool has to notice by itself that it
  // came into sight.
  await page.evaluate(() => window.pools.change('a', { files: [] }));
  await cards('#b').waitFor();
});

test('a card and a moment show the frame under the pointer', async () => {
  // 10 frames a second for 40 seconds make 400 numbered frames, so a frame's number divided by 10
  // is its time.
  const [fps, seconds] = [10, 40];
  const options = { fps, frames: fps * seconds };
  const path = await makeNumberedClip(stage.folder, 'long.mp4', options);
  await page.reload();
  await addPools(page);
  const files = [{ path, name: 'long.mp4', duration: seconds }];
  await page.evaluate(([files]) => window.pools.show({ a: { files } }), [files] as const);

  const pointAt = async (tile: Locator, share: number) => {
    const { x, y, width, height } = (await tile.boundingBox()) ?? expect.fail('no tile');
    // The first move enters the tile at its left edge and the second goes on inside it, so that
    // the tile sees the pointer travel.
    await page.mouse.move(x + 1, y + height / 2);
    await page.mouse.move(x + share * width, y + height / 2);
  };
  const shows = (from: number, to: number) =>
    until(async () => {
      // Null means that no frame is shown yet, and the question is repeated. For 19 to 21 seconds,
      // frames 190 to 210 count.
      const frame = await page.evaluate(() => window.pools.previewedFrame());
      return frame !== null && frame >= from * fps && frame <= to * fps;
    }, `a frame between ${from} and ${to} s`);

  await pointAt(cards().first(), 0.5);
  await shows(19, 21);
  await page.getByTitle('Open as tiles').click();
  const moment = page.getByRole('button', { name: 'long.mp4 0:30' });
  await moment.click();
  await pointAt(moment, 0.5);
  // The middle of the tile that starts at 0:30 shows about 32.5 seconds, so the tile stands for 5
  // seconds and not for the whole clip.
  await shows(32, 33);
  expect(await page.evaluate(() => window.pools.host('a')?.files[0]?.moments)).toEqual([30]);
});

test('tags outlive a reload in the middle, and clips their drive', async () => {
  const paths = await makeCards(join(stage.folder, 'card'), 1, 12);
  const song = await makeSong(stage.folder, 'First dance.mp3', { bpm: 120, seconds: 12 });
  // The clips' paths stand twice in this film, in its files and in the picks of its draft.
  // Relinking has to change both.
  await openFilm(page, {
    projectId: 'proj_pool',
    stepIndex: 3,
    stepOrderVersion: 1,
    songs: [{ path: song, name: 'First dance', duration: 12, trimEnd: 12 }],
    files: filesOf(paths),
    drafts: [{ round: 1, picks: paths.map((file) => ({ file, start: 0, dur: 1 })) }],
    sections: SECTIONS.map((section, index) => ({
      ...section,
      start: index * 4,
      end: index * 4 + 4,
    })),
  });
  const pool = '.tag-page';
  await page.getByRole('button', { name: /^Ceremony/ }).click();
  for (const index of [1, 4, 7]) await cards(pool).nth(index).click();
  // Follows the last click without a pause, so the tags must already be kept by then.
  await openSame();
  await cards(pool).first().waitFor();
  // Gives the places of the tagged clips; an empty list in place of an index vanishes when
  // flattened.
  const tagged = (await savedFilm(page)).files?.flatMap(({ tag }, index) => (tag ? index : []));
  expect(tagged).toEqual([1, 4, 7]);
  expect(await counts()).toBe('3 selected · 12 clips');

  const drive = join(stage.folder, 'card');
  // Moves the folder away under the running application, which has to find out without a reload.
  await rename(drive, `${drive} away`);
  const offline = page.getByText('12 clips are offline.');
  await offline.waitFor();
  // Only the new folder is chosen, and the clips in it must be matched to the old ones.
  stage.choose(join(`${drive} away`, 'Card 1'));
  await page.getByRole('button', { name: 'Relink…' }).click();
  await offline.waitFor({ state: 'hidden' });
  await until(async () => {
    // Clips keep in mind where they lay, for the wedding's other films.
    const paths = (name: string, value: unknown) => (name === 'earlierPaths' ? undefined : value);
    const film = JSON.stringify(await savedFilm(page), paths);
    // The slash matters: the old path without it is also the beginning of the new one, and would
    // be found even after all had changed.
    return film.includes(`${drive} away/`) && !film.includes(`${drive}/`);
  }, 'the new paths everywhere');
  // Relinked clips are still the same clips, so their tags stay.
  expect(await counts()).toBe('3 selected · 12 clips');
});

/** Loads the page again, as a user may at any time. */
const openSame = async () => {
  // Session storage outlives a reload of the same page, so this has to be written before it.
  await page.evaluate(() => sessionStorage.setItem('tovix.resume.product.v1', 'veloran'));
  await page.reload();
};

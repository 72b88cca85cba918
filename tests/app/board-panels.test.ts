/*
 * Drives the board of one launched application by mouse and keys and checks where panels and the
 * monitor lie and what has the focus. The setup signs in, opens a film with two rounds and waits
 * until the board can be used. The tests share that one page and run in the order written, so each
 * starts with the window size and monitor place that the one before left. Elements are looked up
 * anew at each call, and places are compared as bounding boxes in window pixels.
 */
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeColourClips } from '../../scripts/sample/colour-clips.ts';
import { openFilm } from '../support/open-film.ts';
import { filmWithStorage } from '../support/storage-film.ts';
import { type Stage, setStage, signIn } from './harness.ts';

let stage: Stage;
let page: Page;
let clips: string[];

beforeAll(async () => {
  stage = await setStage();
  const [app, made] = await Promise.all([
    stage.launch(),
    makeColourClips(stage.folder, 8, { seconds: 5 }),
  ]);
  clips = made;
  page = app.page;
  await signIn(stage, page, 'editor@example.com');
  const film = filmWithStorage('panels', {
    ...{ clips, seconds: 5, sections: ['outdoor', 'party'], shots: 3, moments: 4 },
  });
  // The first draft is copied as round 2 with another clip as its movie, so that there are two
  // rounds to choose from. Without a draft both are undefined, and flatMap drops them instead of
  // handing empty entries to the film.
  const [round] = film.drafts ?? [];
  const second = round && { ...round, round: 2, moviePath: clips[1] ?? '' };
  await openFilm(page, { ...film, drafts: [round, second].flatMap((one) => one ?? []) });
  await button('GENERATE').waitFor();
});
afterAll(() => stage.remove());

const button = (name: string) => page.getByRole('button', { name, exact: true });
const monitor = () => page.getByRole('complementary', { name: 'Monitor' });
const panel = () => page.getByRole('region', { name: 'Rounds' });
const round = (number: number) => panel().getByRole('button', { name: `Round ${number}` });

/**
 * Without an argument it measures the Rounds panel. Playwright gives null for an element that is
 * not visible; turned into an error, it lets callers use the numbers unchecked, and inside a poll
 * it only leads to another try.
 */
const boxOf = async (found = panel()) => {
  const box = await found.boundingBox();
  if (!box) throw new Error('Not on the screen');
  return box;
};

const hasFocus = (found: Locator) =>
  found.evaluate((element) => element === document.activeElement);

/** Takes the panel by its title, far enough to leave the window. */
const carry = async (x: number, y: number) => {
  const title = await boxOf(panel().getByRole('heading'));
  await page.mouse.move(title.x + 4, title.y + 4);
  await page.mouse.down();
  // In four steps the page sees a drag under way, not a single jump to the end.
  await page.mouse.move(x, y, { steps: 4 });
  await page.mouse.up();
};

test.each([
  [1024, 680],
  [1920, 1080],
])(
  'at %i x %i a panel is moved within the window, and opens at its usual place',
  async (width, height) => {
    await page.setViewportSize({ width, height });
    await button('Rounds').click();
    const usual = await boxOf();
    await carry(width + 500, -500);
    // The pointer ends outside on both axes, but the panel stops at the top right corner: 300 wide
    // in a window of 1024, it would lie at x 724.
    await expect.poll(boxOf).toMatchObject({ x: width - usual.width, y: 0 });
    await carry(-500, height + 500);
    // At the bottom 48 pixels stay free: a panel 400 high in a window of 680 stops at y 232.
    await expect.poll(boxOf).toMatchObject({ x: 0, y: height - usual.height - 48 });
    await button('Enlarge').click();
    const { x, width: wide } = await boxOf();
    // Enlarged, it lies at its usual left edge again, although it was carried to the left side
    // before.
    expect([x, wide > usual.width]).toEqual([usual.x, true]);
    await button('Restore size').click();
    // Carried off once more, so that closing and opening it has a changed place to forget.
    await carry(width / 2, height / 2);
    await button('Rounds').click();
    await button('Rounds').click();
    expect(await boxOf()).toEqual(usual);
    await button('Enlarge').press('Escape');
    await panel().waitFor({ state: 'detached' });
    expect(await hasFocus(button('Rounds'))).toBe(true);
  },
);

test('a round that is chosen opens the monitor, and chosen again closes it; a step away both begin anew', async () => {
  await monitor().waitFor();
  await button('Rounds').click();
  await round(2).click();
  // The second click counts as choosing again only once the first has taken effect.
  await expect.poll(() => round(2).getAttribute('aria-pressed')).toBe('true');
  await round(2).click();
  await monitor().waitFor({ state: 'detached' });
  expect(await round(2).getAttribute('aria-pressed')).toBe('false');
  await round(1).click();
  await monitor().waitFor();
  await button('Monitor').click();
  await monitor().waitFor({ state: 'detached' });

  await page.getByRole('button', { name: /Tag$/ }).click();
  await page.getByRole('heading', { name: 'Tag your clips' }).waitFor();
  await page.getByRole('button', { name: /Export$/ }).click();
  await monitor().waitFor();
  // The count is read once without waiting, which is enough because the monitor has already
  // appeared with the board.
  expect(await panel().count()).toBe(0);
});

test('the monitor follows a pointer that jumps from one shot to the next', async () => {
  await button('ALL').click();
  for (const index of [0, 1, 2]) {
    const shot = page.locator('.vel-boardtile').nth(index);
    const { x, y, width, height } = await boxOf(shot);
    // Still for a moment, it lies on the line that shows its place in the shot.
    for (const _ of [1, 2]) await page.mouse.move(x + width / 2, y + height / 2);
    // The title of the tile under the pointer has to appear in the monitor, for each of the three
    // shots in turn.
    await monitor()
      .getByText((await shot.getAttribute('title')) ?? '', { exact: true })
      .waitFor();
  }
});

test('the menu of a shot is used by keys, and gives the focus back', async () => {
  await button('ALL').click();
  const shot = page.locator('.vel-boardtile').first();
  await shot.press('ContextMenu');
  const item = (name: string) => page.getByRole('menuitem', { name });
  // The arrow key goes to whatever has the focus, so the menu must have taken it first.
  await expect.poll(() => hasFocus(item('Rotate'))).toBe(true);
  await page.keyboard.press('ArrowUp');
  expect(await hasFocus(item('Color'))).toBe(true);
  await page.keyboard.press('Enter');
  const color = page.getByRole('region', { name: 'Shot color' });
  await expect.poll(() => color.locator(':focus').count()).toBe(1);
  await color.getByRole('button', { name: 'Close', exact: true }).press('Enter');
  await color.waitFor({ state: 'detached' });
  expect(await hasFocus(shot)).toBe(true);
});

test('the monitor stays in the window when that shrinks', async () => {
  await page.setViewportSize({ width: 1920, height: 1080 });
  const { x, y } = await boxOf(monitor());
  await page.mouse.move(x + 60, y + 16);
  await page.mouse.down();
  // Held 60 and 16 pixels from its corner, the monitor is taken to about y 884. That is below the
  // later height of 680, so the smaller window has to bring it back.
  await page.mouse.move(300, 900, { steps: 4 });
  await page.mouse.up();
  await page.setViewportSize({ width: 1024, height: 680 });
  await expect
    .poll(async () => {
      const box = await boxOf(monitor());
      return box.x >= 0 && box.y >= 0 && box.x + box.width <= 1024 && box.y + box.height <= 680;
    })
    .toBe(true);
});

test('a film is exported from a monitor that was carried down to the dock, or pulled there', async () => {
  // A trial click makes Playwright's checks without clicking: it fails if something, such as the
  // monitor, lies over the export button.
  const pull = async (from: [number, number], to: [number, number]) => {
    await page.mouse.move(...from);
    await page.mouse.down();
    await page.mouse.move(...to, { steps: 4 });
    await page.mouse.up();
    await button('EXPORT').click({ trial: true });
  };
  await page.setViewportSize({ width: 1440, height: 900 });
  const start = await boxOf(monitor());
  await pull([start.x + 60, start.y + 16], [500, 890]);
  const low = await boxOf(monitor());
  // Lifted to the middle again, the monitor has room below it for the last pull, which takes it by
  // its lower edge.
  await pull([low.x + 60, low.y + 16], [500, 440]);
  const { x, y, width, height } = await boxOf(monitor());
  await pull([x + width / 2, y + height - 2], [x + width / 2, 890]);
});

test('the shot at which the monitor stands is framed as soon as its section opens', async () => {
  await button('FIT').click();
  await button('ALL').click();
  // Exactly one playhead may be shown among all the tiles of the opened section.
  await expect.poll(() => page.locator('.vel-film-playhead:not([hidden])').count()).toBe(1);
});

import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeColourClips } from '../../scripts/sample/colour-clips.ts';
import { openFilm, savedFilm } from '../support/open-film.ts';
import { quietPageTask } from '../support/page-tasks.ts';
import { filmWithStorage } from '../support/storage-film.ts';
import { type RunningApplication, type Stage, setStage, signIn, until } from './harness.ts';

const CLIPS = 12;
const SECONDS = 40;

let stage: Stage;
let app: RunningApplication;
let page: Page;
let clips: string[];

beforeAll(async () => {
  stage = await setStage();
  const folder = join(stage.folder, 'day');
  mkdirSync(folder);
  [app, clips] = await Promise.all([
    stage.launch(),
    makeColourClips(folder, CLIPS, { seconds: SECONDS, fps: 2 }),
  ]);
  page = app.page;
  await page.setViewportSize({ width: 1440, height: 900 });
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await signIn(stage, page, 'editor@example.com');
});
afterAll(() => stage.remove());

const button = (name: string) => page.getByRole('button', { name, exact: true });
const windows = () =>
  app.browser
    .contexts()
    .flatMap((context) => context.pages())
    .filter((open) => open.url() === 'about:blank');
const shots = () => page.locator('.vel-clustergrid > .vel-boardtile');
const names = (tiles: Locator) =>
  tiles.evaluateAll((all) => all.map((tile) => tile.getAttribute('title') ?? ''));
const becomes = (tiles: Locator, wanted: string[]) =>
  expect.poll(() => names(tiles)).toEqual(wanted);

/** Two sections of two shots, each with so many moments. */
const openBoard = async (moments: number): Promise<void> => {
  const contents = { clips, seconds: SECONDS, sections: ['outdoor', 'party'], shots: 2, moments };
  await openFilm(page, filmWithStorage(`storage_${Date.now()}`, contents));
  await button('Open outdoor').click();
};

/** Storage, wherever it is drawn. */
const inWindow = async () => {
  await button('Storage').click();
  const own = await until(() => windows()[0], 'the window');
  await own.locator('.vel-broll-source').first().waitFor();
  return own;
};
const inPage = async () => {
  await page.evaluate(() => {
    window.open = () => null;
  });
  await button('Storage').click();
  await page.locator('.vel-broll-source').first().waitFor();
  return page;
};

/** How far a point of the board's page is from the same one in the panel's. */
const between = async (panel: Page) => {
  const where = await page.evaluate(() => window.desktopBridge?.storageWindowState());
  const { main, storage } = where ?? {};
  return panel !== page && main && storage
    ? { x: main.x - storage.x, y: main.y - storage.y }
    : { x: 0, y: 0 };
};

const centreOf = async (element: Locator) => {
  const { x, y, width, height } = (await element.boundingBox()) ?? {
    x: 0,
    y: 0,
    width: 0,
    height: 0,
  };
  return { x: x + width / 2, y: y + height / 2 };
};

const dragOut = async (panel: Page, card: Locator, tile: Locator): Promise<void> => {
  const [from, way] = [await centreOf(card), await between(panel)];
  await panel.mouse.move(from.x, from.y);
  await panel.mouse.down();
  // Near an edge the board moves on its way there, and not any more once it is aimed at.
  for (let aim = 0; aim < 3; aim++) {
    const to = await centreOf(tile);
    await panel.mouse.move(to.x + way.x, to.y + way.y, { steps: 4 });
  }
  await panel.mouse.up();
};

test.each([
  ['its own window', inWindow],
  ['the page', inPage],
])('2,000 moments in %s never hold the page up', async (_place, open) => {
  await openBoard(1000);
  await button('GENERATE').waitFor();
  const longest: Record<string, number> = {};
  let panel = page;
  const measure = async (name: string, act: () => Promise<unknown>) => {
    const ms = await quietPageTask(page, async () => {
      await act();
      // What follows from it is written after a pause.
      await page.waitForTimeout(700);
    });
    // The first time its code is new to the browser, and a busy machine can only add to it.
    longest[name] = Math.min(longest[name] ?? ms, ms);
  };
  const tooLong = () => Object.entries(longest).filter(([, ms]) => ms >= 50);
  for (let turn = 0; turn === 0 || (turn < 4 && tooLong().length > 0); turn++) {
    await measure('open', async () => {
      panel = await open();
    });
    const cards = panel.locator('.vel-broll-source');
    const foot = panel.locator('.vel-storagefoot');
    const area = panel.locator('.vel-storageresults');
    const { x, y, height } = (await area.boundingBox()) ?? { x: 0, y: 0, height: 0 };

    await measure('scroll', async () => {
      await panel.mouse.move(x + 60, y + 60);
      for (let turn = 0; turn < 40; turn++) await panel.mouse.wheel(0, 2000);
      await until(async () => (await cards.last().boundingBox()) !== null, 'the last cards');
    });
    expect(await area.evaluate((inside) => inside.scrollTop)).toBeGreaterThan(20_000);
    const last = await cards.last().boundingBox();
    expect(Math.round((last?.y ?? 0) + (last?.height ?? 0))).toBe(Math.round(y + height - 12));
    await measure('sort', () =>
      panel.getByRole('button', { name: 'Restore original order' }).click(),
    );
    await area.evaluate((inside) => inside.scrollTo(0, 0));
    await measure('lasso', async () => {
      await panel.mouse.move(x + 5, y + 45);
      await panel.mouse.down();
      await panel.mouse.move(x + 80, y + height - 5, { steps: 6 });
      // It scrolls along.
      await until(() => area.evaluate((inside) => inside.scrollTop > 600), 'more cards');
      await panel.mouse.up();
    });
    expect(Number.parseInt(await foot.innerText(), 10)).toBeGreaterThan(12);

    await area.evaluate((inside) => inside.scrollTo(0, 0));
    await panel.locator('[data-storage-section-target=party]').click();
    const before = await names(shots());
    const [, clip] = await names(cards);
    await measure('drag', () => dragOut(panel, cards.nth(1), shots().nth(1)));
    expect(await names(shots())).toEqual([before[0], clip]);
    await measure('undo', () => page.keyboard.press('Control+z'));
    expect(await names(shots())).toEqual(before);
    await button('Storage').click();
  }
  expect(tooLong()).toEqual([]);
});

test('a window that is lost leaves the panel in the page; one that is closed takes it along', async () => {
  await openBoard(20);
  const cards = (panel: Page) => panel.locator('.vel-broll-source');
  const selected = (panel: Page) => panel.locator('.vel-broll-source.is-selected').count();
  // Of the first window's end its page hears nothing.
  await page.evaluate(() => {
    const { open } = window;
    window.open = (...asked) => {
      window.open = open;
      const own = open(...asked);
      if (!own) return null;
      const listen = own.addEventListener.bind(own);
      own.addEventListener = (type: string, ...rest: [EventListener]) =>
        type === 'pagehide' ? undefined : listen(type, ...rest);
      return own;
    };
  });
  const own = await inWindow();
  await cards(own).nth(1).click();
  await cards(own)
    .nth(3)
    .click({ modifiers: ['Shift'] });
  expect(await selected(own)).toBe(3);
  // The board's keys and looks are those of its other window too.
  await own.keyboard.press('Control+z');
  await until(async () => (await selected(own)) === 1, 'the step back');
  await own.keyboard.press('Control+Shift+z');
  await until(async () => (await selected(own)) === 3, 'the step forward');
  const dress = (theme: string) =>
    page.evaluate((next) => {
      document.documentElement.dataset.theme = next;
    }, theme);
  await dress('light');
  await own.locator('html[data-theme="light"]').waitFor();
  await dress('dark');
  await own.close();
  await until(async () => (await selected(page)) === 3, 'the panel in the page');

  await button('Storage').click();
  const next = await inWindow();
  expect(await selected(next)).toBe(3);
  const width = () => next.evaluate(() => innerWidth);
  await next.getByRole('button', { name: 'Enlarge' }).click();
  await next.getByRole('button', { name: 'Restore size' }).waitFor();
  expect(await width()).toBeGreaterThan(360);
  await next.getByRole('button', { name: 'Restore size' }).click();
  await next.getByRole('button', { name: 'Enlarge' }).waitFor();
  await until(async () => (await width()) === 360, 'its first size');
  await next.close();
  await until(
    async () => (await button('Storage').getAttribute('aria-expanded')) === 'false',
    'its end',
  );
  expect(await page.locator('.vel-broll-simple').count()).toBe(0);
  // What is chosen is saved with the film.
  await page.waitForTimeout(1000);
  expect((await savedFilm(page)).boardEdits?.brollSession?.picked).toHaveLength(3);
});

test('opened again at once, Storage waits for its window', async () => {
  await openBoard(20);
  const last = await inWindow();
  await button('Storage').evaluate((press: HTMLElement) => {
    press.click();
    setTimeout(() => press.click());
  });
  const next = await until(() => windows().find((own) => own !== last), 'the next window');
  await next.locator('.vel-broll-source').first().waitFor();
  // Until the end of the last one would be taken for its own.
  await page.waitForTimeout(1000);
  expect(await next.locator('.vel-broll-simple').count()).toBe(1);
  expect(await page.locator('.vel-broll-simple').count()).toBe(0);
  await button('Storage').click();
});

test('clips go from Storage to the board and back, each way as one step', async () => {
  await openBoard(80);
  const panel = await inPage();
  const cards = panel.locator('.vel-broll-source');
  const reserves = page.locator('.vel-reservesgrid > .vel-boardtile');
  const [film, stored] = [await names(shots()), await names(cards)];
  await panel.getByRole('button', { name: 'Enlarge' }).focus();

  // Let go right beside its place, a clip stays there.
  const order = () =>
    cards.evaluateAll((all) => all.map((card) => card.getAttribute('data-storage-clip-id')));
  const lying = await order();
  const { x = 0 } = (await cards.nth(1).boundingBox()) ?? {};
  const held = await centreOf(cards.nth(1));
  await page.mouse.move(held.x, held.y);
  await page.mouse.down();
  await page.mouse.move(x - 3, held.y, { steps: 4 });
  // Scrolled away, it would never be let go.
  await page.mouse.wheel(0, 5000);
  await page.waitForTimeout(200);
  await page.mouse.up();
  expect(await order()).toEqual(lying);
  expect(await page.locator('.vel-dragghost').count()).toBe(0);

  // Nothing takes the place of a shot but a clip.
  await dragOut(page, shots().nth(0), panel.locator('.vel-storagehead'));
  await becomes(shots(), film);
  await dragOut(page, shots().nth(1), cards.nth(2));
  await becomes(shots(), [film[0] ?? '', stored[2] ?? '']);
  await page.keyboard.press('Control+z');
  await becomes(shots(), film);

  await shots().nth(0).click();
  await cards.nth(0).click();
  await button('Replace').click();
  await becomes(shots(), [stored[0] ?? '', film[1] ?? '']);

  // Two clips to the reserves of the section, and by its button back into Storage.
  await page.getByTitle('Reserves for this section').click();
  await cards.nth(4).click();
  await cards.nth(5).click({ modifiers: ['Shift'] });
  const before = await names(cards);
  await dragOut(page, cards.nth(4), button('Close outdoor'));
  await becomes(reserves, before.slice(4, 6));
  // Its keys are heard, however far the card is scrolled away that was pressed last.
  const [pressed = ''] = await order();
  await cards.nth(0).click();
  await page.mouse.wheel(0, 5000);
  await until(async () => !(await order()).includes(pressed), 'other cards');
  await page.keyboard.press('Escape');
  await page.getByRole('dialog', { name: 'Storage' }).waitFor({ state: 'detached' });
  await dragOut(page, reserves.nth(0), button('Storage'));
  await becomes(reserves, before.slice(5, 6));
  await page.keyboard.press('Control+z');
  await becomes(reserves, before.slice(4, 6));
});

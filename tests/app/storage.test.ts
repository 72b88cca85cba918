/*
 * Drives the Storage panel of a film's board, in the page as well as in a window of its own, and
 * checks that choices, places and undo steps hold across both. One board is opened for all tests,
 * and each test begins with a fresh set of clips from openBoard. The panel is then reached through
 * inWindow or inPage, which give the page object to work on. Names and counts are polled where a
 * change needs time to show.
 */
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { savedFilm } from '../support/open-film.ts';
import { centreOf, names, openStorageBoard } from '../support/storage-board.ts';
import { until } from './harness.ts';

let board: Awaited<ReturnType<typeof openStorageBoard>>;

beforeAll(async () => {
  board = await openStorageBoard();
});
afterAll(() => board.stage.remove());

/**
 * Reads the names anew until they match in number and order, since a tile may take a moment to
 * arrive.
 */
const becomes = (tiles: Locator, wanted: string[]) =>
  expect.poll(() => names(tiles)).toEqual(wanted);

test('a window that is lost leaves the panel in the page; one that is closed takes it along', async () => {
  const { page, button, openBoard, inWindow } = board;
  await openBoard(20);
  const cards = (panel: Page) => panel.locator('.vel-broll-source');
  const selected = (panel: Page) => panel.locator('.vel-broll-source.is-selected').count();
  // Of the first window's end its page hears nothing.
  await page.evaluate(() => {
    // Changes one opening only, as the original is put back first. The listener is added before
    // the page can add its own to the new window, so it stops pagehide before the page hears it.
    const { openPopup } = window;
    window.openPopup = async (...asked) => {
      window.openPopup = openPopup;
      const own = (await openPopup?.(...asked)) ?? null;
      own?.addEventListener('pagehide', (event) => event.stopImmediatePropagation());
      return own;
    };
  });
  const own = await inWindow();
  await cards(own).nth(1).click();
  // With the second card chosen, Shift on the fourth takes in the third too, which makes three.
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
  // The page was not told of this closing, so it counts as a loss: the panel comes back in the
  // page with its choice.
  await until(async () => (await selected(page)) === 3, 'the panel in the page');

  await button('Storage').click();
  const next = await inWindow();
  expect(await selected(next)).toBe(3);
  const width = () => next.evaluate(() => innerWidth);
  await next.getByRole('button', { name: 'Enlarge' }).click();
  await next.getByRole('button', { name: 'Restore size' }).waitFor();
  // The window opens 360 wide, the width it has to return to below.
  expect(await width()).toBeGreaterThan(360);
  await next.getByRole('button', { name: 'Restore size' }).click();
  await next.getByRole('button', { name: 'Enlarge' }).waitFor();
  await until(async () => (await width()) === 360, 'its first size');
  // This window was opened by the original function, so its end is heard and the panel must not
  // turn up in the page.
  await next.close();
  await until(
    async () => (await button('Storage').getAttribute('aria-expanded')) === 'false',
    'its end',
  );
  expect(await page.locator('.vel-broll-simple').count()).toBe(0);
  // What is chosen is saved with the film.
  const picked = async () => (await savedFilm(page)).boardEdits?.brollSession?.picked;
  await expect.poll(picked).toHaveLength(3);
});

test('opened again at once, Storage waits for its window', async () => {
  const { page, button, windows, openBoard, inWindow } = board;
  await openBoard(20);
  const last = await inWindow();
  // Both presses run inside the page, the second as a task of its own right after the first. Two
  // clicks sent by the test would give the old window more time to go.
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
  // Closes Storage again before the next test, which wants the panel in the page.
  await button('Storage').click();
});

test('clips go from Storage to the board and back, each way as one step', async () => {
  const { page, button, shots, openBoard, inPage, dragOut } = board;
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
  // Three pixels left of the card's edge, the pointer has left the card but is still nearest to
  // its own place.
  await page.mouse.move(x - 3, held.y, { steps: 4 });
  // Scrolled away, it would never be let go.
  await page.mouse.wheel(0, 5000);
  // Gives the wheel time to scroll before the button is let go; without it a scroll that came late
  // would go unseen.
  await page.waitForTimeout(200);
  await page.mouse.up();
  expect(await order()).toEqual(lying);
  expect(await page.locator('.vel-dragghost').count()).toBe(0);

  // Nothing takes the place of a shot but a clip.
  await dragOut(page, shots().nth(0), panel.locator('.vel-storagehead'));
  await becomes(shots(), film);
  await dragOut(page, shots().nth(1), cards.nth(2));
  // The second shot and the third stored clip change places, and the first shot stays.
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
  // Read again, because Replace has put a shot of the film into Storage and the names taken at the
  // start no longer fit.
  const before = await names(cards);
  // Dragging one of the two chosen cards takes the other along: slice(4, 6) is the fifth and the
  // sixth.
  await dragOut(page, cards.nth(4), button('Close outdoor'));
  await becomes(reserves, before.slice(4, 6));
  // The panel’s keys are heard, however far the card is scrolled away that was pressed last.
  const [pressed = ''] = await order();
  await cards.nth(0).click();
  await page.mouse.wheel(0, 5000);
  // Cards far from view leave the document. Once this one is gone, the focus it had is gone too,
  // and Escape has to reach the panel all the same.
  await until(async () => !(await order()).includes(pressed), 'other cards');
  await page.keyboard.press('Escape');
  await page.getByRole('dialog', { name: 'Storage' }).waitFor({ state: 'detached' });
  await dragOut(page, reserves.nth(0), button('Storage'));
  await becomes(reserves, before.slice(5, 6));
  // Takes back only the return of one clip, so both are in the reserves again.
  await page.keyboard.press('Control+z');
  await becomes(reserves, before.slice(4, 6));
});

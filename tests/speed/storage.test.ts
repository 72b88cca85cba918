/*
 * Runs one round of gestures on a storage panel of 1000 loaded items, once in a window and once in
 * the page, and keeps for each gesture the shortest hold-up seen. Rounds are repeated while a
 * gesture is still too slow, so each must leave the board as the next one needs it. Between the
 * measured steps the test checks that the gesture really had its effect, as a quick step that did
 * nothing would prove nothing.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { until } from '../app/harness.ts';
import { quietPageTask } from '../support/page-tasks.ts';
import { names, openStorageBoard } from '../support/storage-board.ts';

let board: Awaited<ReturnType<typeof openStorageBoard>>;

beforeAll(async () => {
  board = await openStorageBoard();
});
afterAll(() => board.stage.remove());

// `as const` keeps the second entries as literal names, so that `board[open]` below is a typed
// call.
test.each([
  ['its own window', 'inWindow'],
  ['the page', 'inPage'],
] as const)('2,000 moments in %s never hold the page up', async (_place, open) => {
  const { page, button, shots, openBoard, dragOut } = board;
  await openBoard(1000);
  await button('GENERATE').waitFor();
  const longest: Record<string, number> = {};
  let panel = page;
  const measure = async (name: string, act: () => Promise<unknown>) => {
    // The measured page is the board's own, even when the gesture happens in another window.
    const ms = await quietPageTask(page, async () => {
      await act();
      // What follows from it is written after a pause.
      await page.waitForTimeout(700);
    });
    // The first time its code is new to the browser, and a busy machine can only add to it.
    longest[name] = Math.min(longest[name] ?? ms, ms);
  };
  const tooLong = () => Object.entries(longest).filter(([, ms]) => ms >= 50);
  // One round is always run, and up to three more while a gesture stands at 50 or above. If
  // opening takes 80 and then 35, 35 is kept and it no longer asks for another round.
  for (let turn = 0; turn === 0 || (turn < 4 && tooLong().length > 0); turn++) {
    await measure('open', async () => {
      // Set anew in each round, as the locators below must belong to the panel just opened.
      panel = await board[open]();
    });
    const cards = panel.locator('.vel-broll-source');
    const foot = panel.locator('.vel-storagefoot');
    const area = panel.locator('.vel-storageresults');
    const { x, y, height } = (await area.boundingBox()) ?? { x: 0, y: 0, height: 0 };

    await measure('scroll', async () => {
      await panel.mouse.move(x + 60, y + 60);
      // 40 turns of 2000 ask for 80,000 pixels, meant to reach the end of the list.
      for (let turn = 0; turn < 40; turn++) await panel.mouse.wheel(0, 2000);
      await until(async () => (await cards.last().boundingBox()) !== null, 'the last cards');
    });
    expect(await area.evaluate((inside) => inside.scrollTop)).toBeGreaterThan(20_000);
    const last = await cards.last().boundingBox();
    // The last card's lower edge must lie 12 pixels above that of the area: the list ends there,
    // with neither a gap nor a card cut off.
    expect(Math.round((last?.y ?? 0) + (last?.height ?? 0))).toBe(Math.round(y + height - 12));
    await measure('sort', () =>
      panel.getByRole('button', { name: 'Restore original order' }).click(),
    );
    await area.evaluate((inside) => inside.scrollTo(0, 0));
    await measure('lasso', async () => {
      await panel.mouse.move(x + 5, y + 45);
      await panel.mouse.down();
      await panel.mouse.move(x + 80, y + height - 5, { steps: 6 });
      // The panel scrolls along.
      await until(() => area.evaluate((inside) => inside.scrollTop > 600), 'more cards');
      await panel.mouse.up();
    });
    // parseInt reads the number that the foot's text begins with.
    expect(Number.parseInt(await foot.innerText(), 10)).toBeGreaterThan(12);

    await area.evaluate((inside) => inside.scrollTo(0, 0));
    await panel.locator('[data-storage-section-target=party]').click();
    const before = await names(shots());
    // The second card's name, since the drag below takes `nth(1)`.
    const [, clip] = await names(cards);
    await measure('drag', () => dragOut(panel, cards.nth(1), shots().nth(1)));
    expect(await names(shots())).toEqual([before[0], clip]);
    // Undoing puts the old shot back, so a further round starts from the same shots.
    await measure('undo', () => page.keyboard.press('Control+z'));
    expect(await names(shots())).toEqual(before);
    await button('Storage').click();
  }
  expect(tooLong()).toEqual([]);
});

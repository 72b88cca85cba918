import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { makeColourClips } from '../../scripts/sample/colour-clips.ts';
import { setStage, signIn, until } from '../app/harness.ts';
import { openFilm } from './open-film.ts';
import { filmWithStorage } from './storage-film.ts';

const CLIPS = 12;
const SECONDS = 40;

export const names = (tiles: Locator) =>
  tiles.evaluateAll((all) => all.map((tile) => tile.getAttribute('title') ?? ''));

export const centreOf = async (element: Locator) => {
  const { x, y, width, height } = (await element.boundingBox()) ?? {
    x: 0,
    y: 0,
    width: 0,
    height: 0,
  };
  return { x: x + width / 2, y: y + height / 2 };
};

/** The application with a board whose Storage is opened in a window or in the page. */
export const openStorageBoard = async () => {
  const stage = await setStage();
  const folder = join(stage.folder, 'day');
  mkdirSync(folder);
  const [app, clips] = await Promise.all([
    stage.launch(),
    makeColourClips(folder, CLIPS, { seconds: SECONDS, fps: 2 }),
  ]);
  const { page } = app;
  await page.setViewportSize({ width: 1440, height: 900 });
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await signIn(stage, page, 'editor@example.com');

  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const windows = () =>
    app.browser
      .contexts()
      .flatMap((context) => context.pages())
      .filter((open) => open !== page);
  const shots = () => page.locator('.vel-clustergrid > .vel-boardtile');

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
      window.openPopup = async () => null;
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

  return { stage, page, button, windows, shots, openBoard, inWindow, inPage, dragOut };
};

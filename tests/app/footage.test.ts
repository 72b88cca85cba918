/*
 * Checks the footage tiles inside the application's own page: the frame under the pointer, the
 * painting of raw frames and the loading of posters. A bundle laid into the page provides
 * window.footage, and a reload throws it away, so whoever reloads has to lay it again. Some tests
 * also listen to the page's websocket, where a request and its answer carry the same id, to learn
 * what was asked and when the answer came.
 */
import { link, rename } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { decode } from '../../shell/wire.ts';
import { type ClipOptions, makeNumberedClip } from '../support/clips.ts';
import type {} from '../support/footage-page.tsx';
import { bundleForPage } from '../support/page-bundle.ts';
import { removeFolder } from '../support/remove-folder.ts';
import { type RunningApplication, type Stage, setStage, until } from './harness.ts';

const FPS = 25;

let stage: Stage;
let app: RunningApplication;
/** Puts the footage tiles into the application's own page. */
let layTiles: (page: Page) => Promise<void>;

beforeAll(async () => {
  stage = await setStage();
  [app, layTiles] = await Promise.all([stage.launch(), bundleForPage('footage-page.tsx')]);
  await layTiles(app.page);
});
afterAll(() => stage.remove());

/**
 * The cases differ in where the index lies, in frames stored out of their order of display, in
 * rotation, and in size and bit depth.
 */
const clips: Record<string, ClipOptions> = {
  'index-behind.mp4': {},
  'index-in-front.mp4': { indexInFront: true },
  'b-frames.mov': { bFrames: 3 },
  'upright.mp4': { bFrames: 2, rotation: 90 },
  'upside-down.mp4': { rotation: 180 },
  'large-with-ten-bits.mp4': {
    encoder: ['-s', '1280x720', '-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv422p10'],
  },
};

test.each(Object.entries(clips))(
  'the frame under the pointer is shown over the whole width: %s',
  async (name, options) => {
    const { page } = app;
    const path = await makeNumberedClip(stage.folder, name, { ...options, fps: FPS });
    await page.evaluate((path) => window.footage.showGrid([path]), path);
    const card = page.locator(`[data-path="${path}"]`);
    // A card without a box ends the test here, so the numbers below are always defined.
    const { x, y, width, height } = (await card.boundingBox()) ?? expect.fail('no card');
    const shown = [];
    // The pointer takes small steps, long ones and some backwards, such as from 0.997 to 0.803, so
    // a frame cannot be right merely because decoding ran on from the one before.
    for (const part of [0.003, 0.103, 0.113, 0.603, 0.997, 0.803, 0.493]) {
      await page.mouse.move(x + part * width, y + height / 2);
      const frame = await until(
        () =>
          page.evaluate(([path, rotation]) => window.footage.previewedFrame(path, rotation), [
            path,
            options.rotation ?? 0,
          ] as const),
        `the frame at ${part}`,
      );
      shown.push({ part, ...frame });
    }
    // The number seen in the picture must fit the time: 0.48 s at 25 frames a second is frame 12.
    // The 1e-6 keeps a product such as 11.9999999 from being rounded down to 11.
    expect(shown.map(({ number }) => number)).toEqual(
      shown.map(({ seconds }) => Math.floor(seconds * FPS + 1e-6)),
    );
    // Back to the corner, where the pointer also was before the first case.
    await page.mouse.move(0, 0);
  },
);

test('raw frames are painted turned, and only when they are whole', async () => {
  const paint = (...args: Parameters<typeof window.footage.paintRaw>) =>
    app.page.evaluate((args) => window.footage.paintRaw(...args), args);
  // The picture is a single row with red 255 on the left and 0 on the right. A quarter turn
  // clockwise brings the left end to the top, so 90 reads 255, 0 downwards; 180 and 270 put the
  // other end first.
  expect(await paint(0)).toEqual({ width: 2, height: 1, reds: [255, 0] });
  expect(await paint(90)).toEqual({ width: 1, height: 2, reds: [255, 0] });
  expect(await paint(180)).toEqual({ width: 2, height: 1, reds: [0, 255] });
  expect(await paint(270)).toEqual({ width: 1, height: 2, reds: [0, 255] });
  expect(await paint(0, 4)).toBeNull();
});

interface PosterRequest {
  filePath: string;
}

/** The posters that the page asks the back-end for, and how many it waited for at once. */
const watchPosterRequests = () => {
  const asked: string[] = [];
  // The ids of requests that have no answer yet.
  const open = new Set<number>();
  let most = 0;
  // This hears of sockets opened from now on, so the page has to be reloaded after the watch has
  // begun.
  app.page.on('websocket', (socket) => {
    socket.on('framesent', ({ payload }) => {
      const [id, channel, args] = decode(payload.toString()) as [number, string, PosterRequest[]];
      if (channel !== 'generate-poster') return;
      asked.push(args[0]?.filePath ?? '');
      open.add(id);
      // The number can only grow when a request is sent, so the peak is taken here.
      most = Math.max(most, open.size);
    });
    socket.on('framereceived', ({ payload }) => {
      // Answers to other channels come by here too; their ids are not in the set, and deleting
      // them does nothing.
      if (typeof payload === 'string') open.delete((decode(payload) as [number])[0]);
    });
  });
  return { asked, most: () => most };
};

/**
 * A card counts as soon as a part of it is in the window: with its top at -10 and its bottom at 90
 * it is in sight.
 */
const cardsInSight = (): Promise<string[]> =>
  app.page.evaluate(() =>
    Array.from(document.querySelectorAll<HTMLElement>('[data-path]'))
      .filter((card) => {
        const { top, bottom } = card.getBoundingClientRect();
        return bottom > 0 && top < innerHeight;
      })
      .map((card) => card.dataset.path ?? ''),
  );

/**
 * An empty list gives true at once, so callers must make sure that there are cards before they
 * ask.
 */
const havePosters = (paths: string[]): Promise<boolean> =>
  app.page.evaluate(
    (paths) =>
      paths.every((path) =>
        document.querySelector(`[data-path="${path}"] [style*="background-image"]`),
      ),
    paths,
  );

test('a poster whose file was cleared away is made again', async () => {
  const { page } = app;
  const clip = await makeNumberedClip(stage.folder, 'kept.mp4');
  const showPoster = async (): Promise<Buffer> => {
    await page.reload();
    await layTiles(page);
    await page.evaluate((path) => window.footage.showGrid([path]), clip);
    await until(() => havePosters([clip]), 'the poster');
    return page.locator('[data-path]').screenshot();
  };
  const poster = await showPoster();
  removeFolder(join(stage.userData, 'filmstrip_cache'));
  await showPoster();
  // The picture may still be on its way to the screen, so screenshots are taken until one has the
  // same bytes as the first.
  await until(
    async () => poster.equals(await page.locator('[data-path]').screenshot()),
    'the same picture',
  );
});

test('a clip whose drive was away gets its picture once that is back', async () => {
  const { page } = app;
  const clip = await makeNumberedClip(stage.folder, 'away.mp4');
  await rename(clip, `${clip}.away`);
  const asked = new Set<number>();
  // Turns true when a request that named the clip has been answered, and stays so.
  let isKnownAway = false;
  page.on('websocket', (socket) => {
    socket.on('framesent', ({ payload }) => {
      const [id, channel, args] = decode(payload.toString()) as [number, string, unknown[]];
      if (channel === 'resolve-media-paths' && JSON.stringify(args).includes(clip)) asked.add(id);
    });
    socket.on('framereceived', ({ payload }) => {
      if (typeof payload === 'string') isKnownAway ||= asked.has((decode(payload) as [number])[0]);
    });
  });
  await page.reload();
  await layTiles(page);
  await page.evaluate((path) => window.footage.showGrid([path]), clip);
  // The file may come back only after the page was told about it. Otherwise the first look could
  // find it, and nothing would be tested.
  await until(() => isKnownAway, 'a look for the clip');
  await rename(`${clip}.away`, clip);
  await until(() => havePosters([clip]), 'its picture');
});

test('in a page of 300 clips posters come for what is in sight', async () => {
  const { page } = app;
  const clip = await makeNumberedClip(stage.folder, 'clip.mp4', { bFrames: 2 });
  // Hard links give 300 paths to one file without 300 copies of its data.
  const paths = Array.from({ length: 300 }, (_, index) => join(stage.folder, `card-${index}.mp4`));
  await Promise.all(paths.map((path) => link(clip, path)));
  const requests = watchPosterRequests();
  await page.setViewportSize({ width: 1024, height: 400 });
  const visit = async (): Promise<string[]> => {
    await page.reload();
    await layTiles(page);
    await page.evaluate((paths) => window.footage.showGrid(paths), paths);
    // Without a card in the page the list of those in sight would be empty, and the wait below
    // would be over at once.
    await page.waitForSelector('[data-path]');
    const cards = await cardsInSight();
    await until(() => havePosters(cards), 'the posters in sight');
    return cards;
  };

  // The window is low, so few of the 300 cards are in sight, and their posters have to be the
  // first that are asked for.
  const firstCards = await visit();
  // Two may pass each other on their way.
  expect(requests.asked.slice(0, firstCards.length).sort()).toEqual(firstCards.toSorted());

  const askedBefore = requests.asked.length;
  await page.locator('[data-path]').last().scrollIntoViewIfNeeded();
  const lastCards = await cardsInSight();
  await until(() => havePosters(lastCards), 'the posters at the end');
  // Two were under way, and may pass each other; rows just out of sight count as seen.
  const atEnd = requests.asked.slice(askedBefore).filter((path) => lastCards.includes(path));
  // Sorting forgives another order, but a poster that is missing or asked for twice still fails.
  expect(atEnd.sort()).toEqual(lastCards.toSorted());
  // The 40 leave room for rows near the window. Loading what lies between the top and the end
  // would take far more.
  expect(requests.asked.length - askedBefore).toBeLessThan(lastCards.length + 40);
  // Two at once is both the limit and what was really reached.
  expect(requests.most()).toBe(2);

  // Emptied in place, because the listener goes on writing to this same array. Posters from the
  // first visit must not be asked for again after a reload.
  requests.asked.length = 0;
  await visit();
  expect(requests.asked.filter((path) => firstCards.includes(path))).toEqual([]);
});

import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeMedia, tone } from '../support/media.ts';
import { longestPageTask } from '../support/page-tasks.ts';
import { type RunningApplication, type Stage, setStage, signIn, until } from './harness.ts';

let stage: Stage;
let app: RunningApplication;

beforeAll(async () => {
  stage = await setStage();
  app = await stage.launch();
  await signIn(stage, app.page, 'editor@example.com');
});
afterAll(() => stage.remove());

const isReady = (page: Page) =>
  page.getByRole('button', { name: 'Continue' }).and(page.locator(':enabled')).waitFor();

/** A new film with these songs. */
const openSongs = async (...songs: string[]): Promise<Page> => {
  const { page } = app;
  const startNew = page.getByRole('button', { name: 'New project' });
  await startNew.click();
  await page.getByRole('dialog').and(page.locator(':visible')).locator(startNew).click();
  await page.getByText('First song').waitFor();
  for (const [index, song] of songs.entries()) {
    if (index === 1) await page.getByRole('button', { name: 'Second song' }).click();
    stage.choose(song);
    await page.getByText('Drop your song here').first().click();
    await page.getByText(`SONG ${index + 1}`).waitFor();
  }
  return page;
};

const drag = async (page: Page, [x, y]: [number, number], right: number, down = 0) => {
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + right, y + down, { steps: 20 });
  await page.mouse.up();
};

const middleOf = async (page: Page, selector: string, place = 0): Promise<[number, number]> => {
  const box = await page.locator(selector).nth(place).boundingBox();
  if (!box) throw new Error(`Nothing to be seen of ${selector}`);
  return [box.x + box.width / 2, box.y + box.height / 2];
};

test('two songs sound together as the film lays them, wherever playing begins', async () => {
  const first = await makeMedia(stage.folder, 'first.mp3', ...tone(20), '-q:a', '5');
  const second = await makeMedia(stage.folder, 'second.wav', ...tone(25));
  const page = await openSongs(first, second);
  await isReady(page);
  await page.getByRole('slider', { name: 'Join' }).fill('10');
  await page.evaluate(() => {
    const { play } = HTMLMediaElement.prototype;
    const players = new Set<HTMLMediaElement>();
    Object.assign(window, { players });
    HTMLMediaElement.prototype.play = function () {
      players.add(this);
      return play.call(this);
    };
  });
  /** How far the second song is from its place, 10 s after the first, and how loud both are. */
  const listen = () =>
    page.evaluate(() => {
      const { players } = window as unknown as { players: Set<HTMLMediaElement> };
      const [second, first] = [...players].sort((a, b) => b.duration - a.duration);
      if (!first || !second || first.paused || second.paused || !second.volume) return null;
      const time = first.currentTime;
      return { time, off: time - 10 - second.currentTime, volumes: [first.volume, second.volume] };
    });

  for (const start of [9, 13]) {
    const ruler = await page.locator('.music-ruler').boundingBox();
    const width = ruler?.width ?? 0;
    await page.mouse.click((ruler?.x ?? 0) + (start / 35) * width, (ruler?.y ?? 0) + 10);
    await page.keyboard.press('Space');
    const heard = await until(async () => {
      const now = await listen();
      return now && Math.abs(now.off) < 0.01 ? now : null;
    }, 'both songs to be in step');
    await page.keyboard.press('Space');
    const share = (heard.time - 10) / 10;
    expect(heard.volumes[0]).toBeCloseTo(1 - share, 1);
    expect(heard.volumes[1]).toBeCloseTo(share, 1);
  }
});

test('each gesture on the timeline is one step back', async () => {
  const songs = ['one.wav', 'two.wav'].map((name) => makeMedia(stage.folder, name, ...tone(30)));
  const page = await openSongs(...(await Promise.all(songs)));
  await isReady(page);
  /** Places are measured by the first song: how much time the timeline shows is no step. */
  const state = () =>
    page.evaluate(() => {
      const texts = document.querySelectorAll('.music-heads, .music-join');
      const clips = Array.from(document.querySelectorAll<HTMLElement>('.music-clip'));
      const unit = clips[0]?.offsetWidth ?? 1;
      return [
        ...Array.from(texts, ({ textContent }) => textContent),
        ...clips.flatMap(({ offsetLeft, offsetWidth }) => [
          (offsetLeft / unit).toFixed(1),
          (offsetWidth / unit).toFixed(1),
        ]),
        ...Array.from(document.querySelectorAll('.music-handle'), (part) =>
          [part.getAttribute('style'), part.getAttribute('aria-label')].join(),
        ),
      ].join('\n');
    });
  const handle = (part: string, song = 0) => middleOf(page, `[data-part="${part}"]`, song);

  const gestures = [
    async () => drag(page, await handle('end'), -60),
    async () => drag(page, await handle('start'), 40),
    async () => drag(page, await handle('fade-in'), 90),
    async () => drag(page, await handle('fade-out', 1), -70),
    async () => drag(page, await handle('volume', 1), 0, 40),
    async () => drag(page, await middleOf(page, '.music-clip', 0), 50, 60),
    async () => drag(page, await middleOf(page, 'input[aria-label="Volume"]'), -30),
    async () => drag(page, await middleOf(page, 'input[aria-label="Join"]'), 50),
    async () => page.getByRole('button', { name: 'Swap' }).click(),
    async () => page.getByRole('button', { name: 'Remove song 1' }).click(),
  ];
  const seen = [await state()];
  for (const gesture of gestures) {
    await gesture();
    await until(async () => (await state()) !== seen.at(-1), `${gesture} to show`, 3000);
    seen.push(await state());
  }
  expect(new Set(seen).size).toBe(gestures.length + 1);
  for (const before of seen.slice(0, -1).reverse()) {
    await page.keyboard.press('Control+z');
    await until(async () => (await state()) === before, `the step before:\n${before}`, 10_000);
  }
});

test('a song of 20 minutes is zoomed and dragged without holding up the page', async () => {
  const long = await makeMedia(stage.folder, 'long.mp3', ...tone(1195), '-b:a', '64k');
  const page = await openSongs(long);
  await isReady(page);
  // The page asked for it before: its own waveform is there, too.
  await page.evaluate((path) => window.desktopBridge?.audioWaveform(path, 262_144), long);
  const [x, y] = await middleOf(page, '.music-clip');
  const zoom = async (turn: number) => {
    await page.mouse.move(x, y);
    await page.keyboard.down('Alt');
    for (let step = 0; step < 24; step++) await page.mouse.wheel(0, turn);
    await page.keyboard.up('Alt');
  };
  const shape = async () => {
    await zoom(100);
    await drag(page, [x, y + 60], 200);
    await zoom(-100);
    await drag(page, await middleOf(page, '[data-part="end"]'), -200);
  };
  // Other programs lengthen a task now and then; what the page itself needs, it needs every time.
  let longest = Number.POSITIVE_INFINITY;
  for (let turn = 0; turn < 3 && longest >= 50; turn++)
    longest = Math.min(longest, await longestPageTask(page, shape));
  expect(longest).toBeLessThan(50);
});

test('a song that cannot be heard says why', async () => {
  const alert = () => app.page.getByRole('alert').first().textContent();
  const odd = join(stage.folder, 'odd.mp3');
  await writeFile(odd, 'This is no music');
  await openSongs(odd);
  await until(async () => (await alert())?.includes('“odd” cannot be played'), 'the odd song');

  const gone = await makeMedia(stage.folder, 'gone.wav', ...tone(3));
  await rm(gone);
  await openSongs(gone);
  const said = 'Could not load this song. Check that its drive is connected.';
  await until(async () => (await alert()) === said, 'the lost song');
});

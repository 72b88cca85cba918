/*
 * Two tests drive the built application through one page and one signed-in session, prepared once
 * before both. The first makes an outro chapter from clips and a song, lets its job fail and then
 * succeed, plays the film and opens it again. The second begins on the page where the first
 * stopped, so it needs that finished outro and the order of the tests matters. Files reach the
 * application through stage.choose, set before the step that opens a dialog, and results are read
 * from what the page shows.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeColourClips } from '../../scripts/sample/colour-clips.ts';
import { makeSong } from '../../scripts/sample/song.ts';
import { askService } from '../support/ask-service.ts';
import { patienceMs } from '../support/patience.ts';
import { type Stage, setStage, signIn } from './harness.ts';

const CLIPS = 10;

let stage: Stage;
let page: Page;
let song: string;
let waltz: string;
let clips: string[];

beforeAll(async () => {
  stage = await setStage();
  // The songs come back in the order of their calls, so song is the one at 120 bpm and waltz the
  // slower one at 90.
  const [app, footage, ...music] = await Promise.all([
    stage.launch(),
    makeColourClips(stage.folder, CLIPS),
    makeSong(stage.folder, 'Last dance.mp3', { bpm: 120, seconds: 12 }),
    makeSong(stage.folder, 'Slow waltz.mp3', { bpm: 90, seconds: 12 }),
  ]);
  page = app.page;
  clips = footage;
  [song, waltz] = music;
  await signIn(stage, page, 'editor@example.com');
});
afterAll(() => stage.remove());

/**
 * Looked up anew at each use, so it follows the cards as they are deleted. It matches all chapters
 * at once, which is why the deletions take the first.
 */
const chapter = () => page.locator('.hm-card');
const status = (text: string) =>
  chapter().locator('.hm-pill', { hasText: text }).waitFor({ timeout: patienceMs() });

test('an outro is made on its page, plays in the monitor, and is there when its movie opens again', async () => {
  await page.getByRole('button', { name: 'Full movie' }).click();
  // Each deletion moves the next card to the front. After four rounds a single card is left, and
  // it has to be the outro.
  for (let others = 4; others > 0; others -= 1) {
    await chapter().first().hover();
    await chapter().first().getByRole('button', { name: 'Delete chapter' }).click();
  }
  await chapter().getByText('Outro').click();
  stage.choose(waltz);
  await page.getByRole('button', { name: 'Choose song' }).click();
  // The button's new name shows that the song was taken. Only then are the clips put up as the
  // next choice, so that they cannot answer the song's dialog.
  await page.getByRole('button', { name: 'Change song' }).waitFor({ timeout: patienceMs() });
  stage.choose(...clips);
  await page.getByText('Drop your footage').click();
  // Card, page and bar say the same of a song that is too slow, and the page leads to another one.
  await chapter().locator('.hm-meta', { hasText: 'needs a faster song' }).waitFor();
  await status('Setup');
  // Pressed although the song is too slow: the answer has to be the reason, not a job.
  await page.getByRole('button', { name: 'Generate full movie' }).click();
  await page.getByText('Outro needs a faster song').waitFor();
  await page.getByRole('button', { name: 'Switch', exact: true }).click();
  stage.choose(song);
  // Enter goes to whatever has the focus after Switch, so the focus must have landed where the
  // song dialog is opened.
  await page.keyboard.press('Enter');
  await status('Ready');
  // A count does not wait. It is conclusive here because the card already says Ready.
  expect(await page.getByText('needs a faster song').count()).toBe(0);
  // Behind another product nobody finds what plays.
  const isHeard = () =>
    page.evaluate(() => [...document.querySelectorAll('audio')].some(({ paused }) => !paused));
  await chapter().locator('[data-song-play]').click();
  await expect.poll(isHeard).toBe(true);
  await page.getByRole('button', { name: 'Highlights' }).click();
  await expect.poll(isHeard).toBe(false);
  // Without exact, names match in part and in any case, so "Generate full movie" would match as
  // well.
  await page.getByRole('button', { name: 'Full movie', exact: true }).click();
  await status('Ready');
  // What a film fails at may be a clip or its song: a chapter must let its user change them.
  await askService(`${stage.service.address}/control/fail`, { work: 'jobs' });
  await page.getByRole('button', { name: 'Generate full movie' }).click();
  await status('Failed');
  await page.getByRole('button', { name: 'Back to files and song' }).click();
  await status('Ready');
  // Nothing lifts the failure asked for above: it is expected to be spent on one job, so this
  // second try goes through.
  await page.getByRole('button', { name: 'Generate full movie' }).click();
  await status('Done');

  await page.getByRole('button', { name: 'Monitor', exact: true }).click();
  await page.getByRole('button', { name: 'Play', exact: true }).click();
  // A film that is loaded but stands still stays at 0, so only a growing time proves that it
  // plays.
  await expect
    .poll(() =>
      page.locator('video.film-video').evaluate((film: HTMLVideoElement) => film.currentTime),
    )
    .toBeGreaterThan(0.5);

  await page.getByRole('button', { name: 'Back to files and song' }).click();
  // The chapter's head stays at the top, above what comes into sight there.
  const isSeen = await page.getByRole('button', { name: 'Change song' }).evaluate((button) => {
    // Scrolls by the distance between both tops: with the button at 400 and the page at 60, by
    // 340, which puts the button at the page's upper edge. If the head covered it even after it
    // got the focus, the point 5 pixels inside would belong to the head and the answer would be
    // false.
    const shown = button.closest('.hm-page') as Element;
    shown.scrollTop += button.getBoundingClientRect().top - shown.getBoundingClientRect().top;
    button.focus();
    const { x, y } = button.getBoundingClientRect();
    return button.contains(document.elementFromPoint(x + 5, y + 5));
  });
  expect(isSeen).toBe(true);
  // Changing a clip's tag calls for a new film, so the way back to the finished one has to be
  // offered.
  await page.locator('.mp-card').first().click();
  await page.getByRole('button', { name: 'Generate full movie' }).waitFor();
  await page.getByTitle('Back to the finished film').click();
  await status('Done');

  await page.reload();
  await status('Done');
  await page.getByRole('button', { name: 'Show projects' }).click();
  await page.getByRole('button', { name: /^Open project/ }).click();
  await status('Done');
  // The deleted chapters must not come back with the reopened movie.
  expect(await chapter().count()).toBe(1);
});

test('an outro that is made anew leaves the first one whole, with its song, wherever that is opened', async () => {
  // At 16 seconds against 12, the length alone tells the two outros apart from here on.
  const other = await makeSong(stage.folder, 'First kiss.mp3', { bpm: 130, seconds: 16, key: 5 });
  const length = (text: string) => chapter().getByText(text).waitFor({ timeout: patienceMs() });
  await chapter().getByText('Outro').click();
  await length('0:12 ·');
  await page.getByRole('button', { name: 'New outro' }).click();
  stage.choose(other);
  await page.getByRole('button', { name: 'Change song' }).click();
  await chapter().getByText('First kiss.mp3').waitFor();
  await status('Ready');
  await page.getByRole('button', { name: 'Generate full movie' }).click();
  await length('0:16 ·');

  await page.getByRole('button', { name: 'Show projects' }).click();
  await page.getByRole('button', { name: 'CRM', exact: true }).click();
  await page.getByRole('tab', { name: /^Projects/ }).click();
  // Beside the try that failed.
  const films = page.getByRole('row').filter({ hasText: 'Outro' }).filter({ hasText: 'Ready' });
  // Rows arrive late and a count does not wait, so it is asked until both finished outros are
  // listed.
  await expect.poll(() => films.count()).toBe(2);
  await films
    .last()
    .getByRole('button', { name: /^Open project/ })
    .focus();
  await page.keyboard.press('Enter');
  // The last row is the older outro, as its 12 seconds show.
  await page.getByText('0:00 / 0:12').waitFor();
  await page.getByRole('button', { name: 'GENERATE', exact: true }).click();
  await page.getByText('ROUND 2 · FULL FILM').waitFor({ timeout: patienceMs() });
  // Round 2 of the older outro must keep its own song. Had it taken the newer one, the clock would
  // end at 0:16.
  await page.getByText('0:00 / 0:12').waitFor();

  // The movie itself still holds the newer outro, whatever was done to the older one.
  await page.getByRole('button', { name: 'Full movie', exact: true }).click();
  await length('0:16 ·');
});

/*
 * Crashes the page of a running application after a song was added, then reaches the same browser
 * through its devtools address and looks for the song's title there. The page object from the
 * launch is of no use after the crash, so the check goes through new connections.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeSong } from '../../scripts/sample/song.ts';
import {
  devtoolsAddress,
  drivePage,
  isMainPage,
  type Stage,
  setStage,
  signIn,
  until,
} from './harness.ts';

let stage: Stage;
beforeAll(async () => {
  stage = await setStage();
});
afterAll(() => stage.remove());

test('a window whose page crashed goes on with the film that it showed', async () => {
  const { page } = await stage.launch();
  await signIn(stage, page, 'editor@example.com');
  stage.choose(await makeSong(stage.folder, 'First dance.mp3', { bpm: 120, seconds: 8 }));
  await page.getByRole('button', { name: /Drop your song/ }).click();
  await page.getByText('First dance').first().waitFor();
  // The title on screen does not prove that anything was stored, so the crash waits for this
  // entry.
  await page.waitForFunction(() => sessionStorage.getItem('tovix.shown.v1'));
  const devtools = await page.context().newCDPSession(page);
  // It cannot answer any more.
  devtools.send('Page.crash').catch(() => {});
  const address = await until(() => devtoolsAddress(stage.userData), 'the browser');
  // Each try connects anew, as the page may still be on its way back.
  const again = await until(async () => {
    const { browser, page: next } = await drivePage(address, isMainPage);
    const isThere = await next
      .getByText('First dance')
      .first()
      .waitFor({ timeout: 5000 })
      .then(
        () => true,
        () => false,
      );
    await browser.close();
    return isThere;
  }, 'the film');
  expect(again).toBe(true);
});

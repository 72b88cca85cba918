/*
 * Makes a film from a day of coloured clips and one clip with a spoken toast, and checks that the
 * film opens with the toast. The plan is checked by the words that were recognised, the finished
 * movie by the colour of its first shot.
 */
import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  COLOUR_DAY,
  makeColourClips,
  makeColourDay,
  readColourShots,
} from '../../scripts/sample/colour-clips.ts';
import { makeSong } from '../../scripts/sample/song.ts';
import { canSpeak } from '../../scripts/sample/voices.ts';
import { hasRecogniser } from '../../service/scans/recogniser.ts';
import { savedFilm } from '../support/open-film.ts';
import { generateFilm, walkToTags } from '../support/walk-road.ts';
import { type Stage, setStage, signIn, until } from './harness.ts';

const run = promisify(execFile);

const SAID = 'please raise your glass to my best friend and her husband';
/**
 * Colours are counted from 0, so with two clips for each key of COLOUR_DAY the first free one is
 * twice the number of keys.
 */
const CLIPS_EACH = 2;
/** The colour after those of the day. */
const TOAST = CLIPS_EACH * Object.keys(COLOUR_DAY).length;

const canHear = (await canSpeak()) && (await hasRecogniser());

let stage: Stage;
let page: Page;

beforeAll(async () => {
  stage = await setStage();
  ({ page } = await stage.launch());
  await signIn(stage, page, 'editor@example.com');
});
afterAll(() => stage.remove());

const makeToast = async (folder: string): Promise<string> => {
  const [silent = ''] = await makeColourClips(folder, 1, { after: TOAST });
  const toast = join(folder, 'Toast.mp4');
  // The voice starts after 600 ms, and apad lets silence follow it without end.
  const speech = `flite=text='${SAID}':voice=slt,adelay=600,apad`;
  const inputs = ['-i', silent, '-f', 'lavfi', '-i', speech];
  // The padded sound would never end, so -shortest stops the file with the picture. That is copied
  // as it is, which keeps its colour.
  await run('ffmpeg', ['-v', 'error', ...inputs, '-c:v', 'copy', '-shortest', toast]);
  return toast;
};

test.skipIf(!canHear)('a film opens with the speech that is found in its footage', async () => {
  const { folder } = stage;
  const [day, toast, ...songs] = await Promise.all([
    makeColourDay(folder, CLIPS_EACH),
    makeToast(folder),
    makeSong(folder, 'First dance.mp3', { bpm: 120, seconds: 9 }),
    makeSong(folder, 'Last dance.mp3', { bpm: 126, seconds: 9, key: 3 }),
  ]);
  // The toast goes in last, so its place at the start of the film cannot come from the order of
  // the clips.
  await walkToTags(stage, page, { songs, clips: [...day, toast] });
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await button('2 Footage').click();
  await button('Speeches').click();
  await button('4 Tag').click();
  await generateFilm(page);
  const round = await until(async () => (await savedFilm(page)).drafts?.[0] ?? null, 'Round 1');
  const [spoken] = round.documentary?.plan?.clips ?? [];
  expect(spoken).toMatchObject({ path: toast, text: expect.stringMatching(/best friend/i) });
  const [opening] = await readColourShots(round.moviePath ?? '');
  expect(opening?.clip).toBe(TOAST);
});

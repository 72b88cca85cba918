import { basename } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeColourClips } from '../../scripts/sample/colour-clips.ts';
import { beatTimes, makeSong } from '../../scripts/sample/song.ts';
import { askService } from '../support/ask-service.ts';
import { scanOf } from '../support/film.ts';
import { openFilm, savedFilm } from '../support/open-film.ts';
import { ended, type RunningApplication, type Stage, setStage, signIn, until } from './harness.ts';

const PLAN = { bpm: 120, seconds: 12 };
const CLIP_SECONDS = 5;
const INTERRUPTED = 'The upload was interrupted. Press Generate to go on.';

let stage: Stage;
let app: RunningApplication;
let clips: string[];
let song: string;

beforeAll(async () => {
  stage = await setStage();
  [app, clips, song] = await Promise.all([
    stage.launch(),
    makeColourClips(stage.folder, 5, { seconds: CLIP_SECONDS }),
    makeSong(stage.folder, 'First dance.wav', PLAN),
  ]);
});
afterAll(() => stage.remove());

const control = (path: string, body?: unknown) =>
  askService(`${stage.service.address}/control/${path}`, body);
const jobs = (): Promise<{ status: string }[]> => control('jobs');
const button = (name: string) => app.page.getByRole('button', { name, exact: true });
const seen = (text: string) => app.page.getByText(text).waitFor({ timeout: 120_000 });

/** A film that lacks nothing but its making. */
const openReadyFilm = (page: Page) => {
  const files = clips.map((path) => ({
    ...{ path, name: basename(path), duration: CLIP_SECONDS, tag: 'party', tagTouched: true },
  }));
  const beats = beatTimes(PLAN);
  const downbeats = beats.filter((_beat, index) => index % 4 === 0);
  return openFilm(page, {
    ...{ projectId: 'proj_first', stepIndex: 3, stepOrderVersion: 1, weddingDate: '2026-06-20' },
    songs: [{ path: song, name: 'First dance', duration: PLAN.seconds, trimEnd: PLAN.seconds }],
    songAnalyses: { [song]: { bpm: PLAN.bpm, beats, downbeats, segments: [] } },
    sections: [{ id: 'party', label: 'Party', start: 0, end: PLAN.seconds }],
    dupScan: scanOf(files),
    files,
  });
};

/** From the page that tells of an interruption. */
const generateAgain = async () => {
  await button('Generate').click();
  await app.page.getByRole('heading', { name: 'Tag your clips' }).waitFor();
  await button('Generate').click();
};

const switchTo = async (email: string) => {
  await button('Account').click();
  await button('Log out').click();
  await app.page.getByRole('dialog').getByRole('button', { name: 'Log out' }).click();
  await signIn(stage, app.page, email);
};

test('a film goes on wherever it was interrupted, for its owner alone', async () => {
  await signIn(stage, app.page, 'editor@example.com');
  await openReadyFilm(app.page);

  // Killed while the footage goes up.
  await control('hold', { path: '/jobs/*/upload-slot' });
  await button('Generate').click();
  await until(async () => (await jobs()).length === 1, 'the first job');
  await until(
    () => app.page.evaluate(() => window.tovixProjectStorage.listProjects()[0]?.cloudJobId),
    'the project to know its job',
  );
  app.process.kill('SIGKILL');
  await ended(app.process);
  app = await stage.launch();
  await button('Open').click();
  await seen(INTERRUPTED);
  await until(async () => (await jobs())[0]?.status === 'cancelled', 'the end of its job');

  // Loaded anew while it goes up again.
  await generateAgain();
  await until(async () => (await jobs()).length === 2, 'the second job');
  await app.page.reload();
  await seen(INTERRUPTED);
  await control('release', { path: '/jobs/*/upload-slot' });

  // Signed out while the service is at work.
  await control('hold', { work: 'jobs', progress: 50 });
  await generateAgain();
  await seen('Understanding every moment…');
  await switchTo('other@example.com');
  await button('Projects').first().click();
  await seen('No saved projects yet');
  expect(await app.page.getByText('Your last film is not finished yet.').count()).toBe(0);
  await switchTo('editor@example.com');
  await button('Open').click();
  await seen('Understanding every moment…');
  await control('release', { work: 'jobs' });

  // Loaded anew while the film is rendered.
  await until(async () => (await savedFilm(app.page)).review, 'the review', 120_000);
  await app.page.reload();
  const { drafts, projectId } = await until(
    async () => {
      const film = await savedFilm(app.page);
      return film.drafts?.length ? film : null;
    },
    'Round 1',
    120_000,
  );
  expect([drafts?.length, projectId]).toEqual([1, 'proj_first']);
  expect((await jobs()).map(({ status }) => status)).toEqual(['done', 'cancelled', 'cancelled']);
}, 600_000);

/*
 * Takes one film through a chain of interruptions: a kill, reloads, cancellations and changes of
 * account. Control calls hold the service at a chosen stage, so that each interruption strikes
 * while the work is surely under way. The steps build on each other, since each new try adds a job
 * and the later checks count them. At the end a single job may be done and those before it must be
 * cancelled.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { StoredFlow } from '../../common/films/flow.ts';
import { askService } from '../support/ask-service.ts';
import { openFilm, savedFilm } from '../support/open-film.ts';
import { makeReadyFilm } from '../support/ready-film.ts';
import { ended, type RunningApplication, type Stage, setStage, signIn, until } from './harness.ts';

const INTERRUPTED = 'The upload was interrupted.';

let stage: Stage;
let app: RunningApplication;
let film: StoredFlow;

beforeAll(async () => {
  stage = await setStage();
  [app, film] = await Promise.all([stage.launch(), makeReadyFilm(stage.folder, 'proj_first')]);
});
afterAll(() => stage.remove());

/**
 * Without a body it reads, as for the jobs; with one it tells the service what to hold or release.
 */
const control = (path: string, body?: unknown) =>
  askService(`${stage.service.address}/control/${path}`, body);
/**
 * The newest job comes first, on which each check of the first entry relies.
 */
const jobs = (): Promise<{ id: string; status: string }[]> => control('jobs');
/**
 * Reads app at each call, because the kill below puts a new application in its place.
 */
const button = (name: string) => app.page.getByRole('button', { name, exact: true });
const seen = (text: string) => app.page.getByText(text).waitFor();

/** So many were made, and the film knows the last one. */
const jobIsKnown = (count: number) =>
  until(async () => {
    // For count 2 there must be exactly one earlier job. The saved id matters as much: an
    // interruption before it is stored would test a film that knows of no job.
    const [last, ...earlier] = await jobs();
    return earlier.length === count - 1 && (await savedFilm(app.page)).cloudJobId === last?.id;
  }, `job ${count}`);

const switchTo = async (email: string) => {
  await button('Account').click();
  await button('Log out').click();
  // The menu's own button has the same name, so the confirming one is sought inside the dialog.
  await app.page.getByRole('dialog').getByRole('button', { name: 'Log out' }).click();
  await signIn(stage, app.page, email);
};

test('a film goes on wherever it was interrupted, for its owner alone', async () => {
  await signIn(stage, app.page, 'editor@example.com');
  await openFilm(app.page, film);

  // Killed while the footage goes up.
  await control('hold', { path: '/jobs/*/upload-slot' });
  await button('Generate').click();
  await until(async () => (await jobs()).length === 1, 'the first job');
  // The service may have the job before the project has noted it. A kill between the two would
  // leave nothing to find again.
  await until(
    () => app.page.evaluate(() => window.tovixProjectStorage.listProjects()[0]?.cloudJobId),
    'the project to know its job',
  );
  // SIGKILL leaves no time to save or to tell the page, so the next start has only what was stored
  // before.
  app.process.kill('SIGKILL');
  // The new start uses the same folders, so the old process has to be gone first.
  await ended(app.process);
  app = await stage.launch();
  await button('Open').click();
  await seen(INTERRUPTED);
  await until(async () => (await jobs())[0]?.status === 'cancelled', 'the end of its job');

  // Loaded anew while it goes up again.
  await button('Try again').click();
  await jobIsKnown(2);
  await app.page.reload();
  await seen(INTERRUPTED);

  // Cancelled in the list of projects while it goes up.
  await button('Try again').click();
  await jobIsKnown(3);
  // A new project from the CRM would end it too.
  await button('Projects').click();
  await button('All projects').click();
  await button('CRM').click();
  await app.page.getByRole('tab', { name: 'Projects' }).click();
  await button('New project').click();
  await seen('Its footage is still uploading');
  // Declining must leave the upload running, for it is cancelled from the list only afterwards.
  await app.page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();
  await button('Projects').click();
  await button('All projects').click();
  await button('Cancel').click();
  await until(async () => (await jobs())[0]?.status === 'cancelled', 'the end of the third job');
  await button('Highlights').click();
  await seen(INTERRUPTED);

  // Cancelled where its progress is shown.
  await button('Try again').click();
  await jobIsKnown(4);
  // Logging out would end it too.
  for (const way of ['Log out', 'Switch account']) {
    await button('Account').click();
    await button(way).click();
    await seen('Footage is still uploading');
    await app.page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();
  }
  await button('Cancel').click();
  // Cancelling on purpose leads back to the film's files and song, not to the message about an
  // interruption.
  await seen('First dance · 5 files · 1 section');
  await until(async () => (await jobs())[0]?.status === 'cancelled', 'the end of the fourth job');
  await control('release', { path: '/jobs/*/upload-slot' });

  // Signed out while the service is at work.
  await control('hold', { work: 'jobs', progress: 50 });
  await button('Generate').click();
  await app.page.getByRole('heading', { name: 'Tag your clips' }).waitFor();
  // The first press only led to the tags; this one starts the fifth job.
  await button('Generate').click();
  await seen('Understanding every moment…');
  await switchTo('other@example.com');
  await button('Projects').first().click();
  await seen('No saved projects yet');
  // A count does not wait, so it comes after the empty list has shown up.
  expect(await app.page.getByText('Your last film is not finished yet.').count()).toBe(0);
  await switchTo('editor@example.com');
  await seen('Understanding every moment…');
  await control('release', { work: 'jobs' });

  // Loaded anew while the film is rendered.
  await until(async () => (await savedFilm(app.page)).review, 'the review');
  await app.page.reload();
  const { drafts, projectId } = await until(async () => {
    const film = await savedFilm(app.page);
    return film.drafts?.length ? film : null;
  }, 'Round 1');
  // One draft, not two: the reload must neither lose the film nor have it made twice.
  expect([drafts?.length, projectId]).toEqual([1, 'proj_first']);
  const [last, ...earlier] = (await jobs()).map(({ status }) => status);
  // The set folds the four earlier jobs into one entry, so a single other status among them would
  // show.
  expect([last, new Set(earlier)]).toEqual(['done', new Set(['cancelled'])]);

  // Made anew of other clips, and cancelled: the finished film stays in reach.
  await control('hold', { path: '/jobs/*/upload-slot' });
  await app.page.getByRole('button', { name: /Tag$/ }).click();
  await app.page.getByRole('button', { name: /^Party/ }).click();
  // Gives a clip another tag, so that Generate has something new to make.
  await app.page.locator('[data-clip-idx="0"]').click();
  await button('Generate').click();
  await button('Cancel').click();
  await button('Back to the finished film').click();
  await button('GENERATE').waitFor();
  // The cancelled try must leave the saved drafts exactly as they were.
  expect((await savedFilm(app.page)).drafts).toEqual(drafts);
});

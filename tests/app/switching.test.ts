/*
 * Drives a launched application through its page to check that two films made side by side keep
 * their own clips, rounds and cloud jobs, and that relinking a moved folder also reaches the
 * chapters of the full movie. The stage, the page and two ready films are made once and shared.
 * The first test holds the job service while it switches between films and products, then compares
 * what was saved with what the service was told. The second adds a film of its own and renames
 * that film's folder on disk.
 */
import { renameSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { StoredFlow } from '../../common/films/flow.ts';
import { fullMovieOf } from '../../common/projects/legacy-project.ts';
import { restoreRoundParts } from '../../ui/film/stored-rounds.ts';
import { askService } from '../support/ask-service.ts';
import { savedFilm } from '../support/open-film.ts';
import { makeReadyFilm } from '../support/ready-film.ts';
import { type Stage, setStage, signIn, until } from './harness.ts';

let stage: Stage;
let page: Page;
let films: StoredFlow[];

beforeAll(async () => {
  stage = await setStage();
  // The launch and both films run side by side. Promise.all keeps the order of its calls, so the
  // application comes first and the films follow as Ada, then Lia.
  const [app, ...made] = await Promise.all([
    stage.launch(),
    makeReadyFilm(stage.folder, 'proj_ada'),
    makeReadyFilm(stage.folder, 'proj_lia'),
  ]);
  ({ page } = app);
  films = made;
  await signIn(stage, page, 'editor@example.com');
});
afterAll(() => stage.remove());

const control = (path: string, body?: unknown) =>
  askService(`${stage.service.address}/control/${path}`, body);
const button = (name: string) => page.getByRole('button', { name, exact: true });

const open = async (id: string) => {
  await button('Projects').click();
  await page.getByTitle(id, { exact: true }).click();
  // The click only starts the switch. Without this wait, the next click could still land on the
  // film shown before.
  await until(async () => (await savedFilm(page)).projectId === id, `the film ${id}`);
};

const hasRound = (id: string) =>
  until(async () => {
    const { projectId, drafts } = await savedFilm(page);
    // Id and rounds are read from one saved state, so a round of the film shown before cannot
    // count for this one.
    return projectId === id && drafts?.length;
  }, `Round 1 of ${id}`);

/** The folders of all that belongs to a film, and the project that its job was made from. */
const belongings = async (id: string) => {
  const project = await page.evaluate((id) => window.tovixProjectStorage.loadProject(id), id);
  const { files = [], songs = [], drafts = [], cloudJobId } = project?.flow ?? {};
  const picks = restoreRoundParts(drafts ?? []).flatMap((round) => round.picks ?? []);
  const paths = [...(files ?? []), ...(songs ?? [])].map(({ path = '' }) => path);
  const { settings } = await control(`jobs/${cloudJobId}`);
  // A set with one folder means that nothing came from elsewhere. A file without a path would show
  // too, because dirname('') gives '.'.
  return {
    folders: new Set([...paths, ...picks.map(({ file }) => file)].map(dirname)),
    rounds: drafts?.length,
    source: settings.clientProjectId,
  };
};

test('two films that are made at the same time, and left for each other, keep what is theirs', async () => {
  await page.evaluate(
    (flows) =>
      window.tovixProjectStorage.saveProjects(
        flows.map((flow) => {
          const id = flow.projectId ?? '';
          return { id, name: id, renamed: true, flow };
        }),
      ),
    films,
  );
  await page.evaluate(() => localStorage.setItem('tovix.flags.reelsTemplates', '1'));
  // The flag and the projects outlast the reload, and the page starts anew with both.
  await page.reload();
  // Held before the first Generate, so that neither job ends while the test is still switching.
  await control('hold', { work: 'jobs', progress: 50 });
  for (const id of ['proj_ada', 'proj_lia']) {
    await open(id);
    await button('Generate').click();
    await page.getByText('Understanding every moment…').waitFor();
  }
  // The header there does not tell of it.
  for (const product of ['Full movie', 'Reels']) {
    await button(product).click();
    await page.locator('.background-run', { hasText: 'Making the highlights' }).click();
    await page.getByText('Understanding every moment…').waitFor();
  }
  await control('release', { work: 'jobs' });
  // Left while its first round is rendered.
  await until(async () => (await savedFilm(page)).review, 'the review');
  // Lia was opened last, so going to Ada first leaves Lia just after its review is saved.
  for (const id of ['proj_ada', 'proj_lia']) {
    await open(id);
    await hasRound(id);
  }
  for (const id of ['proj_ada', 'proj_lia'])
    await expect
      .poll(() => belongings(id))
      .toEqual({
        folders: new Set([`${stage.folder}/${id}`]),
        rounds: 1,
        source: id,
      });
});

test('a folder that was moved is found once for all films of its wedding', async () => {
  const flow = await makeReadyFilm(stage.folder, 'proj_mia');
  const files = flow.files?.map((file) => ({ ...file, tag: 'outdoor' }));
  await page.evaluate(
    (flow) =>
      window.tovixProjectStorage.saveProjects([
        { id: 'proj_mia', name: 'proj_mia', renamed: true, flow },
      ]),
    { ...flow, files },
  );
  await open('proj_mia');
  const chapters = page.locator('.hm-card .hm-meta');
  const clips = async () => (await chapters.allInnerTexts()).join();
  await button('Full movie').click();
  // The texts are joined by commas, so this asks for five files in the first and in the last of
  // them.
  await expect.poll(clips).toMatch(/^5 files,.*,5 files$/);
  const before = await clips();

  const archive = join(stage.folder, 'Archive');
  // The saved paths still point to the old folder after this, which is what makes relinking
  // necessary.
  renameSync(join(stage.folder, 'proj_mia'), archive);
  await button('Highlights').click();
  stage.choose(archive);
  await button('Relink…').click();
  // While no files are saved this gives undefined, so the wait goes on.
  const isFound = async () =>
    (await savedFilm(page)).files?.every(({ path }) => dirname(path) === archive);
  await until(isFound, 'the clips');

  await button('Full movie').click();
  const folders = async () => {
    // The full movie is read through the desktop bridge and not from the page. If no movie is
    // found the set stays empty and cannot equal the one expected.
    const movies = (await page.evaluate(() => window.desktopBridge?.listProjects())) ?? [];
    const paths = movies
      .flatMap((movie) => fullMovieOf(movie)?.chapters ?? [])
      .flatMap(({ flow }) => flow?.files?.map(({ path }) => path) ?? []);
    return new Set(paths.map(dirname));
  };
  await expect.poll(folders).toEqual(new Set([archive]));
  // Relinking changes paths only; the file counts of the chapters have to stay as they were.
  expect(await clips()).toBe(before);
});

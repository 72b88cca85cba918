/*
 * Drives the project list of a running application in one page, as a user would with mouse and
 * keys. Each test first puts its projects in place, as jobs at the service, as films in the page's
 * storage or as projects saved through the desktop bridge. It then has the list read again and
 * opens, renames, cancels or removes rows. Stage, page and account are shared and nothing is
 * cleared between tests, so names and ids must not repeat. The last test logs the account out, so
 * tests that need that account have to stand before it.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ProjectRecord } from '../../common/projects/highlights-project.ts';
import type { LegacyProject } from '../../common/projects/legacy-project.ts';
import type {} from '../../ui/projects/storage/tovix-project-storage.ts';
import type { JobSettings } from '../../ui/service/job-settings.ts';
import { askService } from '../support/ask-service.ts';
import { smallReview } from '../support/board.ts';
import { hearClicks } from '../support/heard-clicks.ts';
import { savedFilm } from '../support/open-film.ts';
import { type Stage, setStage, signIn, until } from './harness.ts';

let stage: Stage;
let page: Page;
/**
 * Sent by createJob along with each new job; the calls to the service's control paths go without
 * it.
 */
let token: string | undefined;

beforeAll(async () => {
  stage = await setStage();
  ({ page } = await stage.launch());
  await signIn(stage, page, 'studio@example.com');
  // Read only after signing in, because the token is taken from what the sign-in left in the
  // desktop's store.
  const saved = await page.evaluate(() => window.desktopBridge?.authSecureLoad());
  token = saved?.tokens?.access_token;
});
afterAll(() => stage.remove());

/**
 * Steers the service from outside the page: sets a job's state, or holds, answers and releases
 * chosen paths.
 */
const control = (path: string, body?: unknown) =>
  askService(`${stage.service.address}/control/${path}`, body);

/**
 * Makes a job that names one file without sending any footage. A job without a given state is
 * listed as "Uploading…".
 */
const createJob = async (name: string, settings: JobSettings, state?: unknown): Promise<string> => {
  const { jobId } = await askService(
    `${stage.service.address}/jobs`,
    { name, files: [{ filename: 'a.mp4' }], settings },
    token,
  );
  // The state needs a second call, since its path holds the id that the first one returns.
  if (state) await control(`jobs/${jobId}`, state);
  return jobId;
};

/**
 * Runs inside the page, so the page must have loaded its storage. A list that is already shown is
 * not relied on to change; showProjects comes after it.
 */
const saveFilms = (...projects: ProjectRecord[]) =>
  page.evaluate((films) => window.tovixProjectStorage.saveProjects(films), projects);

/**
 * The pair is passed as a constant tuple so that id and data keep their own types inside the page.
 */
const saveProject = (id: string, project: LegacyProject) =>
  page.evaluate(([id, data]) => window.desktopBridge?.saveProject(id, data), [
    id,
    project,
  ] as const);

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * The heading must match as a whole: "draft 5" does not find the row of "draft 50". The row is
 * looked up at each use, so a renamed film is found by its new name alone.
 */
const row = (name: string) =>
  page.locator('.project-row').filter({ has: page.getByRole('heading', { name, exact: true }) });

/** From wherever the page is; the lists are read anew. */
const showProjects = async (tab = 'Highlights') => {
  await page.reload();
  // The page may come back in a product with a Projects panel or in one with a single button to
  // the list, depending on what was open before.
  const [panel, fromProduct] = [button('Projects'), button('Show projects')];
  // isVisible below answers at once without waiting, so one of the two buttons has to be there
  // before the way is chosen.
  await panel.or(fromProduct).waitFor();
  if (await fromProduct.isVisible()) await fromProduct.click();
  else {
    await panel.click();
    await button('All projects').click();
  }
  await page.getByRole('tab', { name: tab }).click();
};

/**
 * Clicks in the middle of the row, 6 pixels above its lower edge: at 800 by 80 that is x 400, y
 * 74. The point is meant to miss the heading, which takes a rename, and the row's own buttons.
 */
const open = async (name: string) => {
  const { width = 0, height = 0 } = (await row(name).boundingBox()) ?? {};
  await row(name).click({ position: { x: width / 2, y: height - 6 } });
};

/**
 * Only names a path for each clip, such as /day/a.mp4 for a.mp4; no file is made there.
 */
const clips = (...names: string[]) => names.map((name) => ({ path: `/day/${name}`, name }));

test('a film that another computer made opens from the service alone', async () => {
  // The job names a project that no test saves on this computer, so the board can come only from
  // the job's results.
  const jobId = await createJob(
    'Maya & Tom',
    { mode: 'veloran', clientProjectId: 'proj_elsewhere', weddingDate: '2026-06-20' },
    { status: 'done', results: { selectedClipsUrl: smallReview() } },
  );
  await showProjects();
  await open('Maya & Tom');
  await page.getByText('Board restored from the cloud.').waitFor();
  await page.getByText('2 / 2 cuts').waitFor();
  // The job id and the date come from the service, while the files stay empty because this
  // computer has none of the footage.
  expect(await savedFilm(page)).toMatchObject({
    ...{ cloudJobId: jobId, files: [], weddingDate: '2026-06-20' },
  });
  await button('GENERATE').click();
  await page.getByText('Locate the original music in Song before Generate.').waitFor();
});

test('films open from the list as they were left; one that is removed stays away', async () => {
  // One clip against two, so that a film shown with the other one's files is noticed.
  const files = { first: clips('a.mp4'), second: clips('b.mp4', 'c.mp4') };
  for (const [name, own] of Object.entries(files)) {
    const flow = { projectId: `proj_${name}`, files: own, stepIndex: 1, stepOrderVersion: 1 };
    await saveFilms({ id: `proj_${name}`, name, renamed: true, savedAt: 1, flow });
  }
  // The first film is opened again after the second, so that opening has to replace what an
  // earlier film left, in both directions.
  for (const name of ['first', 'second', 'first'] as const) {
    await showProjects();
    // What other products have on its way would end with the page.
    await page.evaluate(() => void Object.assign(window, { isSamePage: true }));
    await open(name);
    await page.locator('[data-step="footage"]').waitFor();
    // Polled, because the film may be saved a moment after its step is shown.
    await expect
      .poll(() => savedFilm(page))
      .toMatchObject({ projectId: `proj_${name}`, files: files[name] });
    // The mark is lost with any page load. It is set after showProjects, which reloads, so finding
    // it here proves that the film opened within the same page.
    expect(await page.evaluate(() => 'isSamePage' in window)).toBe(true);
  }

  await button('Projects').click();
  // Pressed by key, so that the focus is on a button when the question opens and has to go
  // somewhere when it closes.
  await button('Delete project').first().press('Enter');
  await page.getByRole('dialog', { name: 'Delete project?' }).waitFor();
  await page.keyboard.press('Escape');
  // The panel went with the question: the keyboard goes on from its button.
  await button('Projects').and(page.locator(':focus')).waitFor();
  await button('Projects').click();
  await button('All projects').click();
  // Enter on the name has to start the same rename as a double-click, and the typed text has to
  // replace the old name entirely, since the row is then looked up by its exact new name.
  await row('first').getByTitle('Double-click to rename').press('Enter');
  await page.keyboard.type('Noa & Dan');
  await page.keyboard.press('Enter');
  await row('Noa & Dan').getByRole('button', { name: 'Remove' }).click();
  await page.getByText('"Noa & Dan" will be removed permanently.').waitFor();
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await row('Noa & Dan').waitFor({ state: 'detached' });
  // Reads the list again, to show that the film is gone from storage and not just from the view.
  await showProjects();
  // count does not wait: without this line a list that is still empty would pass as one without
  // the film.
  await row('second').waitFor();
  expect(await row('Noa & Dan').count()).toBe(0);
});

test('a finished film opens from the list and is left for it again, and the window never waits for the disk', async () => {
  const cloudJobId = await createJob(
    'Ella & Ben',
    { mode: 'veloran', clientProjectId: 'proj_finished' },
    { status: 'done' },
  );
  const flow = { projectId: 'proj_finished', files: clips('A1.mp4'), cloudJobId };
  // The saved flow already holds the review as well as the job's id, so the board is there before
  // the service says anything.
  await saveFilms({ id: 'proj_finished', savedAt: 1, flow: { ...flow, review: smallReview() } });
  await showProjects();
  await page.evaluate(() => {
    const open = XMLHttpRequest.prototype.open;
    // Notes where a blocking request was made. The third argument of open is false for those; when
    // it is left out, the request is asynchronous. A plain function is used because the request
    // itself arrives as this.
    XMLHttpRequest.prototype.open = function (this: XMLHttpRequest, ...sent: unknown[]) {
      if (sent[2] === false) document.body.dataset.waited = new Error('Waited').stack;
      return open.apply(this, sent as Parameters<typeof open>);
    };
    // A busy computer takes a while to draw the film that opens.
    const drawing = new MutationObserver((changes) => {
      const isFilm = (node: Node) => node instanceof Element && node.matches('[data-film]');
      if (!changes.some(({ addedNodes }) => [...addedNodes].some(isFilm))) return;
      // Stops watching before the delay, so that the page is held up once and not for each later
      // change.
      drawing.disconnect();
      const start = performance.now();
      // An empty loop on purpose: it keeps the page's only thread busy for a second, which a timer
      // would not do.
      while (performance.now() - start < 1000);
      document.body.dataset.wasBusy = 'yes';
    });
    drawing.observe(document.body, { childList: true, subtree: true });
  });
  await open('Ella & Ben');
  await page.getByText('2 / 2 cuts').waitFor();
  // Goes back through the panel and not through showProjects, whose reload would drop both the
  // marks on the body and the wrapped open.
  await button('Projects').click();
  await button('All projects').click();
  await row('Ella & Ben').waitFor();
  const { wasBusy, waited } = await page.evaluate(() => ({ ...document.body.dataset }));
  // The "yes" proves that the slow second really took place; without it, the missing trace of a
  // wait would say little.
  expect([wasBusy, waited]).toEqual(['yes', undefined]);
});

test('what the service does not take is taken back and told', async () => {
  const jobId = await createJob('Lia & Adam', { mode: 'veloran' });
  await showProjects();
  // Set after the list is shown, as these answers are meant for the rename and the cancel below,
  // each of which has its own path.
  await control('answers', { path: `/jobs/${jobId}`, times: 100 });
  await control('answers', { path: `/jobs/${jobId}/cancel`, times: 100 });
  await row('Lia & Adam').getByRole('heading').dblclick();
  await page.keyboard.type('Somebody else');
  await page.keyboard.press('Enter');
  await row('Lia & Adam').waitFor();
  await row('Lia & Adam').getByRole('button', { name: 'Cancel' }).click();
  await page.getByText('The job could not be cancelled.').waitFor();
  // The row must return to the state it had before the cancel, not stay at one the service never
  // accepted.
  await row('Lia & Adam').getByText('Uploading…').waitFor();

  // From here the same button has to work, so the failed attempt must not have left the row
  // locked.
  await control('release', { path: `/jobs/${jobId}` });
  await control('release', { path: `/jobs/${jobId}/cancel` });
  await row('Lia & Adam').getByRole('button', { name: 'Cancel' }).click();
  await row('Lia & Adam').getByText('Cancelled').waitFor();
  await row('Lia & Adam').getByRole('button', { name: 'More' }).click();
  await page.getByRole('menuitem', { name: 'Delete permanently' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await row('Lia & Adam').waitFor({ state: 'detached' });
});

test('a media-pool project opens in its product, and can be removed when it is gone already', async () => {
  await saveProject('proj_pool', { name: 'Garden', mpClips: clips('a.mp4') });
  await showProjects();
  await open('Garden');
  await page.getByText('1 clip', { exact: true }).waitFor();
  await showProjects();
  // Deleted behind the back of a list that is already shown. Done before showProjects, the row
  // would not be there to remove.
  await page.evaluate(() => window.desktopBridge?.deleteProject('proj_pool'));
  await row('Garden').getByRole('button', { name: 'Remove' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await row('Garden').waitFor({ state: 'detached' });
});

test('what was opened last stays open, however slow the service was before it', async () => {
  const jobId = await createJob('Slow', { mode: 'veloran' }, { status: 'done' });
  await saveProject('proj_quick', { name: 'Quick', mpClips: clips('a.mp4') });
  await showProjects();
  // Held only once the list is up, so that the opening of this one job is what hangs.
  await control('hold', { path: `/jobs/${jobId}` });
  // Waiting starts before the click, or a quick request could pass unheard. Awaiting it later
  // makes sure that the slow opening is under way before the other begins.
  const isAsked = page.waitForRequest((request) => request.url().endsWith(`/jobs/${jobId}`));
  await open('Slow');
  await isAsked;
  await page.getByRole('tab', { name: 'Highlights' }).click();
  await open('Quick');
  await page.getByText('1 clip', { exact: true }).waitFor();
  const answer = page.waitForResponse((response) => response.url().endsWith(`/jobs/${jobId}`));
  await control('release', { path: `/jobs/${jobId}` });
  await answer;
  // The browser does not always tell that an answer was read to its end.
  await page.waitForTimeout(500);
  // This is what a late answer for "Slow" would bring up, as that job has no film on this
  // computer. count does not wait, hence the pause before it.
  expect(await page.getByText('No local copy of this board on this computer.').count()).toBe(0);
});

const movie = () => page.getByRole('heading', { name: 'Full movie', exact: true });

test('highlights and full movie of one wedding are one switch apart', async () => {
  const files = clips('d.mp4', 'e.mp4');
  const flow = { projectId: 'proj_day', files };
  await saveFilms({ id: 'proj_day', name: 'The day', renamed: true, savedAt: 1, flow });
  // sharedHighlightsId ties the movie to the film saved above, so the switch to highlights has to
  // open proj_day and no new film.
  await saveProject('proj_movie', {
    name: 'The whole day',
    type: 'zaze',
    zaze: { sharedHighlightsId: 'proj_day', chapters: [{ id: 'opening', flow: { files } }] },
  });
  await showProjects('Full movie');
  await open('The whole day');
  await movie().waitFor();
  // The second click of the pair must neither switch back nor open something else.
  await button('Highlights').dblclick();
  await until(async () => (await savedFilm(page)).projectId === 'proj_day', 'the highlights');
  await button('Projects').waitFor();
  await button('Full movie').click();
  await movie().waitFor();
  await button('Highlights').click();
  await button('Projects').waitFor();
  expect(await savedFilm(page)).toMatchObject({ projectId: 'proj_day', files });
});

test('a full movie whose file is lost is built anew from its jobs', async () => {
  // No project called proj_lost is ever saved; this reference from the job is the only trace of
  // the movie.
  const fullMovieChapter = { id: 'opening', name: 'Intro', parentProjectId: 'proj_lost' };
  const jobId = await createJob('12.06.2026', { mode: 'veloran', fullMovieChapter });
  const files = clips('f.mp4');
  const songs = [{ path: '/a.mp3', name: 'a' }];
  // The chapter's own film is still here and points to the job, so files and songs can be found
  // through it.
  const flow = { projectId: 'proj_chapter', cloudJobId: jobId, files, songs };
  await saveFilms({ id: 'proj_chapter', name: 'Chapter', savedAt: 1, flow });
  await showProjects('Full movie');
  await open('Full movie');
  await movie().waitFor();
  const saved = await until(
    () => page.evaluate(() => window.desktopBridge?.loadProject('proj_lost')),
    'the saved movie',
  );
  expect(saved).not.toHaveProperty('recovery');
  // The chapter's id comes from the job, its files and songs from the film that shares the job's
  // id.
  expect(saved).toMatchObject({ zaze: { chapters: [{ id: 'opening', flow: { files, songs } }] } });
});

test('among 300 films and jobs each has its true state, and a double-click does one thing', async () => {
  // Status at the service against the text in the row. A failed job also shows its message after
  // the dot.
  const states = {
    awaiting_upload: 'Uploading…',
    done: 'Ready',
    error: 'Failed · The footage was lost.',
    cancelled: 'Cancelled',
  };
  // Starts all 200 jobs at once, 50 for each state. Each promise ends as a pair of name and
  // expected text, and the pairs are awaited further down, where they become one object.
  const made = Object.entries(states).flatMap(([status, text]) =>
    Array.from({ length: 50 }, async (_, index) => {
      const [name, errorMessage] = [`${status} ${index}`, 'The footage was lost.'];
      await createJob(
        name,
        { mode: 'veloran' },
        { status, ...(status === 'error' && { errorMessage }) },
      );
      return [name, text];
    }),
  );
  const drafts = Array.from({ length: 100 }, (_, index): ProjectRecord => {
    const [id, name] = [`proj_draft_${index}`, `draft ${index}`];
    return { id, name, renamed: true, flow: { projectId: id, files: clips('a.mp4') } };
  });
  await saveFilms(...drafts);
  const expected = {
    ...Object.fromEntries(await Promise.all(made)),
    ...Object.fromEntries(drafts.map(({ name }) => [name, 'Draft'])),
  };
  await showProjects();
  await row('draft 0').waitFor();
  // Takes the first two parts of each row as name and state, so a draft becomes "draft 0":
  // "Draft".
  const listed = () =>
    page
      .locator('.project-text')
      .evaluateAll((rows) =>
        Object.fromEntries(rows.map((text) => [...text.children].map((part) => part.textContent))),
      );
  // Matches loosely, because the projects of earlier tests are in the list too.
  await expect.poll(listed).toMatchObject(expected);

  await row('done 0').getByRole('button', { name: 'More' }).click();
  await page.getByRole('menuitem', { name: 'Delete permanently' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).dblclick({ delay: 40 });
  await row('done 0').waitFor({ state: 'detached' });
  // Taken once "done 0" has gone, so that only the next removal can make a difference.
  const before = Object.keys(await listed());
  await row('draft 50').getByRole('button', { name: 'Remove' }).dblclick({ delay: 40 });
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).dblclick({ delay: 40 });
  await row('draft 50').waitFor({ state: 'detached' });
  const after = await listed();
  // The second half of a double-click may land on the row that moved up. Exactly one name missing
  // shows that no neighbour went with it.
  expect(before.filter((name) => !(name in after))).toEqual(['draft 50']);

  const clicks = await hearClicks(page);
  const upload = row('awaiting_upload 0');
  await upload.getByRole('button', { name: 'Cancel' }).click();
  // Another button may stand there by then, of this film or the next.
  await upload.getByText('Cancelled').waitFor();
  // The second half of a double-click, made by hand: the mouse still rests where Cancel was, and
  // the first half has already had its effect.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  // splice hands over what was heard and empties the same array, so the check at the end starts
  // from nothing.
  expect(await clicks.evaluate((heard) => heard.splice(0))).toEqual([1]);

  await row('draft 51').getByRole('button', { name: 'Open project' }).dblclick({ delay: 40 });
  // The song's page, where a click asks for a file, lies under the second half.
  await page.getByText('Drop your song here').waitFor();
  expect(await clicks.jsonValue()).toEqual([1]);
});

test('the next account finds nothing of a full movie that was open', async () => {
  const flow = { files: clips('g.mp4') };
  const zaze = { chapters: [{ id: 'opening', flow }] };
  await saveProject('proj_own', { name: 'Our own', type: 'zaze', zaze });
  await showProjects('Full movie');
  await open('Our own');
  await movie().waitFor();
  // By keys alone: an open menu has the focus, and the question after it.
  await button('Account').press('Enter');
  // Tab moves on from wherever the focus is, so the menu must have taken it before the keys are
  // pressed.
  await expect
    .poll(() => button('Switch account').evaluate((own) => own.matches(':focus')))
    .toBe(true);
  // Tab goes one entry further and Enter chooses it, which has to bring up the question about
  // logging out.
  for (const key of ['Tab', 'Enter']) await page.keyboard.press(key);
  await page.getByRole('dialog', { name: /Log out/ }).waitFor();
  await page.keyboard.press('Enter');
  await signIn(stage, page, 'other@example.com');
  // The next account still arrives at the full movie; what must be gone is the content of the one
  // before.
  await movie().waitFor();
  await button('Highlights').click();
  await page.getByText('Drop your song here').waitFor();
  // A film without any files may lack the field altogether, which counts as empty here.
  expect((await savedFilm(page)).files ?? []).toEqual([]);
});

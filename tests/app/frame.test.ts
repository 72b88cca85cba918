/*
 * Drives the frame around the products in one window that the tests hand on to each other, so
 * their order matters: the first signs in, and later ones find the projects and jobs of those
 * before. Failures are caused inside the page by replacing built-in properties, and at the service
 * through its control paths. The last tests put single parts of the interface into the same page
 * and read through window.parts what these told.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type {} from '../../ui/projects/storage/tovix-project-storage.ts';
import { askService } from '../support/ask-service.ts';
import type {} from '../support/frame-page.tsx';
import { filmKey } from '../support/open-film.ts';
import { bundleForPage } from '../support/page-bundle.ts';
import { ended, type Stage, setStage, signIn, until } from './harness.ts';

const EMAIL = 'studio@example.com';

let stage: Stage;
let page: Page;

beforeAll(async () => {
  stage = await setStage();
  ({ page } = await stage.launch());
});
afterAll(() => stage.remove());

const ask = (path: string, body?: unknown, token?: string) =>
  askService(stage.service.address + path, body, token);

const button = (name: string) => page.getByRole('button', { name, exact: true });
/** Coming from a full movie, one sees its films first. */
const showHighlights = () => page.getByRole('tab', { name: 'Highlights' }).click();
const heading = (name: string) => page.getByRole('heading', { name, exact: true });

const accessToken = () =>
  page.evaluate(async () => (await window.desktopBridge?.authSecureLoad())?.tokens?.access_token);

test('from the sign-in screen into the frame', async () => {
  await signIn(stage, page, EMAIL);
  await page.getByText('Drop your song here').waitFor();
  // The first event was sent before anyone had signed in, so it has no email.
  const [opened] = await ask('/control/events');
  expect(opened).toMatchObject({ name: 'app_opened', email: '', source: 'app' });
});

test('a reload for a project keeps its flow, any other start begins anew', async () => {
  // The key depends on who is signed in, so it is asked for and not written out here.
  const key = await filmKey(page);
  await page.evaluate((key) => {
    window.tovixProjectStorage.setItem(key, '{"projectId":"proj_1"}');
    sessionStorage.setItem('tovix.resume.product.v1', 'zaze');
  }, key);
  const state = () =>
    page.evaluate((key) => {
      const storage = window.tovixProjectStorage;
      // Whoever is signed in takes the film over.
      const isFilm = (name: string) => name.startsWith(key) && !name.includes('.chapter.');
      return [
        storage
          .keys()
          .filter(isFilm)
          .map((name) => storage.getItem(name))
          .join(),
        document.documentElement.getAttribute('data-project-resume'),
      ];
    }, key);
  await page.reload();
  await heading('Full movie').waitFor();
  // The mark in the session storage made this reload one for a project, so the flow is still
  // there. The mark is used up by it: the second reload finds none and starts with an empty film.
  expect(await state()).toEqual(['{"projectId":"proj_1"}', null]);

  await page.reload();
  await heading('Full movie').waitFor();
  expect(await state()).toEqual(['', null]);
});

test('projects and cloud jobs are kept current', async () => {
  // With the token of the user who is signed in, the job belongs to the same account as the
  // window.
  const token = await accessToken();
  const { jobId } = await ask(
    '/jobs',
    { name: 'Maya & Tom', files: [{ filename: 'a.mp4' }] },
    token,
  );
  await page.evaluate(() =>
    window.desktopBridge?.saveProject('proj_1', { name: 'Noa & Daniel', createdAt: 1 }),
  );
  // The clock has to be in place before the page sets its timers, hence before the reload. Later
  // the test can send them forward without waiting.
  await page.clock.install();
  await page.reload();
  await button('Show projects').click();
  await showHighlights();
  const rows = page.locator('.project-row');
  await rows.getByText('Uploading…').waitFor();
  // The job known to the service and the project saved on this computer stand in one list.
  expect(await rows.getByRole('heading').allTextContents()).toEqual(['Maya & Tom', 'Noa & Daniel']);

  const next = await ask('/jobs', { name: 'Ada & Lou', files: [{ filename: 'b.mp4' }] }, token);
  await ask(`/control/jobs/${next.jobId}`, { status: 'error' });
  await button('CRM').click();
  await page.getByRole('tab', { name: 'Projects' }).click();
  // The name is matched in part, so this finds the rows of couples and leaves out a heading row.
  const couples = page.getByRole('row', { name: ' & ' });
  await couples.getByText('Failed').waitFor();
  await couples.first().getByRole('button', { name: 'More' }).click();
  await ask(`/control/jobs/${jobId}`, { status: 'done' });
  // The page learns of the finished job by a timer, and 15 seconds of its clock pass here at once.
  await page.clock.runFor(15_000);
  // Its row goes to its place among the finished, and an open menu with it.
  await couples.nth(1).getByText('Maya & Tom').waitFor();
  expect(await page.getByRole('menuitem', { name: 'Delete permanently' }).isVisible()).toBe(true);
  await page.keyboard.press('Escape');
  await page.getByRole('tab', { name: 'Deliveries' }).click();
  await button('Projects').click();
  await showHighlights();
  await rows.getByText('Ready').waitFor();

  // The service is out of reach: the last lists stay, also over a reload, and may not be all.
  await ask('/control/answers', { path: '/jobs', times: 100 });
  await page.reload();
  await button('Show projects').click();
  await showHighlights();
  await rows.getByText('Ready').waitFor();
  await page.getByText('The Tovix service can’t be reached now.').waitFor();
});

test('a screen that fails leaves the frame working and can be tried again', async () => {
  // The function that undoes the change stays in the page, and the test keeps a handle on it. The
  // page's own method could not be passed out and back.
  const mend = await page.evaluateHandle(() => {
    const { getFullYear } = Date.prototype;
    Date.prototype.getFullYear = () => {
      throw new Error('No year today');
    };
    return () => {
      Date.prototype.getFullYear = getFullYear;
    };
  });
  await button('CRM').click();
  await heading('Something went wrong').waitFor();
  // The rest of the frame must still lead to other screens, and coming back to the broken one must
  // show the error again.
  await button('Full movie').click();
  await heading('Full movie').waitFor();
  await button('Show projects').click();
  await button('CRM').click();
  await heading('Something went wrong').waitFor();
  // The cause is taken away by hand, as a reload would remove it too and leave Try again untested.
  await mend.evaluate((undo) => undo());
  await button('Try again').click();
  await page.getByRole('tab', { name: 'Deliveries' }).waitFor();
  await button('Projects').click();
  await showHighlights();
  await heading('Noa & Daniel').waitFor();
});

test('when the whole frame fails, notices still show and a reload brings it back', async () => {
  // The property lies on this page's navigator object, so it throws until a new page is loaded.
  await page.evaluate(() =>
    Object.defineProperty(navigator, 'platform', {
      get: () => {
        throw new Error('No platform');
      },
    }),
  );
  await button('Highlights').click();
  await heading('Could not open your projects').waitFor();
  await page.evaluate(() => {
    for (let times = 0; times < 3; times++)
      window.dispatchEvent(new Event('tovix-project-save-error'));
  });
  await page.getByText('The project could not be saved.').waitFor();
  // Three failures in a row make one notice, not three.
  expect(await page.locator('.toast').count()).toBe(1);
  await button('Retry').click();
  await page.getByText('Drop your song here').waitFor();
});

test('the first three crashes of a page load are reported, cancelled work never', async () => {
  // Cancelled work comes in two forms, by the name AbortError and by the code aborted, and neither
  // may count among the three reports.
  await page.evaluate(() => {
    Promise.reject(new DOMException('Stopped', 'AbortError'));
    Promise.reject(Object.assign(new Error('Stopped'), { code: 'aborted' }));
    for (const letter of 'abcd') reportError(new Error(letter.repeat(250)));
  });
  const crashes = async () =>
    (await ask('/control/events')).filter(({ name }: { name: string }) => name === 'app_crashed');
  await until(async () => (await crashes()).length >= 3, 'the reports');
  // The wait above ends with the third report, so a fourth gets a little time to show itself.
  await page.waitForTimeout(200);
  const reports: { detail: string; email: string }[] = await crashes();
  expect(reports.map(({ detail }) => detail.at(-1)).sort()).toEqual(['a', 'b', 'c']);
  // One letter and 149 repeats of it make 150, so each message of 250 letters was cut to that
  // length.
  expect(reports[0]).toMatchObject({
    email: EMAIL,
    detail: expect.stringMatching(/^([abc])\1{149}$/),
  });
});

test('the palette opens and closes with its keys and runs what is highlighted', async () => {
  const search = page.getByPlaceholder('Type a command...');
  await page.keyboard.press('Control+k');
  await search.fill('song');
  await page.keyboard.press('Control+k');
  await search.waitFor({ state: 'detached' });
  await page.keyboard.press('Control+k');
  await page.keyboard.press('ArrowDown');
  await search.fill('project');
  // The highlight was moved down in the full list, and the search then leaves one entry above it.
  // This Enter therefore runs nothing and the list stays; ArrowUp brings the highlight to the
  // entry, and the next Enter runs it.
  await page.keyboard.press('Enter');
  expect(await page.getByRole('listitem').allTextContents()).toEqual(['New project']);
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('Enter');
  await search.waitFor({ state: 'detached' });
  await page.getByRole('dialog', { name: 'New project' }).getByText('Cancel').click();
});

test('a link to the projects waits for the sign-in', async () => {
  await button('Account').click();
  await button('Log out').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Log out' }).click();
  await page.getByPlaceholder('Email address').waitFor();
  // After signing out, no snapshot of the last user's lists may be left for the next one.
  expect(await page.evaluate(() => Object.keys(sessionStorage).join())).not.toContain('snapshot');
  // The second process hands its link to the running application and ends. The link is kept until
  // the sign-in and then opens the projects.
  await ended(stage.spawn({ args: ['tovix://projects?jobId=job_1'] }).process);
  await signIn(stage, page, EMAIL);
  await heading('Projects').waitFor();
});

test('the question before deleting is answered by keys, and not against the focus that is seen', async () => {
  const addParts = await bundleForPage('frame-page.tsx');
  await addParts(page);
  const answers = () => page.evaluate(() => window.parts.takeAnswers());
  const question = page.getByRole('dialog', { name: 'Delete project?' });
  const goToCancel = async () => {
    await page.keyboard.press('Tab');
    // Enter is pressed only once Cancel is seen to have the focus, since without that focus Enter
    // confirms.
    await question.getByRole('button', { name: 'Cancel' }).and(page.locator(':focus')).waitFor();
    await page.keyboard.press('Enter');
  };
  // Each row has an act, the answer expected from it and whether the question is a dangerous one,
  // which it is unless stated. The button answers clicked and the key confirmed, so the two ways
  // can be told apart.
  for (const [act, answer, danger = true] of [
    [() => page.keyboard.press('Enter'), 'confirmed'],
    [goToCancel, 'cancelled'],
    [goToCancel, 'cancelled', false],
    [() => page.keyboard.press('Escape'), 'cancelled'],
    [() => question.getByRole('button', { name: 'Delete' }).click(), 'clicked'],
    [() => page.mouse.click(5, 5), 'cancelled'],
  ] as const) {
    await page.evaluate((danger) => window.parts.ask(danger), danger);
    // A press inside the question must not answer it, unlike the one outside at 5, 5.
    await question.getByText('removed permanently').click();
    expect(await answers()).toEqual([]);
    await act();
    // Exactly one answer: a key that reached both the button and the question would give two.
    expect(await answers()).toEqual([answer]);
  }
});

test('a menu is walked, answered and left by keys, and the focus returns to its button', async () => {
  await page.evaluate(() => window.parts.showControls());
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  const focused = (name: string) =>
    page.locator(':focus').getByText(name, { exact: true }).waitFor();
  await page.locator('#parts').getByRole('button', { name: 'More' }).focus();
  await press('Enter');
  await focused('Rename');
  await press('ArrowDown');
  await focused('Delete');
  // The menu has two entries, so going down from the last leads to the first again, and going up
  // from the first, as further below, leads to Delete.
  await press('ArrowDown');
  await focused('Rename');
  await press('Escape');
  await focused('More');
  await press('Enter');
  await focused('Rename');
  await press('ArrowUp', 'Enter');
  await focused('More');
  // Leaving with Escape told nothing, so the one choice made by Enter is all there is.
  expect(await page.evaluate(() => window.parts.takeTold())).toEqual(['Delete']);
});

test('a number is told once it is within its bounds, and stays as it is typed until then', async () => {
  const field = page.getByRole('spinbutton', { name: 'Seconds' });
  await field.fill('');
  // Typed key by key, the field passes through 3, 30 and 300. Of these 30 alone is told, while 300
  // stays in the field until it is left.
  await field.pressSequentially('300');
  expect(await field.inputValue()).toBe('300');
  await field.blur();
  expect(await field.inputValue()).toBe('30');
  expect(await page.evaluate(() => window.parts.takeTold())).toEqual(['30 s']);
});

test('a switch of products shows that it loads only after 400 ms', async () => {
  await page.evaluate(() => window.parts.switchTo('full-movie'));
  const spinner = page.locator('#parts').getByRole('status', { name: 'Loading Full movie' });
  // The animation is set to a time by hand, so nothing has to wait and a slow machine changes
  // nothing. If there were no animation, both values would be the same and the test would fail.
  const times = await spinner.evaluate((element) => {
    const [shows] = element.getAnimations();
    const opacityAt = (time: number) => {
      if (shows) shows.currentTime = time;
      return getComputedStyle(element).opacity;
    };
    return [opacityAt(399), opacityAt(401)];
  });
  expect(times).toEqual(['0', '1']);
});

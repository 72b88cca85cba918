/*
 * Works through a CRM of 500 stored projects: finding, dating, noting, exporting and scrolling.
 * The setup signs in, saves the projects and closes the application; each test launches it again
 * through start, and afterEach closes it. Storage outlasts these launches, so what one test
 * changes is there for the next, and the tests use different projects or write the records anew.
 * The page is worked as a user would, while recordOf reads what was really stored.
 */
import { readFileSync } from 'node:fs';
import type { Locator, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { makeColourClips } from '../../scripts/sample/colour-clips.ts';
import type {} from '../../ui/projects/storage/tovix-project-storage.ts';
import type { CrmRecord, CrmRecords } from '../../ui/shell/crm/model/records.ts';
import { type RunningApplication, type Stage, setStage, signIn, until } from './harness.ts';

let stage: Stage;
let app: RunningApplication;
const COUNT = 500;

/**
 * Puts the new application in the shared variable, which is the one afterEach closes. The
 * environment can set the time zone.
 */
const start = async (env?: Record<string, string>): Promise<Page> => {
  app = await stage.launch({ env });
  return app.page;
};

beforeAll(async () => {
  stage = await setStage();
  const page = await start();
  await signIn(stage, page, 'studio@example.com');
  // The loop runs in the page and awaits each save before the next. Later projects get a higher
  // savedAt, so Project 499 is the newest and Project 0 the oldest.
  await page.evaluate(async (count) => {
    for (let index = 0; index < count; index += 1)
      await window.desktopBridge?.saveProject(`proj_${index}`, {
        name: `Project ${index}`,
        savedAt: index + 1,
      });
  }, COUNT);
  await app.close();
});
afterEach(() => app.close());
afterAll(() => stage.remove());

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const row = (page: Page, text: string) => page.getByRole('row').filter({ hasText: text });
const field = (page: Page) => page.locator('.crm-field');

const showCrm = async (page: Page, tab: string) => {
  await button(page, 'Highlights').click();
  await button(page, 'Projects').click();
  await button(page, 'All projects').click();
  await button(page, 'CRM').click();
  await page.getByRole('tab', { name: tab }).click();
};

/**
 * Reads the stored record, not what is shown; a project without one gives undefined.
 */
const recordOf = (page: Page, id: string): Promise<CrmRecord | undefined> =>
  page.evaluate((key) => {
    const records: CrmRecords = JSON.parse(localStorage.getItem('tovix-crm') ?? '{}');
    return records[key];
  }, id);

/** A wedding on every day of the year's first 360, and some more. It replaces what an earlier season noted. */
const storeSeason = (page: Page) =>
  page.evaluate((count) => {
    const records: CrmRecords = {};
    for (let index = 0; index < count; index += 1) {
      // Counted in UTC, so the day is the same in every time zone: index 77 is day 78 of the year,
      // March 19, and index 360 starts again at January 1.
      const day = new Date(Date.UTC(2026, 0, 1 + (index % 360))).toISOString().slice(0, 10);
      records[`proj_${index}`] = {
        coupleName: `Couple ${index} & Co`,
        weddingDate: day,
        status: 'editing',
        revisions: 0,
      };
    }
    localStorage.setItem('tovix-crm', JSON.stringify(records));
    localStorage.setItem('tovix-crm-saved-at', String(Date.now()));
  }, COUNT);

// Ten hours behind and fourteen ahead of UTC: a date handled as a moment in time would slip to
// another day in one of them.
test.each([
  ['west', 'Pacific/Honolulu'],
  ['east', 'Pacific/Kiritimati'],
])('500 couples are found, dated and delivered %s of Greenwich', async (_where, TZ) => {
  const page = await start({ TZ });
  await storeSeason(page);
  await showCrm(page, 'Deliveries');
  await page.getByText(`${COUNT} weddings`).waitFor();
  // Row 0 is the header. The latest wedding comes first, and index 359 is day 360, December 26.
  expect(await page.getByRole('row').nth(1).innerText()).toMatch(/^Couple 359 & Co\s+Dec 26\s/);

  // Whatever is changed of them, they stay in sight.
  await page.getByRole('searchbox').fill('couple 77 editing');
  const found = row(page, 'Couple 77 & Co');
  await found.getByText('Mar 19').focus();
  // By keys: every figure of the year makes another date, of which only the last counts.
  await page.keyboard.press('Enter');
  // Typed as month, day and year: this is June 7, 2025.
  await page.keyboard.type('06072025');
  await page.keyboard.press('Enter');
  await found.getByText('Jun 7').waitFor();
  // With the pointer there is a calendar, which leaves the keys to the field.
  await found.getByText('Jun 7').click();
  await page.keyboard.type('07082025');
  await page.keyboard.press('Enter');
  await found.getByText('Jul 8').click();
  await page.getByRole('button', { name: 'Month before' }).click();
  // Below the calendar lie other couples.
  await page.getByRole('button', { name: 'June 7, 2025' }).dblclick({ delay: 40 });
  // The focus comes back to the date once it is saved.
  await found.locator(':focus', { hasText: 'Jun 7' }).waitFor();
  await page.keyboard.press('Enter');
  await found.getByLabel('Wedding date').waitFor();
  // Escape has to drop this date, so the record below still has the one from June.
  await page.keyboard.type('01012024');
  await page.keyboard.press('Escape');
  // Each click moves the status on by one: from editing to revisions, then to delivered, which
  // also notes the day.
  for (const status of ['Editing', 'In revisions']) await found.getByText(status).click();
  await found.getByLabel('More revisions').click();
  // Asked of the page, because its time zone may be on another day than the test's own process.
  const today = await page.evaluate(() => {
    const now = new Date();
    return [now.getFullYear(), now.getMonth() + 1, now.getDate()].map((part) =>
      String(part).padStart(2, '0'),
    );
  });
  expect(await recordOf(page, 'proj_77')).toEqual({
    coupleName: 'Couple 77 & Co',
    weddingDate: '2025-06-07',
    status: 'delivered',
    deliveredAt: today.join('-'),
    revisions: 1,
  });

  await page.getByRole('searchbox').fill('');
  // The wait for the download starts before the click, so the event cannot be missed.
  const [file] = await Promise.all([page.waitForEvent('download'), button(page, 'Export').click()]);
  expect(file.suggestedFilename()).toBe(`deliveries-${today[0]}.csv`);
  const lines = readFileSync(await file.path(), 'utf8').split('\n');
  // One header line and one line for each couple, with no empty line at the end.
  expect(lines).toHaveLength(COUNT + 1);
  // The order is latest first, and the one wedding moved to 2025 is earlier than all the others.
  expect(lines.at(-1)).toContain('"2025-06-07"');
});

test('what is done in a row’s cells does not open it; leaving a note saves it, Escape does not', async () => {
  const page = await start();
  await showCrm(page, 'Projects');
  const project = row(page, 'Project 499');
  // Fits both "Click to add a note" and "Click to edit note", so it finds the cell before and
  // after it is filled.
  const note = project.getByTitle(/Click to (add|edit) a? ?note/);
  await note.click();
  await field(page).fill('  Sends the song on Friday ');
  // A click elsewhere leaves the field, which saves the note without the spaces around it.
  await page.getByRole('heading', { name: 'Projects' }).click();
  await project.getByText('Sends the song on Friday').click();
  await field(page).fill('Something else');
  await page.keyboard.press('Escape');
  await until(async () => (await field(page).count()) === 0, 'the end of the field');
  expect((await recordOf(page, 'proj_499'))?.note).toBe('Sends the song on Friday');

  await project.getByRole('heading').dblclick();
  await page.keyboard.type('Orchard');
  await page.keyboard.press('Enter');
  const renamed = row(page, 'Orchard');
  await renamed.getByRole('button', { name: 'More' }).click();
  await page.keyboard.press('Escape');
  await renamed.getByRole('button', { name: 'Remove' }).click();
  await renamed.waitFor({ state: 'detached' });
  // Renaming, the menu and removing have all left the list open.
  expect(await page.getByRole('tab', { name: 'Projects' }).isVisible()).toBe(true);

  await row(page, 'Project 497').getByTitle('Click to add a note').click();
  await page.keyboard.type('Typed when the window was closed');
  // The field still has the focus here, so the reload itself has to bring the note into storage.
  await page.reload();
  expect((await recordOf(page, 'proj_497'))?.note).toBe('Typed when the window was closed');
  await showCrm(page, 'Projects');

  // The counterpart: a click on this text does open the project, and the CRM tabs go away.
  await row(page, 'Project 498').getByText('Draft').click({ force: true });
  await page.getByRole('tab', { name: 'Deliveries' }).waitFor({ state: 'detached' });
});

test('a highlights film is a couple like any other, with the length of its last round', async () => {
  // The clip really lasts 5 seconds while its round claims a total of 60, so the 0:05 shown must
  // come from the file.
  const [moviePath = ''] = await makeColourClips(stage.folder, 1, { seconds: 5 });
  const page = await start();
  await button(page, 'Account').waitFor();
  const drafts = [{ round: 1, moviePath, picks: [], total: 60, createdAt: '' }];
  await page.evaluate((film) => window.tovixProjectStorage.saveProjects([film]), {
    id: 'proj_film',
    name: 'By the sea',
    savedAt: 1,
    flow: { projectId: 'proj_film', drafts },
  });
  await showCrm(page, 'Couples');
  await page.getByRole('searchbox').fill('by the sea');
  const couple = page.getByRole('listitem').filter({ hasText: 'Add couple name' });
  await couple.getByText('0:05').waitFor();
  expect(await couple.getByRole('button', { name: 'Send film' }).isEnabled()).toBe(true);
  // The path of the measured movie is kept in the record along with its length.
  expect(await recordOf(page, 'proj_film')).toMatchObject({ filmLengthFrom: moviePath });
});

test('a long list is found again where it was left, and another begins at its top', async () => {
  const page = await start();
  await showCrm(page, 'Couples');
  const last = page.getByTitle('Project 0', { exact: true });
  // In sight means that the upper edge lies from 0 to below 900. An element without a box counts
  // as -1, so as not seen.
  const isSeen = async (place: Locator) => {
    const { y = -1 } = (await place.boundingBox()) ?? {};
    return y >= 0 && y < 900;
  };
  await last.scrollIntoViewIfNeeded();
  await button(page, 'Projects').click();
  const tabs = page.getByRole('tab', { name: 'Highlights' });
  await tabs.waitFor();
  // Checked without scrolling: the other list must not take over how far down this one was.
  expect(await isSeen(tabs)).toBe(true);
  await button(page, 'CRM').click();
  // Nothing scrolls here, so the last couple comes into sight only if the earlier position is
  // restored.
  await until(() => isSeen(last), 'the last couple');
});

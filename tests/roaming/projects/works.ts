import { strict as assert } from 'node:assert';
import type { Locator } from 'playwright-core';
import type {} from '../../../ui/projects/storage/tovix-project-storage.ts';
import { savedFilm } from '../../support/open-film.ts';
import type { Desk } from '../desk.ts';
import type { Chance, World as WorldOf } from '../engine.ts';
import { expectSameFilm, type SeenFilm, seeFilm } from '../seen-film.ts';

/** Projects and the CRM: each film, row and note stays its couple's, whatever is made, sent and deleted. */

export const CLIPS = 4;
/** Beside the clips of each; with so many seconds. */
export const SONGS = { 'First dance.wav': 12, 'Last dance.wav': 16 };

export type Kind = 'highlights' | 'media-pool' | 'full-movie';

/** All that is made of one piece of footage. */
export interface Work {
  /** Begins the names of its rows, whatever they are called. */
  tag: string;
  id: string;
  kind: Kind;
  /** Among all clips, which are told apart by their names and colours. */
  firstClip: number;
  /** The names of its films; a draft is one too. */
  films: string[];
  /** Of a media-pool project whose only film was deleted on another computer: the next one takes its row. */
  isFilmGone?: boolean;
  note: Note;
}

export interface Note {
  couple: string;
  date: string;
  status: string;
  revisions: number;
  text: string;
}

export interface Known {
  works: Work[];
  /** Films that were sent and lie where their user put them, with the work that they are of. */
  sent: { path: string; tag: string }[];
  /** The last round of each highlights film, by its job. */
  made: Record<string, SeenFilm>;
}
export type World = WorldOf<Known>;

export const TABS: Record<string, RegExp> = {
  highlights: /^Highlights/,
  'full-movie': /^Full movie/,
};
export const tabOf = ({ kind }: Work) => (kind === 'full-movie' ? 'full-movie' : 'highlights');

/** What comes soon: the lists are told by several sides. */
export const expectSoon = async <Seen>(
  { until }: Desk,
  read: () => Promise<Seen>,
  expected: Seen,
  what: string,
): Promise<void> => {
  let seen: Seen | undefined;
  const isEqual = async () => {
    seen = await read();
    return JSON.stringify(seen) === JSON.stringify(expected);
  };
  await until(isEqual, what).catch((error) => {
    if (seen === undefined) throw error;
    assert.deepEqual(seen, expected, what);
  });
};

const viewsOf = ({ page }: Desk) => page.getByRole('navigation', { name: 'Views' });

/** What is shown already needs no press. */
const choose = async (button: Locator): Promise<void> => {
  const isChosen = (element: Element) =>
    element.matches('[aria-current="page"], [aria-selected="true"]');
  if (!(await button.evaluate(isChosen))) await button.click();
};

/** From any screen, as its user goes. */
export const showView = async (desk: Desk, view: 'Projects' | 'CRM'): Promise<void> => {
  const inRail = viewsOf(desk).getByRole('button', { name: view, exact: true });
  // A media-pool film that failed leads back to its footage alone.
  const names = ['All projects', 'Back to your picks', 'Show projects', 'Projects', 'Try again'];
  const ways = names.map(desk.button);
  await desk.until(async () => {
    if (await inRail.isVisible()) return true;
    for (const way of ways)
      if (await way.isVisible()) {
        // Another screen may take its place at this moment, as after a reload.
        await way.click({ timeout: 2000 }).catch(() => {});
        return false;
      }
    return false;
  }, 'a way to the projects');
  await choose(inRail);
};

export const showRows = async (desk: Desk, tab: string): Promise<void> => {
  await showView(desk, 'Projects');
  await choose(desk.page.getByRole('tab', { name: TABS[tab] }));
};

export const rows = ({ page }: Desk) => page.locator('.project-row');
/** Not as inner text, which a row has only once it was drawn. */
export const nameIn = async (row: Locator): Promise<string> =>
  (await row.locator('.name-button').textContent()) ?? '';

export const rowNames = async (desk: Desk): Promise<string[]> =>
  (await rows(desk).locator('.name-button').allTextContents()).sort();

export const namesOf = (works: Work[], tab: string): string[] =>
  works
    .filter((work) => tabOf(work) === tab)
    .flatMap(({ films }) => films)
    .sort();

export const couples = ({ page }: Desk) => page.locator('.crm-couple');

export const showCouples = async (desk: Desk): Promise<void> => {
  await showView(desk, 'CRM');
  // A notice that stays until it is read lies over the last rows.
  const notice = noticeOf(desk, 'is exported');
  while (await notice.isVisible()) await notice.getByRole('button', { name: 'Dismiss' }).click();
  await choose(desk.page.getByRole('tab', { name: 'Couples' }));
};

/** What the rows of the couples say; films of one wedding share it. */
export const readCouples = async (desk: Desk): Promise<string[]> => {
  const texts = await couples(desk).evaluateAll(
    (all, parts) =>
      all.map((row) => [
        row.getAttribute('title') ?? '',
        ...parts.map((part) => row.querySelector(part)?.textContent ?? ''),
      ]),
    ['.crm-name strong', '.crm-who > .crm-cell:last-child', '.crm-status', '.crm-revisions b'],
  );
  const told = texts.map(([title = '', name, ...note]) =>
    [name || title.split(' ')[0], ...note].join(' | '),
  );
  return [...new Set(told)].sort();
};

export const noteText = ({ tag, note: { couple, date, status, revisions } }: Work): string =>
  [couple || tag, date || 'Set wedding date', status, revisions].join(' | ');

const filmRows = ({ page }: Desk) => page.locator('.crm-projects tbody tr');

/** The newest film of each, with what is written beside it. */
export const showFilms = async (desk: Desk): Promise<void> => {
  await showView(desk, 'CRM');
  await choose(desk.page.getByRole('tab', { name: 'Projects' }));
};

export const filmRow = (desk: Desk, { tag }: Work): Locator =>
  filmRows(desk)
    .filter({ has: desk.page.getByRole('heading', { name: new RegExp(`^${tag}`) }) })
    .first();

export const readTexts = async (desk: Desk, works: Work[]): Promise<string[]> => {
  const rows = await filmRows(desk).evaluateAll((all) =>
    all.map((row) => [
      row.querySelector('h2')?.textContent ?? '',
      row.querySelector('.crm-note[data-empty="false"]')?.textContent ?? '',
    ]),
  );
  return works.map(({ tag }) => {
    const [, text = 'no row'] = rows.find(([name]) => name?.startsWith(tag)) ?? [];
    return `${tag}: ${text}`;
  });
};

export const workOf = (works: Work[], name: string): Work => {
  const work = works.find(({ tag }) => name.startsWith(tag));
  assert(work, `A row “${name}”, which nothing was made of`);
  return work;
};

const clipNames = ({ firstClip }: Work): string[] =>
  Array.from({ length: CLIPS }, (_, index) => `C${String(firstClip + index + 1).padStart(4, '0')}`);

/** On whatever screen its project opens, there is nothing but its own. */
export const expectOpen = async (desk: Desk, work: Work): Promise<void> => {
  const { page, until } = desk;
  await viewsOf(desk).waitFor({ state: 'hidden' });
  if (work.kind === 'highlights') {
    const own = clipNames(work);
    const opened = async () => {
      const { files = [] } = await savedFilm(page);
      return files?.some(({ name = '' }) => own.includes(name.replace('.mp4', '')));
    };
    await until(opened, `the film of ${work.tag}`);
    return;
  }
  const shown = work.kind === 'full-movie' ? `Outro ${work.tag}` : clipNames(work)[0];
  if (work.kind === 'media-pool') {
    const edit = page.getByRole('button', { name: 'Back to your picks' });
    const clip = page.getByText(String(shown)).first();
    await until(async () => (await edit.isVisible()) || (await clip.isVisible()), 'the project');
    if (!(await clip.isVisible())) await edit.click();
  }
  await page.getByText(String(shown)).first().waitFor();
};

/** The highlights film that is open, once its board is there. */
const seeOpen = async ({ page, until, button }: Desk): Promise<{ job: string; seen: SeenFilm }> => {
  const failure = button('Try again');
  return until(async () => {
    if (await failure.isVisible()) throw new Error(await page.locator('.vel-stage').innerText());
    if (!(await button('GENERATE').isVisible()) || !(await button('GENERATE').isEnabled())) return;
    const { cloudJobId, drafts = [] } = await savedFilm(page);
    const film = drafts.at(-1)?.moviePath;
    return cloudJobId && film ? { job: cloudJobId, seen: await seeFilm(film) } : null;
  }, 'its board');
};

/** Once a round was made. */
export const noteMade = async ({ desk, made }: World): Promise<void> => {
  const { job, seen } = await seeOpen(desk);
  made[job] = seen;
};

export const expectAsMade = async ({ desk, made }: World): Promise<void> => {
  if (!(await desk.page.locator('.vel-stage[data-step="grid"]').isVisible())) return;
  const { job, seen } = await seeOpen(desk);
  if (made[job])
    expectSameFilm(seen, made[job], 'What is opened again is another film than was made');
};

export const pickRow = async (
  { desk, works }: World,
  chance: Chance,
  isWanted: (work: Work) => boolean = () => true,
): Promise<{ row: Locator; name: string }> => {
  const work = chance.of(works.filter(isWanted));
  await showRows(desk, tabOf(work));
  const expected = namesOf(works, tabOf(work));
  await expectSoon(desk, () => rowNames(desk), expected, 'its rows');
  const own = rows(desk).filter({ hasText: work.tag });
  const row = own.nth(chance.below(await own.count()));
  return { row, name: await nameIn(row) };
};

export const openMenu = async ({ page }: Desk, row: Locator, item: string): Promise<void> => {
  await row.getByRole('button', { name: 'More', exact: true }).click();
  await page.getByRole('menuitem', { name: item }).click();
};

const noticeOf = ({ page }: Desk, text: string | RegExp) =>
  page.locator('.toast').filter({ hasText: text }).first();

const refusalIn = (desk: Desk) =>
  noticeOf(desk, /Rename failed|Delete failed|be deleted|log in again to delete/)
    .or(desk.page.getByText('The film could not be made'))
    .first();

/** Waits until something is done, or throws why it was refused. */
export const expectDone = (
  desk: Desk,
  isDone: () => Promise<boolean>,
  what: string,
): Promise<boolean> =>
  desk.until(async () => {
    const refusal = refusalIn(desk);
    if (await refusal.isVisible()) throw new Error(await refusal.innerText());
    return isDone();
  }, what);

/** What was refused before is read by then, and told of nothing that is done next. */
export const goOn = async ({ desk }: World): Promise<void> => {
  await showView(desk, 'Projects');
  await refusalIn(desk).waitFor({ state: 'hidden' });
};

/** Answers how many films go, as the question tells. */
export const answer = async (desk: Desk, isYes: boolean): Promise<number> => {
  const dialog = desk.page.getByRole('dialog', { name: 'Delete project?' });
  await expectDone(desk, () => dialog.isVisible(), 'the question');
  const text = await dialog.innerText();
  const told = noticeOf(desk, 'Project removed');
  // That of an earlier film.
  if (isYes) await told.waitFor({ state: 'hidden' });
  await dialog.getByRole('button', { name: isYes ? 'Delete' : 'Cancel' }).click();
  await dialog.waitFor({ state: 'detached' });
  if (isYes) await expectDone(desk, () => told.isVisible(), 'the end of a film');
  return Number(/its (\d+) films/.exec(text)?.[1] ?? 1);
};

export const forget = ({ works }: Pick<Known, 'works'>, name: string, films: number): void => {
  const work = workOf(works, name);
  for (let gone = 0; gone < films; gone++)
    work.films.splice(Math.max(0, gone === 0 ? work.films.indexOf(name) : 0), 1);
  if (work.films.length === 0) works.splice(works.indexOf(work), 1);
};

export const isKind =
  (kind: Kind) =>
  ({ works }: World): boolean =>
    works.some((work) => work.kind === kind);

export const openOne = async (world: World, kind: Kind, chance: Chance): Promise<Work> => {
  const { row, name } = await pickRow(world, chance, (work) => work.kind === kind);
  const work = workOf(world.works, name);
  await openMenu(world.desk, row, 'Edit project');
  await expectOpen(world.desk, work);
  return work;
};

/** The row of a couple whose film is on this computer. */
export const coupleRow = (desk: Desk, { tag }: Work) =>
  desk.page.locator(`.crm-couple[title^="${tag}"]`).first();

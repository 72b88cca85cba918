/*
 * Drives the project lists and the CRM as a user would, and keeps beside them a model of what they
 * should show. beginWith makes the works of couples A and B and fills the model; actions then
 * change the app and the model alike, and the promises compare the two. A work is known by the tag
 * that begins the names of its films and by clip numbers that no other work has, so the colours in
 * a film tell whose it is. An action that changes only one side makes a later check fail.
 */
import { strict as assert } from 'node:assert';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Locator } from 'playwright-core';
import type { StoredFlow } from '../../common/films/flow.ts';
import type { LegacyProject } from '../../common/projects/legacy-project.ts';
import { readColourShots } from '../../scripts/sample/colour-clips.ts';
import type {} from '../../ui/projects/storage/tovix-project-storage.ts';
import { savedFilm } from '../support/open-film.ts';
import { makeReadyFilm } from '../support/ready-film.ts';
import { type Desk, openDesk } from './desk.ts';
import type { Action, Chance, Player, UserPromise, World as WorldOf } from './engine.ts';

/** Projects and the CRM: each film, row and note stays its couple's, whatever is made, sent and deleted. */

const CLIPS = 4;

/**
 * The first letters have to differ, since tags are built with them: h, m and f.
 */
type Kind = 'highlights' | 'media-pool' | 'full-movie';

/** All that is made of one piece of footage. */
interface Work {
  /** Begins the names of its rows, whatever they are called. */
  tag: string;
  /**
   * The key that its project is saved under, such as proj_Ah1. It stays the same when films are
   * renamed or added.
   */
  id: string;
  kind: Kind;
  /** Among all clips, which are told apart by their names and colours. */
  firstClip: number;
  /** The names of its films; a draft is one too. */
  films: string[];
  /**
   * One for all its films, as their rows in the CRM say the same.
   */
  note: Note;
}

/**
 * What the CRM should say. An empty couple or date means that nothing was filled in, and noteText
 * puts there what the screen shows instead.
 */
interface Note {
  couple: string;
  date: string;
  status: string;
  revisions: number;
}

/**
 * The model. Actions change works in place, so a destructured works stays current, while moving a
 * sent film away puts a new array into sent.
 */
interface Known {
  works: Work[];
  /** Films that were sent and lie where their user put them, with the work that they are of. */
  sent: { path: string; tag: string }[];
}
type World = WorldOf<Known>;

/**
 * The keys are what tabOf answers, and the first promise goes through them. The patterns hold only
 * the beginning, so a tab's name may go on after it.
 */
const TABS: Record<string, RegExp> = { highlights: /^Highlights/, 'full-movie': /^Full movie/ };
/**
 * Media-pool films have no tab of their own and are listed among the highlights.
 */
const tabOf = ({ kind }: Work) => (kind === 'full-movie' ? 'full-movie' : 'highlights');

/** What comes soon: the lists are told by several sides. */
const expectSoon = async <Seen>(
  { until }: Desk,
  read: () => Promise<Seen>,
  expected: Seen,
  what: string,
): Promise<void> => {
  // Stays undefined when no reading ever succeeded, and then there is nothing to compare.
  let seen: Seen | undefined;
  const isEqual = async () => {
    seen = await read();
    // Order counts in this comparison, which is why the readers and the expected lists are both
    // sorted.
    return JSON.stringify(seen) === JSON.stringify(expected);
  };
  await until(isEqual, what).catch((error) => {
    // With a reading at hand, deepEqual fails with both values side by side, which tells more than
    // a wait that ran out.
    if (seen === undefined) throw error;
    assert.deepEqual(seen, expected, what);
  });
};

/** From any screen, as its user goes. */
const showView = async (desk: Desk, view: 'Projects' | 'CRM'): Promise<void> => {
  // Screens inside a project may lack this rail, so a way out to it is looked for first.
  const rail = desk.page.getByRole('navigation', { name: 'Views' });
  const inRail = rail.getByRole('button', { name: view, exact: true });
  const ways = ['All projects', 'Back to your picks', 'Show projects', 'Projects'].map(desk.button);
  // Asked again for as long as it answers false. Each round presses one way out at most and then
  // looks anew, as the next screen may need another.
  await desk.until(async () => {
    if (await inRail.isVisible()) return true;
    for (const way of ways)
      if (await way.isVisible()) {
        await way.click();
        return false;
      }
    return false;
  }, 'a way to the projects');
  await inRail.click();
};

/**
 * The tab has to be a key of TABS: without a pattern, the name would be undefined and any tab
 * would fit.
 */
const showRows = async (desk: Desk, tab: string): Promise<void> => {
  await showView(desk, 'Projects');
  await desk.page.getByRole('tab', { name: TABS[tab] }).click();
};

/**
 * A locator is looked up at each use, so this follows whichever tab is shown at that time.
 */
const rows = ({ page }: Desk) => page.locator('.project-row');
const nameIn = (row: Locator) => row.locator('.name-button').innerText();

/**
 * Sorted like namesOf, so that the order on the screen doesn't matter.
 */
const rowNames = async (desk: Desk): Promise<string[]> =>
  (await rows(desk).locator('.name-button').allInnerTexts()).sort();

/**
 * What rowNames should read under this tab. A work with three films gives three names, and equal
 * names are kept, as each film has a row of its own.
 */
const namesOf = (works: Work[], tab: string): string[] =>
  works
    .filter((work) => tabOf(work) === tab)
    .flatMap(({ films }) => films)
    .sort();

const couples = ({ page }: Desk) => page.locator('.crm-couple');

const showCouples = async (desk: Desk): Promise<void> => {
  await showView(desk, 'CRM');
  await desk.page.getByRole('tab', { name: 'Couples' }).click();
};

/** What the rows of the couples say; films of one wedding share it. */
const readCouples = async (desk: Desk): Promise<string[]> => {
  // All rows are read in one call within the page, so they can't change between one cell and the
  // next.
  const texts = await couples(desk).evaluateAll(
    (all, parts) =>
      all.map((row) => [
        row.getAttribute('title') ?? '',
        ...parts.map((part) => row.querySelector(part)?.textContent ?? ''),
      ]),
    ['.crm-name strong', '.crm-who > .crm-cell:last-child', '.crm-status', '.crm-revisions b'],
  );
  // A row without a couple's name is told by the first word of its title, which is the tag: “Ah1
  // Garden” becomes “Ah1”.
  const told = texts.map(([title = '', name, ...note]) =>
    [name || title.split(' ')[0], ...note].join(' | '),
  );
  // The rows of one work's films say the same and become one line. Lines of two works can't fall
  // together, as each begins with its own tag.
  return [...new Set(told)].sort();
};

/**
 * Builds the line that readCouples should give for the work. One that nothing was noted about
 * reads “Ah1 | Set wedding date | Editing | 0”.
 */
const noteText = ({ tag, note: { couple, date, status, revisions } }: Work): string =>
  [couple || tag, date || 'Set wedding date', status, revisions].join(' | ');

/**
 * Finds the work by how the name begins, so no tag may be the beginning of another: with ten works
 * of a kind, “Ah1” would fit “Ah10” too.
 */
const workOf = (works: Work[], name: string): Work => {
  const work = works.find(({ tag }) => name.startsWith(tag));
  assert(work, `A row “${name}”, which nothing was made of`);
  return work;
};

/**
 * firstClip counts from 0 and the names from 1: a firstClip of 4 gives C0005 to C0008.
 */
const clipNames = ({ firstClip }: Work): string[] =>
  Array.from({ length: CLIPS }, (_, index) => `C${String(firstClip + index + 1).padStart(4, '0')}`);

/** On whatever screen its project opens, there is nothing but its own. */
const expectOpen = async (desk: Desk, work: Work): Promise<void> => {
  const { page, until } = desk;
  if (work.kind === 'highlights') {
    const own = clipNames(work);
    const opened = async () => {
      // One clip of its own is enough to know the film by, as no two works share a clip name.
      const { files = [] } = await savedFilm(page);
      return files?.some(({ name = '' }) => own.includes(name.replace('.mp4', '')));
    };
    await until(opened, `the film of ${work.tag}`);
    return;
  }
  // movieProject named the closing chapter after the tag, so “Outro Af1” can't stand in another's
  // movie.
  const shown = work.kind === 'full-movie' ? `Outro ${work.tag}` : clipNames(work)[0];
  if (work.kind === 'media-pool') {
    // The project may open on a screen without its clips, from which this button leads back to
    // them.
    const edit = page.getByRole('button', { name: 'Back to your picks' });
    const clip = page.getByText(String(shown)).first();
    await until(async () => (await edit.isVisible()) || (await clip.isVisible()), 'the project');
    if (!(await clip.isVisible())) await edit.click();
  }
  await page.getByText(String(shown)).first().waitFor();
};

const pickRow = async (
  { desk, works }: World,
  chance: Chance,
  kind?: Kind,
): Promise<{ row: Locator; name: string }> => {
  // The work is chosen before the row, so having many films doesn't make a work come up more
  // often. At least one must fit the kind, which isPossible sees to.
  const work = chance.of(works.filter((work) => !kind || work.kind === kind));
  await showRows(desk, tabOf(work));
  const expected = namesOf(works, tabOf(work));
  // Rows may be counted only once the list agrees with the model, or a list that is still filling
  // would hide some of them.
  await expectSoon(desk, () => rowNames(desk), expected, 'its rows');
  const own = rows(desk).filter({ hasText: work.tag });
  const row = own.nth(chance.below(await own.count()));
  // The name is read now, as the model needs the old one after the row was renamed or deleted.
  return { row, name: await nameIn(row) };
};

/**
 * The item is looked for in the whole page and not in the row, so no other menu may be open.
 */
const openMenu = async ({ page }: Desk, row: Locator, item: string): Promise<void> => {
  await row.getByRole('button', { name: 'More', exact: true }).click();
  await page.getByRole('menuitem', { name: item }).click();
};

/** Answers how many films go, as the question tells. */
const answer = async ({ page }: Desk, isYes: boolean): Promise<number> => {
  const dialog = page.getByRole('dialog', { name: 'Delete project?' });
  // Read before the press, which takes the dialog away.
  const text = await dialog.innerText();
  await dialog.getByRole('button', { name: isYes ? 'Delete' : 'Cancel' }).click();
  // The dialog would otherwise lie over what is pressed next.
  await dialog.waitFor({ state: 'detached' });
  // “its 3 films” gives 3; a question without such a number is about one film.
  return Number(/its (\d+) films/.exec(text)?.[1] ?? 1);
};

/**
 * Takes as many films out of the model as the question told: the named one first, then others of
 * the work from the front. With Ah1, Ah1 Garden and Ah1 Beach, the name “Ah1 Garden” and 2 films,
 * Ah1 Garden goes, then Ah1, and Ah1 Beach is left.
 */
const forget = (world: World, name: string, films: number): void => {
  const work = workOf(world.works, name);
  // A name that isn't among the films has the index −1. Math.max turns it into 0, as splice would
  // count −1 from the end.
  for (let gone = 0; gone < films; gone++)
    work.films.splice(Math.max(0, gone === 0 ? work.films.indexOf(name) : 0), 1);
  // A work without films leaves the model whole, so its couple is expected to have no row in the
  // CRM either.
  if (work.films.length === 0) world.works.splice(world.works.indexOf(work), 1);
};

/**
 * What can be done with a work of any kind.
 */
const actions: Action<Known>[] = [
  {
    name: 'Open a film by its row',
    often: 6,
    isPossible: ({ works }) => works.length > 0,
    act: async (world, chance) => {
      const { row, name } = await pickRow(world, chance);
      await openMenu(world.desk, row, 'Edit project');
      await expectOpen(world.desk, workOf(world.works, name));
      return `Opened ${name}`;
    },
  },
  {
    name: 'Rename a film',
    often: 3,
    isPossible: ({ works }) => works.length > 0,
    act: async (world, chance) => {
      const { row, name } = await pickRow(world, chance);
      const work = workOf(world.works, name);
      // The tag stays in front, as workOf and the filters of the rows find the work by it.
      const typed = `${work.tag} ${chance.of(['Garden', 'Chapel', 'Beach', 'Castle'])}`;
      await row.locator('.name-button').dblclick();
      // Typed without clearing the field, so the double click has to leave the old name selected.
      await world.desk.page.keyboard.type(typed);
      await world.desk.page.keyboard.press('Enter');
      // Of equal names the first is replaced, which gives the same sorted list whichever of their
      // rows was renamed.
      work.films[work.films.indexOf(name)] = typed;
      return `Renamed ${name} to ${typed}`;
    },
  },
  {
    name: 'Delete a film',
    often: 2,
    isPossible: ({ works }) => works.length > 0,
    act: async (world, chance) => {
      const { row, name } = await pickRow(world, chance);
      // below(3) gives 0, 1 or 2, so one time in three the question is cancelled. The model then
      // stays as it is, and a film that went all the same is missed by the next check.
      const isYes = chance.below(3) > 0;
      const remove = row.getByRole('button', { name: 'Remove', exact: true });
      // Some rows have a button for this, others only an item in their menu.
      if (await remove.isVisible()) await remove.click();
      else await openMenu(world.desk, row, 'Delete permanently');
      const films = await answer(world.desk, isYes);
      if (!isYes) return `Did not delete ${name}`;
      forget(world, name, films);
      return `Deleted ${name}`;
    },
  },
  {
    name: 'Note something about a couple',
    often: 6,
    isPossible: ({ works }) => works.length > 0,
    act: async ({ desk, works }, chance) => {
      const work = chance.of(works);
      await showCouples(desk);
      const row = couples(desk).filter({ has: desk.page.locator(`[title^="${work.tag}"]`) });
      // The tag can begin the title of the row itself or of something in it. A couple with several
      // films has several rows, of which the first will do.
      const own = desk.page.locator(`.crm-couple[title^="${work.tag}"]`).or(row).first();
      const what = chance.of(['status', 'revisions', 'couple']);
      if (what === 'status') {
        // Each press goes one step round this ring, and the model takes the same step.
        const next = { Editing: 'In revisions', 'In revisions': 'Delivered', Delivered: 'Editing' };
        await own.locator('.crm-status').click();
        work.note.status = next[work.note.status as keyof typeof next];
      } else if (what === 'revisions') {
        await own.hover();
        await own.getByLabel('More revisions').click();
        work.note.revisions += 1;
      } else {
        // With the tag in front two couples can't get the same name, which readCouples would fold
        // into one line.
        const typed = `${work.tag} & ${chance.of(['Tom', 'Noa', 'Ben'])}`;
        await own.hover();
        await own.getByRole('button', { name: /Edit name|Add couple name/ }).click();
        // A name noted earlier would otherwise be added to and not replaced.
        await desk.page.keyboard.press('Control+a');
        await desk.page.keyboard.type(typed);
        await desk.page.keyboard.press('Enter');
        work.note.couple = typed;
      }
      return `${work.tag}: noted ${what}`;
    },
  },
];

/** A new film comes of other tags than the last one had. */
const changeTags = async ({ page, button }: Desk): Promise<void> => {
  // Fits “4Tag” and “4 Tag” but no longer text that merely holds the word.
  await page.locator('button', { hasText: /^4\s*Tag$/ }).click();
  const cards = page.locator('.mp-card');
  await cards.first().waitFor();
  const { files } = await savedFilm(page);
  // A clip without a tag gets one by a click. If all have one, the first is selected and its tag
  // is cleared, so the tags change either way.
  const untagged = files?.find(({ tag }) => !tag)?.name;
  if (untagged) await cards.filter({ hasText: untagged }).click();
  else {
    await cards.first().click({ modifiers: ['Control'] });
    await button('Clear selected').click();
  }
};

/**
 * Makes the condition for actions that need a work of one kind, as there would be nothing to
 * choose from without one.
 */
const isKind =
  (kind: Kind) =>
  ({ works }: World): boolean =>
    works.some((work) => work.kind === kind);

/**
 * Opens a film of the kind by its row and returns once expectOpen has seen that the screen is the
 * work's own.
 */
const openOne = async (world: World, kind: Kind, chance: Chance): Promise<Work> => {
  const { row, name } = await pickRow(world, chance, kind);
  const work = workOf(world.works, name);
  await openMenu(world.desk, row, 'Edit project');
  await expectOpen(world.desk, work);
  return work;
};

/**
 * Adds films or rounds to works that are there already. Names of new films are read from the
 * service's jobs, so that the lists are expected to show just those.
 */
const making: Action<Known>[] = [
  {
    name: 'Make a film anew',
    often: 0.75,
    isPossible: isKind('highlights'),
    act: async (world, chance) => {
      const { desk } = world;
      const work = await openOne(world, 'highlights', chance);
      await desk.until(() => desk.button('GENERATE').isEnabled(), 'its board');
      // The board of the old film can look just as ready, so a changed job is what tells the new
      // one.
      const { cloudJobId } = await savedFilm(desk.page);
      await changeTags(desk);
      // This starts the new film from the tags, while GENERATE stands on the board and is awaited
      // there.
      await desk.button('Generate').click();
      const isMade = async () =>
        (await savedFilm(desk.page)).cloudJobId !== cloudJobId &&
        (await desk.button('GENERATE').isVisible()) &&
        (await desk.button('GENERATE').isEnabled());
      await desk.until(isMade, 'the new film');
      const jobs: { id: string; name: string }[] = await desk.control('jobs');
      // The newest job comes first in the list, so this is the film just made.
      work.films.push(jobs[0]?.name ?? '');
      return `Made a film anew of ${work.tag}`;
    },
  },
  {
    name: 'Make another round',
    often: 0.5,
    isPossible: isKind('highlights'),
    act: async (world, chance) => {
      const { desk } = world;
      const work = await openOne(world, 'highlights', chance);
      await desk.until(() => desk.button('GENERATE').isEnabled(), 'its board');
      // No saved drafts count as none. With two of them the third is awaited; the model gets no
      // film, as a round belongs to the film that is there.
      const { drafts = [] } = await savedFilm(desk.page);
      await desk.button('GENERATE').click();
      await desk.until(
        async () => (await savedFilm(desk.page)).drafts?.length === drafts.length + 1,
        'the next round',
      );
      return `Made round ${drafts.length + 1} of ${work.tag}`;
    },
  },
  {
    name: 'Make a media-pool film again',
    often: 0.25,
    isPossible: isKind('media-pool'),
    act: async (world, chance) => {
      const { desk } = world;
      const work = await openOne(world, 'media-pool', chance);
      await desk.button('Generate Highlight').click();
      await desk.page.getByText('Export complete').waitFor();
      const jobs: { name: string }[] = await desk.control('jobs');
      work.films.push(jobs[0]?.name ?? '');
      return `Made another film of ${work.tag}`;
    },
  },
];

/** The row of a couple whose film is on this computer. */
const coupleRow = (desk: Desk, { tag }: Work) =>
  desk.page.locator(`.crm-couple[title^="${tag}"]`).first();

/** Stands for a program of the system; answers the file that it was asked to show. */
const placeProgram = ({ stage }: Desk, name: 'dbus-send' | 'xdg-open'): (() => string | null) => {
  const program = join(stage.folder, 'programs', name);
  const said = `${program}.said`;
  // What an earlier call left behind would be taken for the answer to this one.
  rmSync(said, { force: true });
  // The arguments go to a side file that is then renamed, so a reader finds either nothing or the
  // whole text.
  writeFileSync(program, `#!/bin/sh\nprintf '%s' "$*" > "$0.work" && mv "$0.work" "$0.said"\n`, {
    mode: 0o755,
  });
  return () => {
    // Null until the program was called, which keeps a wait on this going.
    const asked = existsSync(said) ? readFileSync(said, 'utf8') : null;
    // dbus-send gets the film as a file address within its arguments, which is turned into a path.
    // The arguments of xdg-open are answered as they came.
    const address = /array:string:(\S+)/.exec(asked ?? '')?.[1];
    return address ? fileURLToPath(address) : asked;
  };
};

/**
 * Tells from the colours whose film it is: the first two shots must show clips of the work, which
 * are 4 to 7 for a firstClip of 4.
 */
const isOwnFilm = async (path: string, { firstClip }: Work): Promise<void> => {
  for (const { clip } of (await readColourShots(path)).slice(0, 2))
    assert(clip >= firstClip && clip < firstClip + CLIPS, `${path} shows clip ${clip + 1}`);
};

/** All couples' films are put under the same few names, which are free again once one was moved away. */
const freePath = ({ downloads }: Desk): string => {
  mkdirSync(downloads, { recursive: true });
  // “Our film.mp4” is tried first, then 0.mp4 to 98.mp4. A path where one couple's film lay can so
  // come to hold another's, and a stale memory of it would lead to the wrong film.
  const names = ['Our film.mp4', ...Array.from({ length: 99 }, (_, index) => `${index}.mp4`)];
  return join(downloads, names.find((name) => !existsSync(join(downloads, name))) ?? '');
};

/** Presses what shows a film in its folder, or exports it where it is not there any more. */
const expectShown = async (
  { desk, sent }: World,
  work: Work,
  press: () => Promise<void>,
): Promise<string> => {
  const path = freePath(desk);
  // Chosen before the press, as a save dialog may follow it at once. Where the film still lies in
  // its old place, this path stays unused.
  desk.stage.choose(path);
  const revealed = placeProgram(desk, 'dbus-send');
  await press();
  const shown = await desk.until(revealed, `the film of ${work.tag} in its folder`);
  desk.stage.choose();
  const known = sent.find((film) => film.path === shown);
  // Two answers are right: the path chosen just now, or one that this work's film was sent to
  // before.
  assert(shown === path || known?.tag === work.tag, `${work.tag} is led to ${shown}`);
  // A path is noted once only, or it could be moved away a second time when the file is gone.
  if (!known) sent.push({ path: shown, tag: work.tag });
  await isOwnFilm(shown, work);
  return shown;
};

/** The window looks for films that were moved when it has the focus again. */
const comeBack = ({ page }: Desk): Promise<unknown> =>
  page.evaluate(() => window.dispatchEvent(new Event('focus')));

/**
 * For a highlights film this counts as an error when watched; the other kinds may have been moved
 * away.
 */
const GONE = 'This file is not where it was saved';

/**
 * Writes films to the disk and has them shown or played. Each new file is noted in sent with its
 * tag, as later actions move files from that list.
 */
const sending: Action<Known>[] = [
  {
    name: 'Send a film',
    often: 1.5,
    isPossible: isKind('highlights'),
    act: async (world, chance) => {
      const { desk, works } = world;
      const work = chance.of(works.filter(({ kind }) => kind === 'highlights'));
      await showCouples(desk);
      const shown = await expectShown(world, work, () =>
        coupleRow(desk, work).getByRole('button', { name: 'Send film' }).click(),
      );
      return `Sent ${shown} to ${work.tag}`;
    },
  },
  {
    name: 'Watch a film',
    isPossible: ({ works }) => works.length > 0,
    act: async ({ desk, works }, chance) => {
      const work = chance.of(works);
      await showCouples(desk);
      await coupleRow(desk, work).getByRole('button', { name: 'More', exact: true }).click();
      const watch = desk.page.getByRole('menuitem', { name: 'Watch film' });
      // isVisible answers at once without waiting, so an item that needs no film is awaited first
      // to know that the menu is there.
      await desk.page.getByRole('menuitem', { name: 'Remove project' }).waitFor();
      if (!(await watch.isVisible())) {
        assert(work.kind !== 'highlights', `${work.tag} has no film to watch`);
        // The open menu would be in the way of the next action.
        await desk.page.keyboard.press('Escape');
        return `${work.tag} has no film here to watch`;
      }
      const played = placeProgram(desk, 'xdg-open');
      const refusal = desk.page.getByText(GONE).first();
      await watch.click();
      // Either the player was called or the window says that the file is gone.
      await desk.until(async () => played() || (await refusal.isVisible()), 'the film to play');
      const film = played();
      if (!film) {
        assert(work.kind !== 'highlights', `The film of ${work.tag} is gone`);
        // If it still stood there, the next “Watch a film” would take it for its own answer.
        await refusal.waitFor({ state: 'hidden' });
        return `The film of ${work.tag} was moved away`;
      }
      await isOwnFilm(film, work);
      return `Watched the film of ${work.tag}`;
    },
  },
  {
    name: 'Export a full movie',
    isPossible: isKind('full-movie'),
    act: async (world, chance) => {
      const { desk, works } = world;
      const work = await openOne(world, 'full-movie', chance);
      // Lets the window look for its export again before its buttons tell whether there is one.
      await comeBack(desk);
      const bar = desk.page.locator('.hm-film');
      // Exact names are needed, as “Export” is also a part of “Show export”.
      const [show, make] = ['Show export', 'Export'].map((name) =>
        bar.getByRole('button', { name, exact: true }),
      ) as [Locator, Locator];
      // waitFor wants a single match, so the two buttons may not stand side by side.
      await show.or(make).waitFor();
      if (await show.isVisible()) {
        const shown = await expectShown(world, work, () => show.click());
        return `Was shown the export of ${work.tag}: ${shown}`;
      }
      const path = freePath(desk);
      desk.stage.choose(path);
      await make.click();
      // The first letter of a tag is the couple, A or B, so this is a work of the other one.
      const other = works.find(({ tag }) => tag[0] !== work.tag[0]);
      // Half of the time the other couple's project is opened while the export runs, which must
      // neither stop it nor bring other clips into it.
      const goesOn = chance.below(2) === 0 && other;
      if (goesOn) {
        await showRows(desk, tabOf(other));
        await rows(desk).filter({ hasText: other.tag }).first().locator('.project-open').click();
        await expectOpen(desk, other);
      }
      // The film is read as soon as its file exists, so the file may not appear before it is
      // whole.
      await desk.until(() => existsSync(path), `the movie of ${work.tag}`);
      world.sent.push({ path, tag: work.tag });
      await isOwnFilm(path, work);
      return `Exported ${work.tag} as ${path}${goesOn ? `, with ${other.tag} open` : ''}`;
    },
  },
  {
    name: 'Download a film',
    isPossible: isKind('media-pool'),
    act: async (world, chance) => {
      const { desk } = world;
      const { row, name } = await pickRow(world, chance, 'media-pool');
      const path = freePath(desk);
      desk.stage.choose(path);
      await row.getByRole('button', { name: 'Download mp4' }).click();
      await desk.until(() => existsSync(path), `the film ${name}`);
      const work = workOf(world.works, name);
      world.sent.push({ path, tag: work.tag });
      await isOwnFilm(path, work);
      return `Downloaded ${name} as ${path}`;
    },
  },
  {
    name: 'Move a sent film away',
    isPossible: ({ sent }) => sent.length > 0,
    act: async (world, chance) => {
      const film = chance.of(world.sent);
      const folder = join(world.desk.stage.folder, 'Delivered');
      mkdirSync(folder, { recursive: true });
      // The number of files there is the next name: with two in the folder, the third becomes
      // 2.mp4. Names stay free as long as none is taken out.
      renameSync(film.path, join(folder, `${readdirSync(folder).length}.mp4`));
      world.sent = world.sent.filter((other) => other !== film);
      await comeBack(world.desk);
      return `Moved ${film.path} of ${film.tag} away`;
    },
  },
];

/** What ends otherwise than it was meant to. */
const failing: Action<Known>[] = [
  {
    name: 'A media-pool film fails',
    often: 0.75,
    isPossible: isKind('media-pool'),
    act: async (world, chance) => {
      const { desk } = world;
      const work = await openOne(world, 'media-pool', chance);
      const jobs = (): Promise<{ id: string; name: string; status: string }[]> =>
        desk.control('jobs');
      // Undefined when there are no jobs yet; any job that then comes is a new one.
      const [last] = await jobs();
      // Asked for before the press, so that the job started next is the one to fail.
      await desk.control('fail', { work: 'jobs' });
      await desk.button('Generate Highlight').click();
      const failed = await desk.until(async () => {
        const [job] = await jobs();
        // Jobs that failed earlier keep their status, so the id has to be new as well.
        return job?.id !== last?.id && job?.status === 'error' ? job : null;
      }, 'the film to fail');
      // A failed film has a row too until it is deleted, so the model must hold it.
      work.films.push(failed.name);
      // To what it was to be made of.
      await desk.button('Try again').click();
      await showRows(desk, 'highlights');
      // The work's other films carry the tag too; the offer to try again picks out the failed one.
      const row = rows(desk).filter({ hasText: work.tag }).filter({ hasText: 'Try again' });
      if (chance.below(2) === 0) {
        await row.getByRole('button', { name: 'Try again' }).click();
        await desk.page.getByText('Export complete').waitFor();
        assert.notEqual((await jobs())[0]?.id, failed.id, 'Nothing was tried again');
        // Trying again makes a job of its own and leaves the failed row, so for a while the work
        // has both.
        work.films.push((await jobs())[0]?.name ?? '');
        await showRows(desk, 'highlights');
      }
      await openMenu(desk, row, 'Delete permanently');
      assert.equal(await answer(desk, true), 1, 'Only what failed goes');
      forget(world, failed.name, 1);
      return `A film of ${work.tag} failed, and went`;
    },
  },
  {
    name: 'A look at the full movie',
    often: 0.5,
    isPossible: isKind('highlights'),
    act: async (world, chance) => {
      const { desk } = world;
      const work = await openOne(world, 'highlights', chance);
      // The model stays as it is: a mere look must not add a row under Full movie.
      await desk.button('Full movie').click();
      await desk.page.locator('.hm-pill').first().waitFor();
      return `Looked at the full movie of ${work.tag}`;
    },
  },
  {
    name: 'Leave a film while it opens',
    isPossible: ({ works }) => works.length > 0,
    act: async (world, chance) => {
      const { row, name } = await pickRow(world, chance);
      await openMenu(world.desk, row, 'Edit project');
      const view = chance.of(['Projects', 'CRM']);
      const rail = world.desk.page.getByRole('navigation', { name: 'Views' });
      // Nothing waits for the project here, as it is to be left while loading. If the rail can't
      // be pressed within half a second, showView finds the longer way out.
      const isHere = () => rail.getByRole('button', { name: view }).click({ timeout: 500 });
      await isHere().catch(() => showView(world.desk, view as 'CRM'));
      return `Left ${name} for ${view} while it opened`;
    },
  },
];

/**
 * Deletes from other places than the row in Projects. The first three hand the number in the
 * question on to forget, so a question that tells a wrong number shows up in the next check of the
 * rows.
 */
const removing: Action<Known>[] = [
  {
    name: 'Remove a couple’s project',
    often: 0.5,
    isPossible: ({ works }) => works.length > 0,
    act: async (world, chance) => {
      const { desk, works } = world;
      const work = chance.of(works);
      await showCouples(desk);
      const row = coupleRow(desk, work);
      // The title begins with the tag, by which forget finds the work; it has to be read before
      // the row goes.
      const name = (await row.getAttribute('title')) ?? '';
      await openMenu(desk, row, 'Remove project');
      const films = await answer(desk, true);
      forget(world, name, films);
      return `Removed the project ${name}, with ${films} films`;
    },
  },
  {
    name: 'Delete the open film from its own list',
    often: 0.5,
    isPossible: ({ works }) => works.some(({ kind }) => kind !== 'media-pool'),
    act: async (world, chance) => {
      const { desk, works } = world;
      // Only the kind is taken from this choice, and openOne then picks the work anew.
      const { kind } = chance.of(works.filter((work) => work.kind !== 'media-pool'));
      await openOne(world, kind, chance);
      await desk.page.getByTitle('Saved projects').click();
      const own = desk.page.locator('.vel-projectrow.is-current');
      const name = (await own.locator('button').first().getAttribute('title')) ?? '';
      await own.getByRole('button', { name: 'Delete project' }).click();
      const films = await answer(desk, true);
      forget(world, name, films);
      return `Deleted ${name} from its own list, with ${films} films`;
    },
  },
  {
    name: 'Delete a film before the service has told its jobs',
    often: 0.5,
    isPossible: ({ works }) => works.length > 0,
    act: async (world, chance) => {
      const { desk, works } = world;
      const work = chance.of(works);
      await desk.quit();
      // Held between quit and start, so that the app comes up with its question for the jobs still
      // unanswered.
      await desk.control('hold', { path: '/jobs' });
      await desk.start();
      await showRows(desk, tabOf(work));
      // pickRow won't do here, as it waits for the full list, which may not come while the jobs
      // are held back.
      const row = rows(desk).filter({ hasText: work.tag }).first();
      const name = await nameIn(row);
      await row.getByRole('button', { name: 'Remove', exact: true }).click();
      // Let go while the question is already open; answer reads the number of films only after
      // this.
      await desk.control('release', { path: '/jobs' });
      const films = await answer(desk, true);
      forget(world, name, films);
      return `Deleted ${name} right after a start, with ${films} films`;
    },
  },
  {
    name: 'Delete a film on another computer',
    often: 0.35,
    isPossible: ({ works }) => works.some(({ kind }) => kind !== 'full-movie'),
    act: async ({ desk, works }, chance) => {
      const { service } = desk.stage;
      const jobIds = async (): Promise<string[]> =>
        (await desk.control('jobs')).map(({ id }: { id: string }) => id);
      // A second app on the same service. Its close does nothing to the service, which the first
      // desk still needs.
      const other = await openDesk({
        startService: async () => ({ ...service, close: async () => {} }),
      });
      try {
        await showRows(other, 'highlights');
        await rows(other).first().waitFor();
        const before = await jobIds();
        const names = await rowNames(other);
        // One film of several leaves the others.
        const ofSeveral = names.filter((name) => workOf(works, name).films.length > 1);
        const name = chance.of(ofSeveral.length > 0 ? ofSeveral : names);
        // The exact name, as “Ah1” is also a part of “Ah1 Garden”. Two films can be called the
        // same, so the first row is taken below.
        const row = rows(other).filter({ has: other.page.getByText(name, { exact: true }) });
        await openMenu(other, row.first(), 'Delete permanently');
        assert.equal(await answer(other, true), 1, 'Only the film itself goes');
        await other.until(async () => (await jobIds()).length < before.length, 'its end');
        const left = await jobIds();
        const gone = before.filter((id) => !left.includes(id));
        assert.equal(gone.length, 1, `Of one film ${gone.length} jobs went`);
        // Where its project is, that stays, with its rounds.
        const work = workOf(works, name);
        // Asks the first desk whether it holds a project of the deleted job: highlights are in the
        // project storage, media-pool projects are loaded by the work's id.
        const isHere = await desk.page.evaluate(
          async ([job, id]) =>
            (await window.tovixProjectStorage.request({ op: 'list' })).some(
              ({ cloudJobId }) => cloudJobId === job,
            ) || (await window.desktopBridge?.loadProject(id))?.cloudJobId === job,
          [gone[0] ?? '', work.id] as const,
        );
        // Where the project is still held, its row stays and so does the film in the model. The
        // empty list will do, as forget doesn't use sent.
        if (!isHere) forget({ desk, works, sent: [] }, name, 1);
        return `Deleted ${name} on another computer`;
      } finally {
        // Runs after a failed check too, or the second app would stay open.
        await other.close();
      }
    },
  },
];

const promises: UserPromise<Known>[] = [
  {
    promise: 'Each film has its row, and what was deleted has none',
    check: async ({ desk, works }) => {
      if (desk.isCutOff()) return;
      // Both tabs are read, so a film that came under the wrong one is noticed as well.
      for (const tab of Object.keys(TABS)) {
        await showRows(desk, tab);
        await expectSoon(desk, () => rowNames(desk), namesOf(works, tab), `the rows of ${tab}`);
      }
    },
  },
  {
    promise: 'What is noted about a couple stays theirs',
    check: async ({ desk, works }) => {
      if (desk.isCutOff()) return;
      await showCouples(desk);
      // No action notes a date, so each line is expected to say “Set wedding date”.
      const expected = works.map(noteText).sort();
      await expectSoon(desk, () => readCouples(desk), expected, 'the couples');
    },
  },
];

/**
 * Makes a saved media-pool project of a ready flow. The first two clips go to the preparation and
 * the rest to the party, which is two each with four clips.
 */
const poolProject = (name: string, { files = [], songs = [] }: StoredFlow): LegacyProject => {
  // The default above is for a missing list only; null gets past it and is caught here.
  const paths = files?.map(({ path = '' }) => path) ?? [];
  return {
    ...{ name, createdAt: Date.now(), savedAt: Date.now(), songPath: songs?.[0]?.path ?? null },
    mpClips: paths.map((path) => ({ path, name: path.split('/').at(-1) ?? '' })),
    sectionOrder: ['preparation', 'party'],
    sections: { preparation: paths.slice(0, 2), party: paths.slice(2) },
  };
};

/**
 * Puts the whole flow into a single closing chapter, whose name is what expectOpen looks for.
 */
const movieProject = (name: string, flow: StoredFlow): LegacyProject => ({
  ...{ type: 'zaze', name, createdAt: Date.now(), savedAt: Date.now() },
  zaze: { chapters: [{ id: 'closing', name: `Outro ${name}`, engine: null, flow }] },
});

/** What a user does once the footage is there, until the film is. */
const make = async (desk: Desk, work: Work): Promise<void> => {
  const { page, button, until } = desk;
  await showRows(desk, tabOf(work));
  // At the start each work has one row, so the filter gives a single match.
  await rows(desk).filter({ hasText: work.tag }).locator('.project-open').click();
  if (work.kind === 'highlights') {
    await button('Generate').click();
    await until(() => button('GENERATE').isEnabled(), 'the first round');
  } else if (work.kind === 'media-pool') {
    await button('Generate Highlight').click();
    await page.getByText('Export complete').waitFor();
  } else {
    const says = (text: string) => page.locator('.hm-pill', { hasText: text }).waitFor();
    await says('Ready');
    await button('Generate full movie').click();
    await says('Done');
  }
};

/** Two couples with so many works of each kind. */
const beginWith =
  (counts: Record<Kind, number>) =>
  async (desk: Desk): Promise<Known> => {
    // Couple by couple and kind by kind: counts of 3, 2 and 2 give seven works each, from Ah1 to
    // Bf2. Nothing is made yet, but films lists the tag, as each project starts with that name.
    const works = ['A', 'B'].flatMap((couple) =>
      (Object.keys(counts) as Kind[]).flatMap((kind) =>
        Array.from({ length: counts[kind] }, (_, index): Omit<Work, 'firstClip'> => {
          const tag = `${couple}${kind[0]}${index + 1}`;
          const note: Note = { couple: '', date: '', status: 'Editing', revisions: 0 };
          return { tag, id: `proj_${tag}`, kind, films: [tag], note };
        }),
      ),
    ) as Work[];
    for (const [index, work] of works.entries()) {
      // Works get ranges that don't overlap: the first has clips 0 to 3, the second 4 to 7. The
      // cast above hides that this was still unset.
      work.firstClip = index * CLIPS;
      const flow = await makeReadyFilm(desk.drive, work.id, {
        clips: CLIPS,
        after: work.firstClip,
      });
      if (work.kind === 'highlights')
        await desk.page.evaluate((film) => window.tovixProjectStorage.saveProjects([film]), {
          ...{ id: work.id, name: work.tag, renamed: true, createdAt: Date.now(), flow },
        });
      else {
        // Hides the outer make within this branch; the loop below uses the outer one.
        const make = work.kind === 'media-pool' ? poolProject : movieProject;
        const project = make(work.tag, { ...flow, projectId: undefined });
        await desk.page.evaluate(([id, saved]) => window.desktopBridge?.saveProject(id, saved), [
          work.id,
          project,
        ] as const);
      }
    }
    // The projects were saved behind the lists that the page had loaded, so it has to read them
    // anew.
    await desk.page.reload();
    // Begins once all projects are saved, and gives each its first film before any action may
    // choose it.
    for (const work of works) await make(desk, work);
    return { works, sent: [] };
  };

const look = async ({ desk, works }: World): Promise<string[]> => {
  await showCouples(desk);
  // Without works no row would ever come, and the wait would run out.
  if (works.length > 0) await couples(desk).first().waitFor();
  return readCouples(desk);
};

/**
 * All that the two players share; each adds only how many works it begins with.
 */
const player: Omit<Player<Known>, 'begin'> = {
  ...{ product: 'projects', look, promises },
  actions: [...actions, ...making, ...sending, ...failing, ...removing],
  goOn: ({ desk }) => showView(desk, 'Projects'),
  busy: async () => null,
};

export const projects: Player<Known> = {
  ...player,
  begin: beginWith({ highlights: 3, 'media-pool': 2, 'full-movie': 2 }),
};

/** As much as there is time for in each run of all tests. */
export const fewProjects: Player<Known> = {
  ...player,
  begin: beginWith({ highlights: 1, 'media-pool': 0, 'full-movie': 0 }),
};

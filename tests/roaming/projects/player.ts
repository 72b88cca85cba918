/*
 * Puts together the user who works with projects: how a run begins, what the user may do, and what
 * must hold meanwhile. `beginWith` saves works of two couples and makes their films through the
 * window. From then on an action changes the app and the matching entry in `works`, and the
 * promises compare the screen with that record. An action that changes rows or notes without
 * updating the record, or the other way round, makes a later check fail. The two players at the
 * end share everything but the number of works they begin with.
 */
import { strict as assert } from 'node:assert';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { StoredFlow } from '../../../common/films/flow.ts';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import { makeSong } from '../../../scripts/sample/song.ts';
import type {} from '../../../ui/projects/storage/tovix-project-storage.ts';
import { makeReadyFilm } from '../../support/ready-film.ts';
import { type Desk, openDesk } from '../desk.ts';
import type { Action, Player, UserPromise } from '../engine.ts';
import { markSong } from '../marked-songs.ts';
import { writtenOfProjects } from '../records.ts';
import { coveredTexts } from '../texts.ts';
import { sending } from './handing-over.ts';
import { failing, making } from './making.ts';
import { reelActions } from './reels.ts';
import {
  answer,
  CLIPS,
  coupleRow,
  couples,
  expectAsMade,
  expectDone,
  expectOpen,
  expectSoon,
  filmRow,
  forget,
  goOn,
  isKind,
  type Kind,
  type Known,
  type Note,
  nameIn,
  namesOf,
  noteMade,
  noteText,
  openMenu,
  openOne,
  pickRow,
  readCouples,
  readTexts,
  rowNames,
  rows,
  SONGS,
  showCouples,
  showFilms,
  showRows,
  TABS,
  tabOf,
  type Work,
  type World,
  workOf,
} from './works.ts';

/**
 * These names are used twice, for the action and in the `after` of a promise. Shared constants
 * keep the two from drifting apart.
 */
const [RESIZE, NOTE, OPEN] = [
  'Make the window smaller or larger',
  'Note something about a couple',
  'Open a film by its row',
];

/** From the smallest on. */
const WINDOWS = [
  { width: 960, height: 640 },
  { width: 1200, height: 750 },
  { width: 1440, height: 900 },
];

const actions: Action<Known>[] = [
  {
    name: RESIZE,
    act: async ({ desk }, { of }) => {
      const size = of(WINDOWS);
      await desk.page.setViewportSize(size);
      return `The window is ${size.width} pixels wide`;
    },
  },
  {
    name: OPEN,
    often: 8,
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
      const { desk } = world;
      const { row, name } = await pickRow(world, chance);
      const work = workOf(world.works, name);
      // The new name keeps the tag in front, as in `Ah1 Garden`. Rows and couples are found by
      // that tag, so a name without it would be lost to the other actions.
      const typed = `${work.tag} ${chance.of(['Garden', 'Chapel', 'Beach', 'Castle'])}`;
      await row.locator('.name-button').dblclick();
      await desk.page.keyboard.type(typed);
      await desk.page.keyboard.press('Enter');
      // The list shows it before it is written, and no more when it is refused.
      const isWritten = async () =>
        writtenOfProjects(desk.stage.userData).includes(typed) ||
        (await desk.control('jobs')).some((job: { name: string }) => job.name === typed);
      // The name may end up in the projects on disk or in a job at the service, depending on the
      // film, so either place counts as written.
      await expectDone(desk, isWritten, `the name ${typed}`);
      // Replaced in its place, since the order in `films` matters to `addPoolFilm`, which drops
      // the first.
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
      const isYes = chance.below(3) > 0;
      const remove = row.getByRole('button', { name: 'Remove', exact: true });
      if (await remove.isVisible()) await remove.click();
      else await openMenu(world.desk, row, 'Delete permanently');
      const films = await answer(world.desk, isYes);
      // A refused deletion leaves the record as it was, so the promise about rows then checks that
      // the film is still listed.
      if (!isYes) return `Did not delete ${name}`;
      forget(world, name, films);
      return `Deleted ${name}`;
    },
  },
  {
    name: NOTE,
    often: 8,
    isPossible: ({ works }) => works.length > 0,
    act: async ({ desk, works }, chance) => {
      const work = chance.of(works);
      await showCouples(desk);
      // A couple may be drawn as a row or as a `.crm-couple` element, so both are tried and the
      // first match is used. Matching the start of the title relies on names beginning with the
      // tag.
      const row = couples(desk).filter({ has: desk.page.locator(`[title^="${work.tag}"]`) });
      const own = desk.page.locator(`.crm-couple[title^="${work.tag}"]`).or(row).first();
      const what = chance.of(['status', 'revisions', 'couple', 'date']);
      if (what === 'status') {
        // One click moves the status one step round this circle: after `Delivered` comes `Editing`
        // again.
        const next = { Editing: 'In revisions', 'In revisions': 'Delivered', Delivered: 'Editing' };
        await own.locator('.crm-status').click();
        work.note.status = next[work.note.status as keyof typeof next];
      } else if (what === 'revisions') {
        await own.hover();
        await own.getByLabel('More revisions').click();
        work.note.revisions += 1;
      } else if (what === 'date') {
        // The date is typed as month, day and year without separators, so the day needs two
        // digits: 5 is typed as `09052026` and noted as `Married September 5, 2026`.
        const day = chance.of([5, 12, 19, 26]);
        await own.getByTitle('Set wedding date').click();
        await desk.page.keyboard.type(`09${String(day).padStart(2, '0')}2026`);
        await desk.page.keyboard.press('Enter');
        work.note.date = `Married September ${day}, 2026`;
      } else {
        // All that is made of a wedding is one couple's.
        const typed = `${work.tag[0]} & ${chance.of(['Tom', 'Noa', 'Ben'])}`;
        await own.hover();
        await own.getByRole('button', { name: /Edit name|Add couple name/ }).click();
        await desk.page.keyboard.press('Control+a');
        await desk.page.keyboard.type(typed);
        await desk.page.keyboard.press('Enter');
        work.note.couple = typed;
      }
      return `${work.tag}: noted ${what}`;
    },
  },
  {
    name: 'Write something beside a film',
    often: 2,
    isPossible: ({ works }) => works.length > 0,
    act: async ({ desk, works }, chance) => {
      const work = chance.of(works);
      const typed = `${work.tag}: ${chance.of(['waits for the song', 'wants the speech', 'paid'])}`;
      await showFilms(desk);
      await filmRow(desk, work)
        .getByTitle(/^Click to .* note$/)
        .click();
      await desk.page.keyboard.press('Control+a');
      await desk.page.keyboard.type(typed);
      await desk.page.keyboard.press('Enter');
      work.note.text = typed;
      return `Wrote beside a film: ${typed}`;
    },
  },
];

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
      // Read before the removal, as the row and its title are gone afterwards.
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
    isPossible: isKind('highlights'),
    act: async (world, chance) => {
      const { desk } = world;
      await openOne(world, 'highlights', chance);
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
      // The app is started anew while the answer to `/jobs` is held back, so the row is removed
      // before the jobs are known. They are released between that press and the answer to the
      // question, because the number of films that go can depend on them. Releasing earlier would
      // make this an ordinary deletion.
      await desk.quit();
      await desk.control('hold', { path: '/jobs' });
      await desk.start();
      await showRows(desk, tabOf(work));
      const row = rows(desk).filter({ hasText: work.tag }).first();
      const name = await nameIn(row);
      await row.getByRole('button', { name: 'Remove', exact: true }).click();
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
      // The second desk uses the service of the first. Its `close` does nothing, or closing the
      // other desk would end the service for both.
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
        const row = rows(other).filter({ has: other.page.getByText(name, { exact: true }) });
        await openMenu(other, row.first(), 'Delete permanently');
        assert.equal(await answer(other, true), 1, 'Only the film itself goes');
        await other.until(async () => (await jobIds()).length < before.length, 'its end');
        const left = await jobIds();
        // Comparing ids tells which job went: with a, b, c before and a, c left, it is b.
        const gone = before.filter((id) => !left.includes(id));
        assert.equal(gone.length, 1, `Of one film ${gone.length} jobs went`);
        // Where its project is, that stays, with its rounds; another media-pool film of it is its row.
        const work = workOf(works, name);
        // Asks the first desk whether it still knows the deleted job: as the film of a listed
        // project, as the film of this work's project, or among the films that project made. Where
        // it does, the project keeps a row here although the job is gone from the service.
        const isHere = await desk.page.evaluate(
          async ([job, id]) => {
            const films = await window.tovixProjectStorage.request({ op: 'list' });
            const project = await window.desktopBridge?.loadProject(id);
            // One that failed since, and went, was its last.
            const made = project && 'madeFilms' in project ? project.madeFilms : {};
            const shown = [...films.map((film) => film.cloudJobId), project?.cloudJobId];
            return [...shown, ...Object.keys(made ?? {})].includes(job);
          },
          [gone[0] ?? '', work.id] as const,
        );
        const hasOtherRow = work.kind === 'media-pool' && work.films.length > 1;
        // The row goes when another media-pool film of the work has one, or when the job is not
        // known here. Otherwise it stays: a media-pool work with the one film `Am1` keeps that
        // name and is marked `isFilmGone`, which rules out downloads until a new film is made. A
        // highlights film stays unmarked.
        if (hasOtherRow || !isHere) forget({ works }, name, 1);
        else work.isFilmGone = work.kind === 'media-pool';
        return `Deleted ${name} on another computer`;
      } finally {
        await other.close();
      }
    },
  },
];

const promises: UserPromise<Known>[] = [
  {
    promise: 'A film that is opened again has the pictures and the music that it had',
    after: [OPEN],
    check: expectAsMade,
  },
  {
    promise: 'Each film has its row, and what was deleted has none',
    check: async ({ desk, works }) => {
      // Some of the recorded films are jobs at the service, so the lists are not held to the
      // record while the desk is cut off.
      if (desk.isCutOff()) return;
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
      // Works whose notes read the same are expected once, hence the set. The texts beside films
      // below stay in the order of `works`, one for each.
      const expected = [...new Set(works.map(noteText))].sort();
      await expectSoon(desk, () => readCouples(desk), expected, 'the couples');
      await showFilms(desk);
      const texts = works.map(({ tag, note }) => `${tag}: ${note.text}`);
      await expectSoon(desk, () => readTexts(desk, works), texts, 'what is written beside films');
    },
  },
  {
    promise: 'Films of one couple say which they are',
    after: [NOTE],
    check: async ({ desk, works }) => {
      await showCouples(desk);
      const rows = await couples(desk).evaluateAll((all) =>
        all.map((row) => [
          row.getAttribute('title') ?? '',
          row.querySelector('.crm-name')?.textContent ?? '',
        ]),
      );
      const tags: Record<string, string> = {};
      for (const [title = '', told = ''] of rows) {
        const { tag } = workOf(works, title);
        // The first row with a name claims it for its tag, and a later row with that name must
        // have the same tag. If `Ah1` and `Ah2` were both told as `A & Tom`, the second would
        // fail, as nobody could tell the films apart.
        tags[told] ??= tag;
        assert.equal(tags[told], tag, `Two films are called “${told}”`);
      }
    },
  },
  {
    promise: 'All that is told of couples and projects can be read',
    after: [RESIZE, NOTE],
    check: async ({ desk }) => {
      await showCouples(desk);
      assert.deepEqual(await coveredTexts(couples(desk)), []);
      await showRows(desk, 'highlights');
      assert.deepEqual(await coveredTexts(rows(desk)), []);
    },
  },
];

const poolProject = (name: string, { files = [], songs = [] }: StoredFlow): LegacyProject => {
  // The files are split by position: of five, the first two go to `preparation` and three to
  // `party`. Without files both sections are empty.
  const paths = files?.map(({ path = '' }) => path) ?? [];
  return {
    ...{ name, createdAt: Date.now(), savedAt: Date.now(), songPath: songs?.[0]?.path ?? null },
    mpClips: paths.map((path) => ({ path, name: path.split('/').at(-1) ?? '' })),
    sectionOrder: ['preparation', 'party'],
    sections: { preparation: paths.slice(0, 2), party: paths.slice(2) },
  };
};

const movieProject = (name: string, flow: StoredFlow): LegacyProject => ({
  ...{ type: 'zaze', name, createdAt: Date.now(), savedAt: Date.now() },
  zaze: { chapters: [{ id: 'closing', name: `Outro ${name}`, engine: null, flow }] },
});

/** What a user does once the footage is there, until the film is. */
const make = async (desk: Desk, work: Work): Promise<void> => {
  // The three kinds end differently: highlights are done when the board can make a further round,
  // a media-pool film when its export is complete, and a full movie when its pill turns from
  // `Ready` to `Done`.
  const { page, button, until } = desk;
  await showRows(desk, tabOf(work));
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

/** Each can be told by its tone. */
const addSongs = async (folder: string): Promise<void> => {
  for (const [mark, [name, seconds]] of Object.entries(SONGS).entries()) {
    const path = join(folder, name);
    // A song that is there already is not made again, but it is marked in either case. Tempo and
    // key are the same for all songs, so the mark and the length set them apart.
    if (!existsSync(path)) await makeSong(folder, name, { bpm: 120, seconds, key: 5 });
    await markSong(path, mark);
  }
};

/** Two couples with so many works of each kind. */
const beginWith =
  (counts: Record<Kind, number>) =>
  async (desk: Desk): Promise<Known> => {
    // A tag is made of the couple, the first letter of the kind and a number: `Ah1` is the first
    // highlights work of couple A, `Bm2` the second media-pool work of B. Tags are unique because
    // the kinds begin with different letters. With 3, 2 and 2 works there are 14 in all.
    const works = ['A', 'B'].flatMap((couple) =>
      (Object.keys(counts) as Kind[]).flatMap((kind) =>
        Array.from({ length: counts[kind] }, (_, index): Omit<Work, 'firstClip'> => {
          const tag = `${couple}${kind[0]}${index + 1}`;
          const note: Note = { couple: '', date: '', status: 'Editing', revisions: 0, text: '' };
          return { tag, id: `proj_${tag}`, kind, films: [tag], note };
        }),
      ),
    ) as Work[];
    for (const [index, work] of works.entries()) {
      // Filled in here, which the cast above relies on. Works get ranges of clips that do not
      // overlap, so a film made of another work's footage gives itself away.
      work.firstClip = index * CLIPS;
      const flow = await makeReadyFilm(desk.drive, work.id, {
        clips: CLIPS,
        after: work.firstClip,
      });
      await addSongs(join(desk.drive, work.id));
      if (work.kind === 'highlights')
        await desk.page.evaluate((film) => window.tovixProjectStorage.saveProjects([film]), {
          ...{ id: work.id, name: work.tag, renamed: true, createdAt: Date.now(), flow },
        });
      else {
        // Within this block `make` is the builder of the project data; the loop further down calls
        // the outer function of that name.
        const make = work.kind === 'media-pool' ? poolProject : movieProject;
        const project = make(work.tag, { ...flow, projectId: undefined });
        await desk.page.evaluate(([id, saved]) => window.desktopBridge?.saveProject(id, saved), [
          work.id,
          project,
        ] as const);
      }
    }
    // The projects were saved without using the app's own pages, so the window is loaded anew to
    // show them.
    await desk.page.reload();
    const known: Known = { works, sent: [], made: {} };
    for (const work of works) {
      await make(desk, work);
      // Noted while the film just made is still open. The copy has the same `works` and `made`
      // objects as `known`, so entries added to them are kept; a new object put in the place of
      // `made` would be lost.
      if (work.kind === 'highlights') await noteMade({ ...known, desk });
    }
    return known;
  };

const look = async ({ desk, works }: World): Promise<string[]> => {
  await showCouples(desk);
  // With all works deleted no couple would ever appear, and the wait would time out.
  if (works.length > 0) await couples(desk).first().waitFor();
  return readCouples(desk);
};

const player: Omit<Player<Known>, 'begin'> = {
  ...{ product: 'projects', look, goOn, promises },
  actions: [...actions, ...making, ...sending, ...failing, ...reelActions, ...removing],
  busy: async () => null,
};

/**
 * Seven works for each of two couples, so that couples have several films of one kind.
 */
export const projects: Player<Known> = {
  ...player,
  begin: beginWith({ highlights: 3, 'media-pool': 2, 'full-movie': 2 }),
};

/** As much as there is time for in each run of all tests. */
export const fewProjects: Player<Known> = {
  ...player,
  begin: beginWith({ highlights: 1, 'media-pool': 0, 'full-movie': 0 }),
};

/*
 * Puts together the player that roams the full movie: how its world begins, what its user may do,
 * and what must hold meanwhile. Actions change the page and write what they expect into the world,
 * and promises compare that record with the page, the disk and the exported films. Some promises
 * also write: they strike off exports that are settled and mark a remaking as cut off, which
 * makeAgain reads later. An action that leaves the open movie has to come back to it, or change
 * world.open through openMovie.
 */
import { strict as assert } from 'node:assert';
import { existsSync } from 'node:fs';
import { isDeepStrictEqual } from 'node:util';
import type { Locator } from 'playwright-core';
import type { StoredMovie } from '../../../common/projects/stored-movie.ts';
import type { Desk } from '../desk.ts';
import type { Action, Player, UserPromise } from '../engine.ts';
import { RECONNECTED } from '../happenings.ts';
import { chapterActions, chooseCamera, longRecordings } from './chapters.ts';
import { assertFilm, filmActions } from './films.ts';
import { keyboardActions } from './keyboard.ts';
import { monitorActions } from './monitor.ts';
import { type Known, type Movie, saveCouples, THIRD, type World } from './movies.ts';
import { oddProjects } from './odd-projects.ts';
import { otherCoupleActions } from './other-couple.ts';
import { outroActions } from './outros.ts';
import {
  bar,
  cardOf,
  generate,
  isOnScreen,
  look,
  openMovie,
  openOf,
  openOther,
  pills,
  removeCard,
  setOpen,
  showProjects,
  showsMovie,
  typeName,
} from './page.ts';
import { CLIPS } from './recordings.ts';
import { makeAgain, remakingActions } from './remaking.ts';

/**
 * Each movie is opened and generated once, so the roaming starts from finished movies, with the
 * last one open.
 */
const begin = async (desk: Desk): Promise<Known> => {
  const movies = await saveCouples(desk);
  await desk.page.reload();
  const known: Known = { movies, open: '', delivered: 0, named: 0, exports: [] };
  // A shallow copy: movies and exports are shared with known, but openMovie sets open on the copy
  // alone. That is why the return takes open from world.
  const world = { ...known, desk };
  for (const movie of movies) {
    await openMovie(world, movie);
    await generate(world);
  }
  return { ...known, open: world.open };
};

/**
 * Without the bridge in the window the list is empty.
 */
const projectsOnDisk = async ({ desk }: World) =>
  (await desk.page.evaluate(() => window.desktopBridge?.listProjects())) ?? [];

const idsOnDisk = async (world: World): Promise<string[]> =>
  (await projectsOnDisk(world)).map(({ id = '' }) => id);

/** With the names of their chapters. */
const moviesOnDisk = async (world: World) =>
  (await projectsOnDisk(world)).flatMap(({ id, name, type, ...project }) => {
    // A project without this part, or without chapters in it, counts as having none. Projects of
    // another type are dropped by the empty list.
    const { chapters = [] } = (project as { zaze?: StoredMovie }).zaze ?? {};
    return type === 'zaze' ? [{ id, name, chapters: chapters.map((own) => own.name) }] : [];
  });

/** The full movie of another couple, of which there is none yet; answers the chapter that has their clips. */
const openThird = async (world: World): Promise<Locator> => {
  // The way leads through the highlights, as the list of full movies has no entry for this couple
  // yet. world.open stays as it was, so openOf still names the movie to return to.
  const { desk } = world;
  await showProjects(world);
  await desk.page.getByRole('tab', { name: /^Highlights/ }).click();
  await desk.button(`Open project ${THIRD}`).click();
  await desk.button('New project').waitFor();
  await desk.button('Full movie').click();
  const outro = cardOf(world, 'Outro');
  // The page is ready once the outro has its clips: CLIPS.spare is 6, so "6 files" is waited for.
  await outro.locator('.hm-meta', { hasText: `${CLIPS.spare} files` }).waitFor();
  return outro;
};

/**
 * Found by what its row lacks: rows with " & " in their text are passed over. It is a single row
 * only while every other project listed has that in it.
 */
const newRow = ({ desk }: World): Locator =>
  desk.page.locator('.project-row').filter({ hasNotText: / & / });

/**
 * This ends on the list of projects, so callers open a movie afterwards. It does not wait until
 * the project is gone from the disk.
 */
const deleteNew = async (world: World): Promise<void> => {
  await showProjects(world);
  await newRow(world).getByTitle('Remove project').click();
  await world.desk.page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
};

const movieActions: Action<Known>[] = [
  {
    name: 'Open the other couple’s movie',
    anytime: true,
    often: 2,
    act: async (world) => `Opened ${(await openOther(world)).name}`,
  },
  {
    name: 'A look at the highlights',
    anytime: true,
    isPossible: isOnScreen,
    act: async (world) => {
      const { desk } = world;
      // world.open does not change on this way round, so the same movie must come back with the
      // same chapters.
      const movie = openOf(world);
      await desk.button('Highlights').click();
      await desk.button('New project').waitFor();
      await desk.button('Full movie').click();
      await showsMovie(world, movie);
      return `${movie.name}: looked at its highlights, and came back`;
    },
  },
  {
    name: 'Begin a movie and delete it',
    often: 0.5,
    act: async (world, { below }) => {
      const { desk } = world;
      // The new project is known only as an id that was not there before, so the ids are taken
      // before anything is opened.
      const before = await idsOnDisk(world);
      const added = async () => (await idsOnDisk(world)).filter((id) => !before.includes(id));
      const outro = await openThird(world);
      assert.deepEqual(await added(), [], 'a look at the full movie begins none');
      if (below(2) === 0) {
        await openMovie(world, openOf(world));
        return `Looked at the full movie of ${THIRD}`;
      }
      // Naming a chapter is the first change, and with it the project has to appear on the disk.
      await outro.locator('.hm-name').dblclick();
      await typeName(world, 'Last dance');
      await desk.until(async () => (await added()).length === 1, 'the new movie');
      await deleteNew(world);
      // Waited for before going on, so that the id is gone when the open movie is shown again.
      await desk.until(async () => (await added()).length === 0, 'the new movie to go');
      await openMovie(world, openOf(world));
      return `Began a movie of ${THIRD}, and deleted it from its list`;
    },
  },
  {
    name: 'Begin a movie, remove chapters, and come back to it',
    often: 0.5,
    act: async (world, { of, below }) => {
      await openThird(world);
      const ceremony = cardOf(world, 'Ceremony Multicam');
      await setOpen(ceremony, true);
      const [file = ''] = await longRecordings(world);
      await chooseCamera(world, ceremony, { file, place: 0 });
      await setOpen(ceremony, false);
      // The expected list from here on. It is shortened along with the page, and comeBack compares
      // the two each time.
      const chapters = await look(world);
      // Another movie is opened in between, so the chapters have to come from what was saved, not
      // from a page left standing.
      const comeBack = async () => {
        await openMovie(world, openOf(world));
        await showProjects(world);
        await newRow(world).locator('.project-open').click();
        await showsMovie(world, { name: `The new movie of ${THIRD}`, chapters });
      };
      await comeBack();
      // The count is drawn once, before the list gets shorter: a draw of 2 from five chapters
      // leaves three.
      for (let count = below(chapters.length); count > 0; count--) {
        // A chapter that shows "1 file" is not picked for removal.
        const { name } = of(chapters.filter(({ contents }) => contents !== '1 file'));
        await removeCard(cardOf(world, name));
        chapters.splice(
          chapters.findIndex((own) => own.name === name),
          1,
        );
        await comeBack();
      }
      await deleteNew(world);
      await openMovie(world, openOf(world));
      return `Began a movie of ${THIRD}, kept ${chapters.length} chapters, and deleted it`;
    },
  },
];

const RESTARTS = ['Quit and start', 'Kill and start', 'Load the window again'];

const promises: UserPromise<Known>[] = [
  {
    promise: 'An export has the chapters as they were when it began',
    check: async (world) => {
      // The filter makes a list of its own, so striking films off world.exports inside the loop
      // skips none.
      for (const { film, id, chapters } of world.exports.filter((own) => existsSync(own.film))) {
        const movie = world.movies.find((own) => own.id === id) as Movie;
        // Checked against the chapters stored with the export, as the movie may have changed
        // since.
        await assertFilm(film, world, { movie, chapters });
        world.exports = world.exports.filter((own) => own.film !== film);
      }
    },
  },
  {
    promise: 'What ends an export says so',
    after: [...RESTARTS, 'Start while the service is slow'],
    check: async (world) => {
      // The moment at which the present page began to load. An export begun before it, and still
      // without a film, went down with the earlier page: begun at 1000 and loaded at 5000 is lost,
      // begun at 6000 is not.
      const loaded = await world.desk.page.evaluate(() => performance.timeOrigin);
      const lost = world.exports.filter(({ film, begun }) => begun < loaded && !existsSync(film));
      world.exports = world.exports.filter((own) => !lost.includes(own));
      // This also returns if nothing was lost, since every holds for an empty list. One lost
      // export that had no excuse is enough for the notice to be due.
      if (lost.every(({ mayFail }) => mayFail)) return;
      await world.desk.page.getByText(/^The export of .+ was interrupted/).waitFor();
    },
  },
  {
    promise: 'An export that was begun ends with a film, whatever its user does meanwhile',
    check: async (world) => {
      const { desk, open } = world;
      // Once excused, an export stays so, even if the connection is back by the next check.
      for (const own of world.exports) own.mayFail ||= desk.isCutOff();
      const exported = world.exports.find(({ id }) => id === open);
      if (!exported || !(await isOnScreen(world))) return;
      // While it can be cancelled it is still running, and nothing can be said of its film.
      if (await desk.button('Cancel export').first().isVisible()) return;
      const { film, mayFail } = exported;
      assert.ok(mayFail || existsSync(film), `No film: ${await bar(world).innerText()}`);
      // Only an excused export is struck off here. The others stay until their film has been
      // checked.
      if (mayFail) world.exports = world.exports.filter((own) => own !== exported);
    },
  },
  {
    promise: 'No movie comes, goes or changes by itself',
    check: async (world) => {
      // Kept outside read, so that the last reading is at hand when the waiting fails.
      let told: unknown[] = [];
      const read = async () => {
        const others = (await moviesOnDisk(world)).filter(({ id }) => id !== world.open);
        told = others.map(({ name, chapters }) => [name, ...chapters]);
        return told;
      };
      // The open movie is left out on both sides, as its page may hold changes that are not saved
      // yet. Any other full movie on the disk must be in world.movies, so an action that begins
      // one has to delete it again.
      const left = world.movies.filter(({ id }) => id !== world.open);
      // Each movie becomes one flat list, its name first and then its chapters: ["A & B",
      // "Ceremony", "Outro"]. The order of movies and of chapters counts.
      const expected = left.map(({ name, chapters }) => [name, ...chapters.map((own) => own.name)]);
      // One that was just left is still being saved.
      const isSaved = async () => isDeepStrictEqual(await read(), expected);
      // When the time is up, comparing again fails with the differences instead of a bare timeout.
      await world.desk.until(isSaved, 'the last changes').catch(() => {
        assert.deepEqual(told, expected);
      });
    },
  },
  {
    promise: 'A chapter whose footage was going up as its page was left can be made again',
    after: RESTARTS,
    check: async ({ movies }) => {
      // Any remaking under way counts as cut off by a restart. makeAgain acts on this value alone.
      for (const own of movies) if (own.remaking) own.remaking = 'cut off';
    },
  },
  {
    promise: 'A finished chapter stays finished',
    check: async (world) => {
      const { desk } = world;
      // Done for every movie and before the return below, so an interruption is remembered even if
      // the page cannot be checked now.
      for (const own of world.movies)
        if (own.remaking && (desk.isCutOff() || desk.hasMissed)) own.remaking = 'cut off';
      if (!(await isOnScreen(world)) || desk.isCutOff()) return;
      const movie = openOf(world);
      const { cutting = '' } = movie;
      // Read once, before the loop, and empty if no chapter is being cut.
      const cut = cutting && (await cardOf(world, cutting).locator('.hm-pill').innerText());
      const again = bar(world).getByText('The drive is back. Generate the full movie again.');
      await desk.until(async () => {
        // It was unplugged while a chapter was made.
        if (await again.isVisible()) await desk.button('Generate full movie').click();
        await makeAgain(world);
        const shown = await pills(world);
        const others = shown.filter((pill) => pill === 'Setup' || pill === 'Failed');
        // Written at each pass, so it also tells when chapters are still being made.
        movie.isDone = shown.every((pill) => pill === 'Done');
        // A chapter being cut may itself stand at Setup or Failed, and then one such pill is
        // allowed. With "Done, Failed, Processing" and the cut one failed, 1 <= 1 passes; without
        // a cut the limit is 0 and the loop goes on.
        return others.length <= (cut === 'Setup' || cut === 'Failed' ? 1 : 0);
      }, 'all chapters to be as they were');
      if (movie.isDone) delete movie.remaking;
    },
  },
  {
    promise: 'Nobody is asked for a drive that is there',
    after: [RECONNECTED],
    check: async ({ desk }) => {
      // The first letter is left out so that "Connect" and "connect" both match.
      const asked = desk.page.getByText(/onnect (the (original )?drive|“)/).first();
      await desk.until(
        async () => !(await asked.isVisible()),
        'the end of the question for a drive',
      );
    },
  },
  {
    promise: 'No start calls finished movies unfinished',
    after: RESTARTS,
    check: async ({ desk, movies }) => {
      const isTold = await desk.page.getByText('full movie is not finished yet').isVisible();
      // The notice is right as long as one movie is not done. A movie whose isDone was not set
      // counts as unfinished.
      assert.ok(!isTold || movies.some(({ isDone }) => !isDone), 'All movies are finished');
    },
  },
];

export const fullMovie: Player<Known> = {
  ...{ product: 'full-movie', begin, look, promises },
  actions: [
    ...chapterActions,
    ...filmActions,
    ...monitorActions,
    ...remakingActions,
    ...outroActions,
    ...keyboardActions,
    ...otherCoupleActions,
    ...oddProjects,
    ...movieActions,
  ],
  goOn: (world) => openMovie(world, openOf(world)),
  busy: async (world) => {
    // An export that may fail is not waited for, as its film may not come.
    if (world.exports.some(({ film, mayFail }) => !mayFail && !existsSync(film)))
      return 'a film is exported';
    // While a chapter is being cut, "Processing" does not count as busy.
    const isCut = openOf(world).cutting !== undefined;
    return !isCut && (await pills(world)).includes('Processing') ? 'a chapter is made' : null;
  },
};

/*
 * Makes the outro of a finished movie again, and opens films that it had before to see that they
 * are still what was made. One action changes the song on the renewed card and starts the
 * generation; the others are built from `WAYS`, one for each list that holds earlier films. These
 * read the newest film first, open an earlier one and compare it with the record in
 * `movie.earlier`. After a reload they check that the newest film is unchanged.
 */
import { strict as assert } from 'node:assert';
import { join } from 'node:path';
import { savedFilm } from '../../support/open-film.ts';
import type { Action, Chance } from '../engine.ts';
import { openFilmByRow } from '../film-rows.ts';
import { openMenu, rows, showRows } from '../projects/works.ts';
import { expectSameFilm, seeFilm } from '../seen-film.ts';
import { seeOutro } from './earlier-outros.ts';
import type { EarlierOutro, Known, World } from './movies.ts';
import { canExport, generate, isOnScreen, openMovie, openOf, setOpen } from './page.ts';
import { SONGS } from './recordings.ts';
import { isFree, outroOf, pill, renewOutro } from './remaking.ts';

/** An outro is made again, and its films of before are seen once more. */

const isFinished = async (world: World): Promise<boolean> =>
  world.movies.every(({ cutting }) => !cutting) &&
  isFree(world) &&
  outroOf(world) !== undefined &&
  (await canExport(world));

/** The newest round of the highlights film that is open, if it is one of those. */
const openOneOf = async ({ desk }: World, films: EarlierOutro[]) => {
  // The job in the saved record tells which of the films is open, and the last draft is its newest
  // round. Null stands for “not yet”, so this can be asked again and again while a film opens.
  const { cloudJobId, drafts = [] } = await savedFilm(desk.page);
  const film = films.find(({ job }) => job === cloudJobId);
  const round = drafts.at(-1)?.moviePath;
  // The saved record alone does not show that the film is on the screen, so its button has to be
  // visible as well.
  const isShown = await desk.button('GENERATE').isVisible();
  return isShown && film && round ? { film, round } : null;
};

/** Each opens one of the films, and answers which it may be. */
const WAYS: Record<
  string,
  (world: World, films: EarlierOutro[], chance: Chance) => Promise<EarlierOutro[]>
> = {
  'the CRM': async ({ desk }, films, { of }) => {
    // The row is found by the film's job, so there is just one film that may open.
    const film = of(films);
    await openFilmByRow(desk, film.job, 'CRM');
    return [film];
  },
  // There each is a project of its own.
  Projects: async (world, films, { below }) => {
    const { desk } = world;
    await showRows(desk, 'highlights');
    // The rows are told apart by position only, and nothing in them says which job they belong to.
    // All films are therefore returned, and the job of the one that opened decides.
    const own = rows(desk).filter({ hasText: `${openOf(world).name} · Earlier` });
    const areListed = async () => (await own.count()) === films.length;
    await desk.until(areListed, `${films.length} earlier films of ${openOf(world).name}`);
    // The count was awaited above, so each index below it has a row.
    await openMenu(desk, own.nth(below(films.length)), 'Edit project');
    return films;
  },
};

export const outroActions: Action<Known>[] = [
  {
    name: 'Make the outro again with another song',
    isPossible: isFinished,
    act: async (world, { of }) => {
      const { desk } = world;
      const movie = openOf(world);
      const name = outroOf(world) ?? '';
      const card = await renewOutro(world, name);
      const change = card.getByRole('button', { name: 'Change song' });
      await change.waitFor();
      // Read before the change, while the card still shows the song that the outro has.
      const shown = await card.innerText();
      // The screen shows songs without the ending of the file: “Last dance.wav” is looked for as
      // “Last dance”.
      const titleOf = (file: string) => file.replace('.wav', '');
      // The song that it has would make the same film; its first one is called by its title.
      const song = of(Object.keys(SONGS).filter((file) => !shown.includes(titleOf(file))));
      // The choice has to be in place before the click that asks for a file.
      desk.stage.choose(join(desk.drive, movie.folder, song));
      await change.click();
      await card.getByText(titleOf(song)).first().waitFor();
      // The new title alone is not enough: the generation starts only after the chapter is called
      // ready with its new song.
      await pill(card, 'Ready').waitFor();
      await setOpen(card, false);
      await generate(world);
      return `${movie.name}: made ${name} again with ${song}`;
    },
  },
  ...Object.entries(WAYS).map(
    ([list, openOne]): Action<Known> => ({
      name: `Open an earlier film of the outro from ${list}`,
      often: 2,
      isPossible: async (world) => openOf(world).earlier.length > 0 && (await isFinished(world)),
      act: async (world, chance) => {
        const { desk } = world;
        const movie = openOf(world);
        const name = outroOf(world) ?? '';
        const newest = await seeOutro(world, name);
        // The newest film may be in the list too. With jobs a and b noted and b the newest, only a
        // is left; if nothing is left, the action ends without opening a film.
        const earlier = movie.earlier.filter(({ job }) => job !== newest.job);
        if (earlier.length === 0) return `${movie.name}: has no earlier ${name}`;
        const asked = await openOne(world, earlier, chance);
        // The wait ends with the film or with the movie's own screen. The second is noted here and
        // not failed at once, so that the newest film is still compared after the reload.
        const findFilm = async () =>
          (await openOneOf(world, asked)) ?? ((await isOnScreen(world)) ? 'the movie' : null);
        const opened = await desk.until(findFilm, `the earlier ${name}`);
        if (opened !== 'the movie')
          expectSameFilm(
            await seeFilm(opened.round),
            opened.film.seen,
            `The earlier ${name} is another film than was made`,
          );
        // What is on the disk.
        await desk.page.reload();
        await openMovie(world, movie);
        await desk.until(() => canExport(world), 'the finished movie');
        const now = await seeOutro(world, name);
        expectSameFilm(now.seen, newest.seen, `${movie.name} has lost the newest film of ${name}`);
        // Comes last: if the newest film was lost as well, that is reported first.
        assert.notEqual(
          opened,
          'the movie',
          `The earlier ${name} does not open as a film of its own`,
        );
        return `${movie.name}: looked at an earlier ${name}, found in ${list}`;
      },
    }),
  ),
];

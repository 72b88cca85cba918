import { strict as assert } from 'node:assert';
import { join } from 'node:path';
import { savedFilm } from '../../support/open-film.ts';
import type { Action } from '../engine.ts';
import { openFilmByRow } from '../film-rows.ts';
import { expectSameFilm, seeFilm } from '../seen-film.ts';
import { seeOutro } from './earlier-outros.ts';
import type { Known, World } from './movies.ts';
import { canExport, generate, isOnScreen, openMovie, openOf, setOpen } from './page.ts';
import { SONGS } from './recordings.ts';
import { isFree, outroOf, pill, renewOutro } from './remaking.ts';

/** An outro is made again, and its films of before are seen once more. */

const isFinished = async (world: World): Promise<boolean> =>
  world.movies.every(({ cutting }) => !cutting) &&
  isFree(world) &&
  outroOf(world) !== undefined &&
  (await canExport(world));

/** The newest round of the highlights film that is open, if it is that of the job. */
const roundOf = async ({ desk }: World, job: string): Promise<string | undefined> => {
  const { cloudJobId, drafts = [] } = await savedFilm(desk.page);
  const isShown = await desk.button('GENERATE').isVisible();
  return isShown && cloudJobId === job ? drafts.at(-1)?.moviePath : undefined;
};

export const outroActions: Action<Known>[] = [
  {
    name: 'Make the outro again with another song',
    often: 0.5,
    isPossible: isFinished,
    act: async (world, { of }) => {
      const { desk } = world;
      const movie = openOf(world);
      const name = outroOf(world) ?? '';
      const card = await renewOutro(world, name);
      // The song that it has would make the same film.
      const shown = await card.innerText();
      const song = of(Object.keys(SONGS).filter((name) => !shown.includes(name)));
      desk.stage.choose(join(desk.drive, movie.folder, song));
      await card.getByRole('button', { name: 'Change song' }).click();
      await card.getByText(song.replace('.wav', '')).first().waitFor();
      await pill(card, 'Ready').waitFor();
      await setOpen(card, false);
      await generate(world);
      return `${movie.name}: made ${name} again with ${song}`;
    },
  },
  {
    name: 'Open an earlier film of the outro from the CRM',
    isPossible: async (world) => openOf(world).earlier.length > 0 && (await isFinished(world)),
    act: async (world, { of }) => {
      const { desk } = world;
      const movie = openOf(world);
      const name = outroOf(world) ?? '';
      const newest = await seeOutro(world, name);
      const { job, seen } = of(movie.earlier);
      if (job === newest.job) return `${movie.name}: has no earlier ${name}`;
      await openFilmByRow(desk, job, 'CRM');
      const findRound = async () => (await roundOf(world, job)) ?? (await isOnScreen(world));
      const round = await desk.until(findRound, `the earlier ${name}`);
      if (typeof round === 'string')
        expectSameFilm(
          await seeFilm(round),
          seen,
          `The earlier ${name} is another film than was made`,
        );
      // What is on the disk.
      await desk.page.reload();
      await openMovie(world, movie);
      await desk.until(() => canExport(world), 'the finished movie');
      const now = await seeOutro(world, name);
      expectSameFilm(now.seen, newest.seen, `${movie.name} has lost the newest film of ${name}`);
      assert.equal(
        typeof round,
        'string',
        `The earlier ${name} does not open as a film of its own`,
      );
      return `${movie.name}: looked at an earlier ${name}`;
    },
  },
];

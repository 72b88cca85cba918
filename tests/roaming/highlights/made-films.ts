/*
 * Notes what a film is before another is made in its place, and compares it with that note once it
 * is opened again. `seeMade` takes the note and `isAsItWas` uses it up, so a second opening has no
 * `made` to compare with. The two actions reach an earlier film by its row in a list, one of them
 * after deleting the film that followed, and both go through `openMade`, which waits for the right
 * job before anything is compared.
 */
import { strict as assert } from 'node:assert';
import { isDeepStrictEqual } from 'node:util';
import { songsOfRound } from '../../../ui/film/model/songs-of-round.ts';
import { restoreFilm } from '../../../ui/film/record.ts';
import { musicSignature } from '../../../ui/media/playing/model/song-lengths.ts';
import { savedFilm } from '../../support/open-film.ts';
import type { Action } from '../engine.ts';
import { deleteFilmByRow, FILM_LISTS, type FilmList, openFilmByRow } from '../film-rows.ts';
import { answer } from '../projects/works.ts';
import { expectSameFilm, seeFilm } from '../seen-film.ts';
import { canGenerate, generate } from './board.ts';
import {
  type Film,
  hasBoard,
  isOnBoard,
  type Known,
  look,
  type MadeFilm,
  newestRound,
  shownRound,
  speechesOnBoard,
  type World,
} from './film.ts';
import { holdsItsBoard, soundsAsItsSongs } from './finished.ts';

/** Films that others have followed are as they were made, whatever was decided since. */

export const jobOf = async ({ desk }: World) => (await savedFilm(desk.page)).cloudJobId;

/**
 * Turns a check that throws into a yes or no. Whatever the reason for the rejection, it counts as
 * a no and does not end the run.
 */
const isKept = (check: Promise<void>): Promise<boolean> =>
  check.then(
    () => true,
    () => false,
  );

/** Trimmed or set otherwise since, they are the next film's. */
const hasItsSongs = async (world: World): Promise<boolean> => {
  const film = restoreFilm(await savedFilm(world.desk.page));
  const own = songsOfRound(await newestRound(world), film);
  return musicSignature(own) === musicSignature(film.songs);
};

/** Before another film is made in its place. */
export const seeMade = async (world: World, job: string): Promise<MadeFilm> => {
  const film = await shownRound(world);
  const { moviePath } = await newestRound(world);
  const speeches = await speechesOnBoard(world);
  // Settled means that board, speeches and songs still agree with the newest round, and that this
  // round is the one shown. A film without noted speeches is compared with itself there, which
  // passes. The two checks of the finished film come last, and `&&` skips them once something
  // before has failed.
  const isSettled =
    film === moviePath &&
    isDeepStrictEqual(speeches, world.open.speeches ?? speeches) &&
    !world.open.rewritten?.includes(film) &&
    (await hasItsSongs(world)) &&
    (await isKept(holdsItsBoard(world))) &&
    (await isKept(soundsAsItsSongs(world)));
  return { job, seen: await seeFilm(film), speeches, isSettled };
};

/** Once it was opened, and before anything is done with it. */
export const isAsItWas = async (world: World, film: Film): Promise<void> => {
  world.open = film;
  const { made } = film;
  // Taken off before the comparisons, so the film leaves `madeFilms` and is not offered as an
  // earlier one again on the strength of this note.
  delete film.made;
  const isAsMade = async (what: string) => {
    if (!made) return;
    const seen = await seeFilm(await shownRound(world));
    expectSameFilm(seen, made.seen, `${film.couple}: ${what} is another film than was made`);
    // What was only chosen went into the film that followed.
    if (made.isSettled)
      assert.deepEqual(await speechesOnBoard(world), made.speeches, `${what} has other speeches`);
  };
  await isAsMade('what is opened again');
  if (film.shown) {
    const known = Object.keys(film.shown);
    // Compares just the parts that were noted. With a note of `rounds` alone, tags that differ
    // pass, because `known` is `['rounds']` and the other entries are filtered out on both sides.
    const shown = Object.entries(await look(world)).filter(([name]) => known.includes(name));
    assert.deepEqual(Object.fromEntries(shown), film.shown);
  }
  // A new round is asked for just where the film had a note and the board allows it. It must equal
  // the old one if the film was settled; otherwise it may differ, and making it without an error
  // is enough.
  if (!made || !(await canGenerate(world))) return;
  await generate(world);
  // What was changed on its board since is in it, too.
  if (made.isSettled) await isAsMade('its next round');
};

/** By the row that every finished film has. */
const openMade = async (world: World, film: Film, list: FilmList): Promise<void> => {
  const { desk, films } = world;
  const { job = '' } = film.made ?? {};
  await openFilmByRow(desk, job, list);
  const failure = desk.button('Try again');
  // Both ends are waited for, so a film that fails to open is reported at once with the text on
  // the stage, not as a timeout. The job is compared first, as a board alone might still be that
  // of the film open before.
  await desk.until(async () => {
    const isOpen = (await jobOf(world)) === job;
    return isOpen && ((await isOnBoard(world)) || (await failure.isVisible()));
  }, `the film of ${film.couple}`);
  if (await failure.isVisible())
    throw new Error(`It does not open: ${await desk.page.locator('.vel-stage').innerText()}`);
  await isAsItWas(world, film);
  assert(films.includes(film), `${film.couple}: the earlier film had no project of its own`);
};

/**
 * Films at the service come after those with a project, so `findLast` prefers them to a project of
 * the same couple.
 */
const madeFilms = ({ films, atService }: World): Film[] =>
  [...films, ...atService].filter(({ made }) => made);

/** The one that the open film has followed. */
const filmBefore = (world: World): Film | undefined =>
  madeFilms(world).findLast(({ couple }) => couple === world.open.couple);

export const OPEN_MADE = 'Open an earlier film from a list';
export const DELETE_NEWER = 'Delete the newer film of two, and go on with the earlier one';

export const madeFilmActions: Action<Known>[] = [
  {
    name: OPEN_MADE,
    often: 4,
    isPossible: async (world) => madeFilms(world).length > 0 && (await hasBoard(world)),
    act: async (world, { of }) => {
      // Noted before leaving, so that `isAsItWas` can compare this film when it is opened again.
      world.open.shown = await look(world);
      const [film, list] = [of(madeFilms(world)), of(FILM_LISTS)];
      await openMade(world, film, list);
      return `${film.couple}: opened an earlier film from ${list}`;
    },
  },
  {
    name: DELETE_NEWER,
    isPossible: async (world) => filmBefore(world) !== undefined && (await hasBoard(world)),
    act: async (world, { of }) => {
      const { desk, films, open } = world;
      // Looked up before the deletion, while `world.open` still names the newer film whose couple
      // is searched for.
      const [film, list] = [filmBefore(world) as Film, of(FILM_LISTS)];
      await deleteFilmByRow(desk, (await jobOf(world)) ?? '', list);
      await answer(desk, true);
      // The open film has to be in `films`: an index of -1 would take out the last entry instead.
      films.splice(films.indexOf(open), 1);
      await openMade(world, film, list);
      return `${film.couple}: deleted the newer film, and went on with the earlier one from ${list}`;
    },
  },
];

/*
 * Gathers the actions and promises for highlights into the one player that the engine works with,
 * and tells it how a run begins, how it goes on and when it has to wait.
 */
import type { Player } from '../engine.ts';
import { boardActions } from './board.ts';
import { coupleActions, notesStay } from './couples.ts';
import { beginFilms, hasBoard, type Known, look, openFilm } from './film.ts';
import { madeFilmActions } from './made-films.ts';
import { otherActions } from './others.ts';
import { projectActions } from './projects.ts';
import { promises } from './promises.ts';
import { keepReel, reelActions } from './reels.ts';
import { speechActions } from './speech.ts';
import { stepActions } from './steps.ts';
import { timelineActions } from './timelines.ts';

export const highlights: Player<Known> = {
  ...{ product: 'highlights', look },
  actions: [
    ...boardActions,
    ...stepActions,
    ...speechActions,
    ...timelineActions,
    ...projectActions,
    ...madeFilmActions,
    ...coupleActions,
    ...otherActions,
    ...reelActions,
  ],
  promises: [...promises, notesStay],
  begin: async (desk) => {
    const known = await beginFilms(desk);
    await keepReel(desk);
    return known;
  },
  // The open film must be the very object in `films`, not a copy with the same id, since actions
  // tell the others apart by `!==` and would take a copy for another film.
  goOn: async (world) => {
    // A beginning that was read from a file has it twice.
    world.open = world.films.find(({ id }) => id === world.open.id) ?? world.open;
    // What was refused may have led to another product.
    await world.desk.button('Highlights').click();
    await openFilm(world, world.open);
  },
  // Null means that the next action may come; a text names what is still waited for.
  busy: async (world) => ((await hasBoard(world)) ? null : 'a film is made'),
};

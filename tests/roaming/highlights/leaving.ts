/*
 * Pairs the ways a user can turn away from the open film with the words that a report uses for
 * them. Such a `leave` may reload, stop the program or show something else, and it ends without
 * the film of before being open again, so whoever calls it has to open that film next.
 */
import { openFilm, type World } from './film.ts';

interface WayOut {
  told: string;
  leave: (world: World) => Promise<void>;
}

/** How people leave a film for which something is still done; `openFilm` brings them back. */
export const WAYS_OUT: WayOut[] = [
  {
    told: 'loaded the window again',
    leave: async ({ desk }) => {
      await desk.page.reload();
    },
  },
  {
    told: 'quit and started',
    leave: async ({ desk }) => {
      await desk.quit();
      await desk.start();
    },
  },
  {
    told: 'killed and started',
    leave: async ({ desk }) => {
      await desk.kill();
      await desk.start();
    },
  },
  {
    told: 'opened another film',
    leave: async (world) => {
      const other = world.films.find((film) => film !== world.open);
      if (other) await openFilm(world, other);
    },
  },
  {
    told: 'looked at the full movie',
    leave: async ({ desk }) => {
      await desk.button('Full movie').click();
      // Waits for a card, so that the full movie really was on screen before the way back is
      // taken.
      await desk.page.locator('.hm-card').first().waitFor();
      await desk.button('Highlights').click();
    },
  },
  {
    told: 'looked at all projects',
    leave: async ({ desk }) => {
      await desk.button('Projects').first().click();
      await desk.button('All projects').click();
      await desk.page.locator('.project-row').first().waitFor();
      await desk.button('Highlights').click();
    },
  },
];

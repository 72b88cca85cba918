/*
 * Finds the row of one finished film, by its job id, in either of two lists, and opens the film or
 * asks for its deletion through that row's menu. The service's list of jobs turns the id into a
 * name, and the name's newest-first order into a position among equal rows. The job has to be done
 * already, as other jobs are not counted.
 */
import type { Locator } from 'playwright-core';
import type { Desk } from './desk.ts';
import { openMenu, rows, showFilms, showRows } from './projects/works.ts';

/** The films of the service as rows, wherever one looks for them. */

interface Job {
  id: string;
  name: string;
  status: string;
  createdAt: string;
}

const LISTS = {
  Projects: async (desk: Desk): Promise<Locator> => {
    await showRows(desk, 'highlights');
    return rows(desk);
  },
  CRM: async (desk: Desk): Promise<Locator> => {
    await showFilms(desk);
    return desk.page.locator('.crm-projects tbody tr');
  },
};
export type FilmList = keyof typeof LISTS;
export const FILM_LISTS = Object.keys(LISTS) as FilmList[];

/** Films that were made anew share one name: the newest stands first. */
const rowOfFilm = async (desk: Desk, jobId: string, list: FilmList): Promise<Locator> => {
  const jobs: Job[] = await desk.control('jobs');
  const name = jobs.find(({ id }) => id === jobId)?.name ?? '';
  const namesakes = jobs
    .filter((job) => job.name === name && job.status === 'done')
    .sort((one, other) => other.createdAt.localeCompare(one.createdAt));
  const all = (await LISTS[list](desk))
    .filter({ has: desk.page.getByText(name, { exact: true }) })
    .filter({ hasText: 'Ready' });
  // A position means something only once each namesake has its row. Of two films made at 9:00 and
  // 10:00, the older is `nth(1)`.
  await desk.until(async () => (await all.count()) === namesakes.length, `the films of ${name}`);
  return all.nth(namesakes.findIndex(({ id }) => id === jobId));
};

export const openFilmByRow = async (desk: Desk, jobId: string, list: FilmList): Promise<void> =>
  openMenu(desk, await rowOfFilm(desk, jobId, list), 'Edit project');

/** Its question is still to be answered. */
export const deleteFilmByRow = async (desk: Desk, jobId: string, list: FilmList): Promise<void> =>
  openMenu(desk, await rowOfFilm(desk, jobId, list), 'Delete permanently');

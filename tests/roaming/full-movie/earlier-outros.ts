/*
 * Exports an outro's film, looks at it through seeFilm, and keeps what was seen in the movie's
 * `earlier` list under the id of the job that made it. keepOutro depends on seeOutro, which takes
 * whatever finished job is newest at that moment.
 */
import { seeFilm } from '../seen-film.ts';
import { exportChapter } from './films.ts';
import type { EarlierOutro, World } from './movies.ts';
import { openOf } from './page.ts';

interface Job {
  id: string;
  status: string;
  createdAt: string;
  settings?: { fullMovieChapter?: { id: string; parentProjectId: string } };
}

/** That of the film which its movie has. */
const newestJob = async ({ desk, open }: World): Promise<string> => {
  const jobs: Job[] = await desk.control('jobs');
  const own = jobs
    .filter(({ status, settings }) => {
      const { id, parentProjectId } = settings?.fullMovieChapter ?? {};
      return status === 'done' && id === 'closing' && parentProjectId === open;
    })
    .sort((one, other) => other.createdAt.localeCompare(one.createdAt));
  // Newest first, by comparing createdAt as text, which needs stamps whose text sorts as their
  // time does. Without a finished job the id is ''.
  return own[0]?.id ?? '';
};

/** As its user gets it. */
export const seeOutro = async (world: World, name: string): Promise<EarlierOutro> => ({
  job: await newestJob(world),
  seen: await seeFilm(await exportChapter(world, name)),
});

/** Before it is made again. */
export const keepOutro = async (world: World, name: string): Promise<void> => {
  const movie = openOf(world);
  const film = await seeOutro(world, name);
  // A film of the same job replaces its entry, so keeping an outro twice leaves one, at the end.
  movie.earlier = [...movie.earlier.filter(({ job }) => job !== film.job), film];
};

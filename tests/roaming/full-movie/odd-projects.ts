/*
 * Saves damaged copies of the open movie's record among the real projects and checks that the
 * movies are still listed. `membersOf` collects the paths of the record's members and `withNull`
 * makes a copy in which one of them is null. The action stores the copies, reloads the window,
 * waits for the movies' buttons, and deletes the copies before it opens the movie again.
 */
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import type { StoredMovie } from '../../../common/projects/stored-movie.ts';
import type { Action } from '../engine.ts';
import type { Known } from './movies.ts';
import { openMovie, openOf, showProjects } from './page.ts';

/** Other versions of Tovix wrote other records, and some disks give back less than they got. */

const COUNT = 20;
/** The members of each chapter's parts are reached. */
const DEPTH = 4;

/**
 * A path is a list of keys, and a parent comes before its members: { a: { b: 1 } } gives [a] and
 * [a, b]. Indices of arrays count as keys, so a depth of 4 just reaches chapters, 0, uncut, files.
 */
const membersOf = (value: unknown, depth = DEPTH): string[][] =>
  typeof value === 'object' && value !== null && depth > 0
    ? Object.entries(value).flatMap(([name, member]) => [
        [name],
        ...membersOf(member, depth - 1).map((path) => [name, ...path]),
      ])
    : [];

/**
 * Works on a deep clone, so the same record can serve for all copies. The loop stops at the
 * parent: for chapters, 0, engine it walks to the first chapter and then sets its engine to null.
 */
const withNull = <Whole>(whole: Whole, path: string[]): Whole => {
  const copy = structuredClone(whole);
  let part = copy as Record<string, unknown>;
  for (const name of path.slice(0, -1)) part = part[name] as typeof part;
  part[path.at(-1) ?? ''] = null;
  return copy;
};

export const oddProjects: Action<Known>[] = [
  {
    name: 'Projects that lack something lie among the others',
    often: 0.25,
    // The window is loaded again, which ends them.
    isPossible: ({ exports }) => exports.length === 0,
    act: async (world, { of }) => {
      const { desk, movies } = world;
      const movie = openOf(world);
      await showProjects(world);
      const saved = await desk.page.evaluate(
        (id) => window.desktopBridge?.loadProject(id),
        movie.id,
      );
      const { chapters = [], cameras }: StoredMovie = Object(saved).zaze;
      // A chapter with one more engine, so that members under `live` can be null as well. It
      // exists only in the copies.
      const party = { id: 'party', name: 'Party', engine: 'party', live: { cameras } };
      const zaze = { cameras, chapters: [...chapters, party] };
      const members = membersOf(zaze);
      const odd = Array.from({ length: COUNT }, (_, place) => [
        `odd_${place}`,
        { type: 'zaze', name: `Odd ${place}`, zaze: withNull(zaze, of(members)) },
      ]) as [string, LegacyProject][];
      // A copy that the bridge refuses to save is passed over, and the others still go into the
      // list.
      await desk.page.evaluate(async (projects) => {
        for (const [id, project] of projects)
          await window.desktopBridge?.saveProject(id, project).catch(() => {});
      }, odd);
      await desk.page.reload();
      await showProjects(world);
      for (const { name } of movies) await desk.button(`Open project ${name}`).waitFor();
      await desk.page.evaluate(async (projects) => {
        for (const [id] of projects) await window.desktopBridge?.deleteProject(id);
      }, odd);
      // The copies are deleted from the storage by now; loading again makes the list forget them
      // too.
      await desk.page.reload();
      await openMovie(world, movie);
      return `All movies were listed beside ${COUNT} of ${movie.name} that lacked something`;
    },
  },
];

import { createdTime } from '../../../common/projects/times.ts';
import type { SavedProject } from './couple.ts';
import { type CrmRecords, coupleNameOf, coupleOf } from './model/records.ts';

/** A couple may have several films: rows that would read the same say which one theirs is. */

const timeFormat = new Intl.DateTimeFormat('en-US', {
  month: 'short',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
});

const PRODUCTS = { zaze: 'Full movie', reel: 'Reel' };

const filmText = (project: SavedProject): string => {
  const product = project.type ? PRODUCTS[project.type] : project.isFilm && 'Highlights';
  return `${timeFormat.format(createdTime(project))} · ${product || 'Media pool'}`;
};

/** By project; rows whose name nobody else has need none. */
export const filmsOfNamesakes = (
  projects: readonly SavedProject[],
  records: CrmRecords,
): Map<string, string> => {
  const nameOf = (project: SavedProject) =>
    coupleNameOf(coupleOf(records, project)) || (project.name ?? '');
  const seen = new Set<string>();
  const shared = new Set<string>();
  for (const name of projects.map(nameOf)) (seen.has(name) ? shared : seen).add(name);
  const alike = projects.filter((project) => shared.has(nameOf(project)));
  return new Map(alike.map((project) => [project.id, filmText(project)]));
};

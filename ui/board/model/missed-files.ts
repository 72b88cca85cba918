import type { FlowState } from '../../../common/films/flow.ts';
import { type BoardSource, fileOfRow } from './board-source.ts';
import type { FilmEntry } from './film-entries.ts';

interface Shown {
  source: BoardSource;
  entries: FilmEntry[];
}

/** Of the files that are away, those that anybody misses: not clips that were taken out and are in no cut. */
export const missedFiles = (
  away: ReadonlySet<string>,
  { files, made }: Pick<FlowState, 'files' | 'made'>,
  { source, entries }: Shown,
): string[] => {
  if (away.size === 0) return [];
  const unused = new Set(made?.files.map(({ path }) => path));
  for (const { path } of files) unused.delete(path);
  for (const { rawRow } of entries) unused.delete(fileOfRow(source.files, rawRow)?.path ?? '');
  return [...away].filter((path) => !unused.has(path));
};

import type { ProjectRecord } from '../../common/projects/highlights-project.ts';
import { isSoundFilm } from '../../common/projects/project-shapes.ts';
import { parseCompact } from './customer-data.ts';

/** What no screen could show is as good as cut off: the copy before it may be whole. */
export const parseFilm = (text: string): ProjectRecord => {
  const film = parseCompact(text);
  if (!isSoundFilm(film)) throw new Error('Not a film');
  return film as unknown as ProjectRecord;
};

import { boardOf } from '../../common/films/film-board.ts';
import type { FilmBoard, FlowState } from '../../common/films/flow.ts';

/** A chapter's last good film, while another one is made in its place. */

const hasFilm = ({ review, drafts }: FlowState): boolean => review !== null && drafts.length > 0;

/** Earlier versions did not keep a film with what it was made of: what its successor was is not that. */
const UNNOTED: Partial<FlowState> = { made: null };

/** What is to be kept of a film before another one is begun; its board goes on without it. */
export const lastFilmOf = (film: FlowState): FilmBoard | null => {
  if (film.chapterStorageId === undefined) return null;
  return hasFilm(film) ? boardOf(film) : (film.lastFilm ?? null);
};

/** The film of before, when its successor came to nothing. */
export const withLastFilm = ({ lastFilm }: Pick<FlowState, 'lastFilm'>): Partial<FlowState> =>
  lastFilm ? { ...UNNOTED, ...lastFilm, generateState: 'done', lastFilm: null } : {};

/** The film of before as a whole, once its successor is there; null while its chapter may need it again. */
export const replacedFilm = (film: FlowState): FlowState | null => {
  const { lastFilm, cloudJobId } = film;
  if (!lastFilm || lastFilm.cloudJobId === cloudJobId || !hasFilm(film)) return null;
  const ofChapter = { lastFilm: undefined, isRenewed: undefined, runError: undefined };
  return { ...film, ...UNNOTED, ...lastFilm, ...ofChapter };
};

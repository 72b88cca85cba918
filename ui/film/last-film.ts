import type { FlowState, LastFilm } from '../../common/films/flow.ts';

/** A chapter's last good film, while another one is made in its place. */

const hasFilm = ({ review, drafts }: FlowState): boolean => review !== null && drafts.length > 0;

/** What is to be kept of a film before another one is begun; its board goes on without it. */
export const lastFilmOf = (film: FlowState): LastFilm | null => {
  if (film.chapterStorageId === undefined) return null;
  if (!hasFilm(film)) return film.lastFilm ?? null;
  const { review, cloudJobId, drafts, boardEdits, initialRoundPreparedJobId } = film;
  const { boardAssignmentSnapshot, boardPlanInput, boardDocumentarySignature } = film;
  return {
    ...{ review, cloudJobId, drafts, boardEdits, initialRoundPreparedJobId },
    ...{ boardAssignmentSnapshot, boardPlanInput, boardDocumentarySignature },
    ...{ contractSongPath: film.contractSongPath, submittedFiles: film.submittedFiles },
  };
};

/** The film of before, when its successor came to nothing. */
export const withLastFilm = ({ lastFilm }: Pick<FlowState, 'lastFilm'>): Partial<FlowState> =>
  lastFilm ? { ...lastFilm, generateState: 'done', lastFilm: null } : {};

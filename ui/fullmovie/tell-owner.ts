import { addToast, type NewToast } from '../kit/toasts.tsx';
import { useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';
import { whenBack } from '../service/when-back.ts';
import { coupleOfMovie } from './couple-of-movie.ts';
import type { Movie } from './movie.ts';

/** Such as " of “Maya & Tom”". */
const ofCouple = (projectId: string): string => {
  const couple = coupleOfMovie(projectId, useProjectsAndJobs.getState());
  return couple && ` of “${couple}”`;
};

/** Says of a movie's film what became of it. */
export type TellOwner = (film: string, what: string, toast?: Omit<NewToast, 'message'>) => void;

/**
 * For whoever begins an export, and is elsewhere when it ends: they may have signed out, and the next account
 * has other couples.
 */
export const tellOwnerOf = ({
  projectId,
  account,
}: Pick<Movie, 'projectId' | 'account'>): TellOwner => {
  const owner = account.getUserId();
  const couple = ofCouple(projectId);
  return (film, what, toast = { type: 'error' }) => {
    const message = `${film}${ofCouple(projectId) || couple} ${what}`;
    whenBack(owner, account.getUserId, () => addToast({ message, durationMs: Infinity, ...toast }));
  };
};

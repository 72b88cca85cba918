import { useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';

/** What a full movie is called that its user gave no name. */
const OWN_TITLE = /(^| — )Full movie$/;

type Listed = Pick<ReturnType<typeof useProjectsAndJobs.getState>, 'projects'>;

/**
 * Several couples' movies look alike, and may be made at the same time. By its day where the movie has no
 * name, and empty where it has none either.
 */
export const coupleOfMovie = (projectId: string, { projects }: Listed): string =>
  projects.find(({ id }) => id === projectId)?.name?.replace(OWN_TITLE, '') ?? '';

/** " of “Maya & Tom”", for whoever is elsewhere when something is said of their movie. */
export const ofCouple = (projectId: string): string => {
  const couple = coupleOfMovie(projectId, useProjectsAndJobs.getState());
  return couple && ` of “${couple}”`;
};

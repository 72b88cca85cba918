import type { useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';

/** What a full movie is called that its user gave no name. */
const OWN_TITLE = /(^| — )Full movie$/;

type Listed = Pick<ReturnType<typeof useProjectsAndJobs.getState>, 'projects'>;

/** The couple's names, the day of a movie without a name, or an empty text. */
export const coupleOfMovie = (projectId: string, { projects }: Listed): string =>
  projects.find(({ id }) => id === projectId)?.name?.replace(OWN_TITLE, '') ?? '';

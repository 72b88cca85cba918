import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import type { CloudJob } from '../../service/jobs.ts';

/** The media-pool project that a job was made from; older ones are known by their name alone. */
export const projectOfJob = (
  projects: LegacyProject[],
  { jobId, name }: Pick<CloudJob, 'jobId' | 'name'>,
): LegacyProject | null => {
  const own = projects.find(
    (project) =>
      project.cloudJobId === jobId || (!project.type && project.madeFilms?.[jobId] !== undefined),
  );
  if (own) return own;
  const named = projects.filter((project) => project.name === name);
  // Two weddings of one name: either may be the wrong couple's.
  return named.length === 1 ? (named[0] ?? null) : null;
};

import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import type { CloudJob } from '../../service/jobs.ts';

const isOver = ({ status }: CloudJob): boolean => status === 'error' || status === 'cancelled';

const asProject = (film: ProjectIndexEntry): LegacyProject => {
  const { id, name, savedAt, createdAt, filesCount, hasBoard, cloudJobId, firstClip } = film;
  return {
    id,
    name,
    savedAt,
    createdAt,
    status: hasBoard || cloudJobId ? undefined : 'draft',
    cloudJobId,
    flow: { files: firstClip ? [{ path: firstClip, name: '' }] : [] },
    filesCount,
  };
};

/**
 * The films that have no row through a cloud job: drafts, those included whose job failed or was
 * cancelled when they were left, and all of them as long as the service has not told its jobs.
 */
export const filmsWithoutJob = (
  films: ProjectIndexEntry[],
  projects: LegacyProject[],
  jobs: CloudJob[],
  areJobsKnown: boolean,
): LegacyProject[] => {
  const over = new Set(jobs.filter(isOver).map(({ jobId }) => jobId));
  const rows = jobs.filter((job) => !isOver(job));
  const listed = new Set<string | null | undefined>([
    ...projects.map(({ id }) => id),
    ...rows.flatMap(({ jobId, settings }) => [jobId, settings?.clientProjectId]),
  ]);
  return films
    .filter(({ id, hasBoard }) => !(areJobsKnown && hasBoard) && !listed.has(id))
    .filter(({ cloudJobId }) => !cloudJobId || !listed.has(cloudJobId))
    .map((film) =>
      asProject(over.has(film.cloudJobId ?? '') ? { ...film, cloudJobId: null } : film),
    );
};

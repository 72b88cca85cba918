import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import type { CloudJob } from '../../service/jobs.ts';

export const isOver = ({ status }: CloudJob): boolean =>
  status === 'error' || status === 'cancelled';

/** An upload that was broken off is no row beside its film: there is nothing of it to see. */
export const jobsToShow = (films: ProjectIndexEntry[], jobs: CloudJob[]): CloudJob[] => {
  const here = new Set(films.map(({ projectId }) => projectId));
  return jobs.filter(
    ({ status, settings }) => status !== 'cancelled' || !here.has(settings?.clientProjectId ?? ''),
  );
};

/** The project that each film was made in, where another film has taken it since, by the film's own. */
export const formerProjects = (
  films: ProjectIndexEntry[],
  jobs: CloudJob[],
): Record<string, string> => {
  const sources = new Map(jobs.map(({ jobId, settings }) => [jobId, settings?.clientProjectId]));
  return Object.fromEntries(
    films.flatMap(({ id, cloudJobId }) => {
      const source = sources.get(cloudJobId ?? '');
      return source && source !== id ? [[id, source]] : [];
    }),
  );
};

const asProject = (film: ProjectIndexEntry): LegacyProject => {
  if (film.isDamaged) return { id: film.id, isDamaged: true };
  const { id, name, savedAt, createdAt, filesCount, hasBoard, cloudJobId, firstClip } = film;
  const { firstClipBytes: bytes, lastMovie } = film;
  return {
    id,
    name,
    savedAt,
    createdAt,
    status: hasBoard || cloudJobId ? undefined : 'draft',
    cloudJobId,
    flow: { files: firstClip ? [{ path: firstClip, name: '', bytes }] : [] },
    filesCount,
    outputPath: lastMovie,
  };
};

/**
 * The films that have no row through a cloud job: drafts, and those whose job failed, was cancelled
 * or is gone. All of them are there as long as the service has not told its jobs.
 */
export const filmsWithoutJob = (
  films: ProjectIndexEntry[],
  projects: LegacyProject[],
  jobs: CloudJob[],
): LegacyProject[] => {
  const over = new Set(jobs.filter(isOver).map(({ jobId }) => jobId));
  const rows = jobs.filter((job) => !isOver(job));
  const known = new Set(projects.map(({ id }) => id));
  const listed = new Set(rows.map(({ jobId }) => jobId));
  const begun = new Set(rows.map(({ settings }) => settings?.clientProjectId));
  return films
    .filter(({ id }) => !known.has(id))
    .filter(({ id, cloudJobId }) => (cloudJobId ? !listed.has(cloudJobId) : !begun.has(id)))
    .map((film) =>
      asProject(over.has(film.cloudJobId ?? '') ? { ...film, cloudJobId: null } : film),
    );
};

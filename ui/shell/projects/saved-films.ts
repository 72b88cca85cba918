import { create } from 'zustand';
import type { LegacyProject, ProjectIndexEntry } from '../../../common/projects/records.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { useOpenFilm } from '../open-film.ts';
import { firstClipOf } from '../projects-list/first-clip.ts';

/** The highlights films of this computer; most are listed by their cloud jobs. */
export const useSavedFilms = create<{ films: ProjectIndexEntry[] }>(() => ({ films: [] }));

export const refreshFilms = (): void => {
  try {
    useOpenFilm.getState().flow?.projects.saveCurrentProject();
    if (tovixProjectStorage.available)
      useSavedFilms.setState({ films: tovixProjectStorage.listProjects() });
  } catch {
    // The storage told the user; the list stays as it was.
  }
};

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
 * The films that have no row through a cloud job: drafts, those included whose only job failed, and
 * all of them as long as the service has not told its jobs.
 */
export const filmsWithoutJob = (
  films: ProjectIndexEntry[],
  projects: LegacyProject[],
  jobs: CloudJob[],
  areJobsKnown: boolean,
): LegacyProject[] => {
  const listed = new Set([
    ...projects.map(({ id }) => id),
    ...jobs.filter((job) => !isOver(job)).map(({ settings }) => settings?.clientProjectId),
  ]);
  return films
    .filter(({ id, hasBoard, cloudJobId }) =>
      areJobsKnown ? !hasBoard && !cloudJobId && !listed.has(id) : !listed.has(id),
    )
    .map(asProject);
};

/** Pictures for cloud jobs: the first clip of the film that is theirs, else of the one they came from. */
export const jobClips = (films: ProjectIndexEntry[], projects: LegacyProject[]) => {
  const byJob = new Map([
    ...projects.map((project) => [project.cloudJobId, firstClipOf(project)] as const),
    ...films.map(({ cloudJobId, firstClip }) => [cloudJobId, firstClip] as const),
  ]);
  const byProject = new Map(films.map(({ projectId, firstClip }) => [projectId, firstClip]));
  return ({ jobId, settings }: CloudJob): string | undefined =>
    byJob.get(jobId) ?? byProject.get(settings?.clientProjectId ?? '') ?? undefined;
};

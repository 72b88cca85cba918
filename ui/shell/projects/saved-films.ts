import { create } from 'zustand';
import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { useOpenFilm } from '../open-film.ts';
import { firstClipOf } from '../projects-list/first-clip.ts';

/** The highlights films of this computer; most are listed by their cloud jobs. */
export const useSavedFilms = create<{ films: ProjectIndexEntry[] }>(() => ({ films: [] }));

export const refreshFilms = (): void => {
  try {
    useOpenFilm.getState().flow?.project.save();
    if (tovixProjectStorage.available)
      useSavedFilms.setState({ films: tovixProjectStorage.listProjects() });
  } catch {
    // The storage told the user; the list stays as it was.
  }
};

/** A clip for each film that a media-pool project has had. */
const madeFilmClips = (project: LegacyProject) =>
  Object.entries((project.type === undefined && project.madeFilms) || {}).map(
    ([jobId, { clips }]) => [jobId, Object.values(clips)[0]] as const,
  );

/** Pictures for cloud jobs: the first clip of the film that is theirs, else of the one they came from. */
export const jobClips = (films: ProjectIndexEntry[], projects: LegacyProject[]) => {
  const byJob = new Map<string | null | undefined, string | null | undefined>([
    ...projects.flatMap(madeFilmClips),
    ...projects.map((project) => [project.cloudJobId, firstClipOf(project)] as const),
    ...films.map(({ cloudJobId, firstClip }) => [cloudJobId, firstClip] as const),
  ]);
  const byProject = new Map(films.map(({ projectId, firstClip }) => [projectId, firstClip]));
  return ({ jobId, settings }: CloudJob): string | undefined =>
    byJob.get(jobId) ?? byProject.get(settings?.clientProjectId ?? '') ?? undefined;
};

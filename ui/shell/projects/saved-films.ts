import { create } from 'zustand';
import type { SourceFile } from '../../../common/media/source.ts';
import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import { reelClipOf } from '../../projects/uploads/reel-clips.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { eachAlone } from '../../shared/each-alone.ts';
import { createRuns } from '../../shared/latest-run.ts';
import { useOpenFilm } from '../open-film.ts';
import { firstClipOf, firstSourceOf } from '../projects-list/first-clip.ts';

/** The highlights films of this computer; most are listed by their cloud jobs. */
export const useSavedFilms = create<{ films: ProjectIndexEntry[] }>(() => ({ films: [] }));

const readings = createRuns();

/** With the last changes of the open film. */
export const refreshFilms = async (): Promise<void> => {
  const still = readings.begin();
  const read = async () => {
    const films = await tovixProjectStorage.request({ op: 'list' });
    if (still()) useSavedFilms.setState({ films });
  };
  if (!tovixProjectStorage.available) return;
  try {
    // A large film takes a moment to save.
    await read();
    await useOpenFilm.getState().flow?.project.saveMeanwhile();
    await read();
  } catch {
    // The storage told the user; the list stays as it was.
  }
};

/** Reads them, so that a screen that lists them has them in its first picture; the next account has others. */
export const followFilms = (): (() => void) => {
  void refreshFilms();
  return () => changeFilms(() => []);
};

/** Shows at once what is still to be stored. */
export const changeFilms = (change: (films: ProjectIndexEntry[]) => ProjectIndexEntry[]): void => {
  readings.drop();
  useSavedFilms.setState(({ films }) => ({ films: change(films) }));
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
    ...eachAlone(projects, (project) => [[project.cloudJobId, firstClipOf(project)] as const]),
    ...films.map(({ cloudJobId, firstClip }) => [cloudJobId, firstClip] as const),
  ]);
  const byProject = new Map(films.map(({ projectId, firstClip }) => [projectId, firstClip]));
  return ({ jobId, settings }: CloudJob): string | undefined =>
    byJob.get(jobId) ?? byProject.get(settings?.clientProjectId ?? '') ?? reelClipOf(jobId);
};

/** What those pictures are made of. */
export const listedClips = (
  films: ProjectIndexEntry[],
  projects: LegacyProject[],
): SourceFile[] => [
  ...films.flatMap(({ firstClip: path, firstClipBytes: bytes }) =>
    path && bytes ? { path, bytes } : [],
  ),
  ...eachAlone(projects, firstSourceOf).filter(({ bytes }) => bytes),
];

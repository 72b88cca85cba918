import { create } from 'zustand';
import { sourcesOf } from '../../../common/films/made-film.ts';
import type { SourceFile } from '../../../common/media/source.ts';
import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import { reelClipOf } from '../../projects/uploads/reel-clips.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { eachAlone } from '../../shared/each-alone.ts';
import { createRuns } from '../../shared/latest-run.ts';
import { useOpenFilm } from '../open-film.ts';
import { firstSourceOf } from '../projects-list/first-clip.ts';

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
    ([jobId, made]) => [jobId, sourcesOf(made)[0]] as const,
  );

const clipOfFilm = ({
  firstClip: path,
  firstClipBytes: bytes,
}: ProjectIndexEntry): SourceFile | undefined => (path ? { path, bytes } : undefined);

/** Pictures for cloud jobs: the first clip of the film that is theirs, else of the one they came from. */
export const jobClips = (films: ProjectIndexEntry[], projects: LegacyProject[]) => {
  const byJob = new Map<string | null | undefined, SourceFile | undefined>([
    ...projects.flatMap(madeFilmClips),
    ...eachAlone(projects, (project) => [[project.cloudJobId, firstSourceOf(project)] as const]),
    ...films.map((film) => [film.cloudJobId, clipOfFilm(film)] as const),
  ]);
  const byProject = new Map(films.map((film) => [film.projectId, clipOfFilm(film)]));
  return ({ jobId, settings }: CloudJob): SourceFile | undefined =>
    byJob.get(jobId) ?? byProject.get(settings?.clientProjectId ?? '') ?? reelClipOf(jobId);
};

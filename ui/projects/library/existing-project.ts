/*
 * Counts, for each saved project, how many of the files being added it already holds, and returns
 * the best match with its count, date and display name, or null. Bare paths, partial records and
 * empty entries are first brought to one shape, so that both sides are compared alike. A project's
 * own footage is gathered from its flow or clips and, for a full movie, from its cameras and
 * chapters. The name is worked out for the winner alone, as it may take a look through all its
 * paths for a date.
 */
import {
  notedFiles,
  type SourceFile,
  sharedSources,
  withNotes,
} from '../../../common/media/source.ts';
import type { FullMovieProject } from '../../../common/projects/full-movie-project.ts';
import type { ProjectRecord } from '../../../common/projects/highlights-project.ts';
import {
  fullMovieOf,
  isFullMovie,
  type LegacyProject,
} from '../../../common/projects/legacy-project.ts';
import { guessWeddingDate, normalizeDatedProjectName } from './wedding-date.ts';

/** Whether new footage is that of a wedding which has a project already. */

export type SavedProject = LegacyProject | ProjectRecord;

export interface ExistingProject {
  project: SavedProject;
  /** How many of the files it holds. */
  count: number;
  /**
   * Milliseconds since the epoch, or 0 when neither date can be read.
   */
  stamp: number;
  name: string;
}

type Footage = readonly (string | Partial<SourceFile> | null)[] | null | undefined;

const sourcesIn = (files: Footage): SourceFile[] =>
  (files ?? []).flatMap((file) => {
    // An entry without a path, a null one included, gives an empty array, which flatMap drops.
    const { path, ...marks } = typeof file === 'string' ? { path: file } : (file ?? {});
    return path ? { path, ...marks } : [];
  });

const isMovie = (project: SavedProject): project is FullMovieProject =>
  'type' in project && isFullMovie(project);

/** Every piece of footage that a saved project holds, each once. */
export const projectSources = (project: SavedProject): SourceFile[] => {
  const movie = (isMovie(project) && fullMovieOf(project)) || {};
  const { cameras = [], chapters = [], sources } = movie;
  const clips = 'mpClips' in project ? project.mpClips : null;
  const lists: Footage[] = [
    project.flow?.files ?? clips,
    ...cameras.map(({ files }) => files),
    ...chapters.map(({ flow, intro }) => (flow ?? intro)?.files),
    ...chapters.flatMap(({ multicam }) => multicam?.cameras ?? []).map(({ files }) => files),
  ];
  const files = lists.flatMap(sourcesIn);
  const paths = new Set(files.map(({ path }) => path));
  return withNotes([...paths], files, notedFiles(sources));
};

/**
 * An unreadable date gives NaN, which is falsy and becomes 0, so that stamps stay comparable and
 * stampOf can fall back to savedAt.
 */
const timeOf = (time: number | string | undefined): number => new Date(time ?? 0).getTime() || 0;

const stampOf = ({ createdAt, savedAt }: SavedProject): number =>
  timeOf(createdAt) || timeOf(savedAt);

const nameOf = (project: SavedProject): string => {
  const { name = '', createdAt, savedAt = 0, flow } = project;
  if (!isMovie(project)) return name || 'Untitled';
  const chapterDate = (fullMovieOf(project)?.chapters ?? [])
    .map((chapter) => (chapter.flow ?? chapter.intro)?.weddingDate)
    .find(Boolean);
  // Stored dates go first; the guess from the file paths is the last resort.
  const date =
    project.weddingDate ||
    flow?.weddingDate ||
    chapterDate ||
    guessWeddingDate(projectSources(project).map(({ path }) => path));
  return normalizeDatedProjectName(name, date, createdAt ?? savedAt) || 'Untitled';
};

/** The project that shares most of the files; of two with as many, the one made later. */
export const findExistingProject = (
  files: Footage,
  projects: readonly SavedProject[],
  currentProjectId: string | null,
  { isNewProject = true } = {},
): ExistingProject | null => {
  const wanted = sourcesIn(files);
  if (!isNewProject || wanted.length === 0) return null;
  let best: { project: SavedProject; count: number; stamp: number } | null = null;
  for (const project of projects) {
    // Without the null check, a flow whose projectId is null would count as the open project when
    // none is open.
    const isCurrent =
      currentProjectId !== null &&
      (project.id === currentProjectId || project.flow?.projectId === currentProjectId);
    if (!project.id || isCurrent) continue;
    const count = sharedSources(projectSources(project), wanted).length;
    const stamp = stampOf(project);
    // With 3 shared files each, stamp 20 replaces stamp 10; equal stamps leave the earlier entry
    // of the list in place.
    const isBetter = !best || count > best.count || (count === best.count && stamp > best.stamp);
    if (count > 0 && isBetter) best = { project, count, stamp };
  }
  return best && { ...best, name: nameOf(best.project) };
};

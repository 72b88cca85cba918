import type {
  FullMovieChapter,
  FullMovieProject,
} from '../../../common/projects/full-movie-project.ts';
import {
  fullMovieOf,
  isFullMovie,
  type LegacyProject,
} from '../../../common/projects/legacy-project.ts';
import { createdTime, timeOf } from '../../../common/projects/times.ts';
import {
  chaptersOf,
  type MoviePart,
  montageOf,
  parentOf,
  partOf,
} from '../../projects/jobs/chapters.ts';
import { recoverFullMovieProjects } from '../../projects/library/full-movie-recovery.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { eachAlone } from '../../shared/each-alone.ts';
import { isOver } from './films-without-job.ts';

/** Which projects and cloud jobs are rows of the list, and which jobs belong to a full movie. */

export interface ProjectRows {
  cloudRows: CloudJob[];
  localRows: LegacyProject[];
  /** By the full movie's id; empty for one without jobs. */
  movieJobs: Map<string, CloudJob[]>;
}

export type ProjectsListRow =
  | { kind: 'local'; project: LegacyProject; time: number }
  | { kind: 'cloud'; project: CloudJob; time: number };

/** Who lays claim to a job, by its id or by the project it was made from. */
const createClaims = () => {
  const claims = new Map<string, Set<string>>();
  return {
    add: (key: string | null | undefined, movie: string) => {
      if (key) claims.set(key, (claims.get(key) ?? new Set()).add(movie));
    },
    of: (key: string | undefined): string[] | null => {
      const movies = claims.get(key ?? '');
      return movies ? [...movies] : null;
    },
  };
};

const partsOf = (chapter: FullMovieChapter): MoviePart[] =>
  [montageOf(chapter), partOf(chapter.multicam), partOf(chapter.live)].filter(
    (part) => part !== null,
  );

const jobOfPart = ({ cloudJobId, result }: MoviePart): string | null | undefined =>
  cloudJobId || result?.jobId;

/** A media-pool project shows its last film, and keeps the others. */
export const madeFilmsOf = (project: LegacyProject) =>
  (project.type === undefined && project.madeFilms) || {};

/** The jobs that a full movie itself tells of. */
export const jobsInMovie = (movie: FullMovieProject): (string | null | undefined)[] => [
  movie.cloudJobId,
  fullMovieOf(movie)?.cloudJobId,
  ...chaptersOf(movie).flatMap(partsOf).map(jobOfPart),
];

/** Those whose films have a row: a movie's stands for the films that its chapters have, not for earlier ones. */
export const jobsWithRow = (projects: LegacyProject[], jobs: CloudJob[]): CloudJob[] => {
  const shown = new Set(eachAlone(projects.filter(isFullMovie), jobsInMovie));
  return jobs.filter((job) => !parentOf(job) || shown.has(job.jobId));
};

/** Answers the one full movie that a job belongs to. */
const movieFinder = (movies: Map<string, FullMovieProject>) => {
  const byJob = createClaims();
  const byProject = createClaims();
  eachAlone([...movies], ([id, movie]) => {
    for (const job of jobsInMovie(movie)) byJob.add(job, id);
    for (const part of chaptersOf(movie).flatMap(partsOf))
      if (!part.cloudJobId) byProject.add(part.projectId, id);
    return [];
  });
  return (job: CloudJob): string | undefined => {
    const parent = parentOf(job);
    if (parent) return movies.has(parent) ? parent : undefined;
    const claims = byJob.of(job.jobId) ?? byProject.of(job.settings?.clientProjectId) ?? [];
    return claims.length === 1 ? claims[0] : undefined;
  };
};

/** All it holds are montages that another movie's jobs made: it adds nothing to that movie. */
const isEmptyShell = (
  movie: FullMovieProject,
  movies: Map<string, FullMovieProject>,
  jobs: CloudJob[],
): boolean => {
  const chapters = chaptersOf(movie);
  const isBorrowed = (chapter: FullMovieChapter): boolean => {
    const montage = montageOf(chapter);
    if (!montage?.cloudJobId || chapter.multicam || chapter.live) return false;
    const job = jobs.find(({ jobId }) => jobId === montage.cloudJobId);
    const parent = job && parentOf(job);
    const isOthers = Boolean(parent) && parent !== movie.id && movies.has(parent ?? '');
    const hasOwn =
      montage.files?.length || montage.drafts?.length || montage.songs?.some(({ path }) => path);
    return isOthers && !hasOwn;
  };
  return !movie.recovery && chapters.length > 0 && chapters.every(isBorrowed);
};

export const buildProjectRows = (saved: LegacyProject[], jobs: CloudJob[]): ProjectRows => {
  const projects = [...saved, ...recoverFullMovieProjects(saved, jobs)];
  const movies = new Map(projects.filter(isFullMovie).map((movie) => [movie.id ?? '', movie]));
  const movieOf = movieFinder(movies);
  const movieJobs = new Map([...movies.keys()].map((id): [string, CloudJob[]] => [id, []]));
  const cloudRows = jobs.filter((job) => {
    const attached = movieJobs.get(movieOf(job) ?? '');
    attached?.push(job);
    return !attached;
  });
  // A try that came to nothing stands for no project: who removes its row, or tries again, has one.
  const standing = cloudRows.filter((job) => !isOver(job));
  const rowIds = new Set(standing.map(({ jobId }) => jobId));
  const madeIds = new Set(
    standing.flatMap(({ jobId, status }) => (status === 'done' ? jobId : [])),
  );
  const hasFilmRow = (project: LegacyProject) =>
    rowIds.has(project.cloudJobId ?? '') ||
    Object.keys(madeFilmsOf(project)).some((jobId) => madeIds.has(jobId));
  const localRows = eachAlone(projects, (project) => {
    const isElsewhere = isFullMovie(project)
      ? isEmptyShell(project, movies, jobs)
      : hasFilmRow(project);
    return isElsewhere ? [] : [project];
  });
  return { cloudRows, localRows, movieJobs };
};

/** Newest first; what has the same time keeps its order, with local projects in front. */
export const mergeProjectRowsByTime = (
  projects: LegacyProject[],
  jobs: CloudJob[],
): ProjectsListRow[] =>
  [
    ...projects.map((project): ProjectsListRow => {
      return { kind: 'local', project, time: createdTime(project) };
    }),
    ...jobs.map((project): ProjectsListRow => {
      return { kind: 'cloud', project, time: timeOf(project.createdAt) };
    }),
  ].sort((a, b) => b.time - a.time);

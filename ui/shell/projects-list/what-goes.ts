import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import { isFullMovie, type LegacyProject } from '../../../common/projects/legacy-project.ts';
import { timeOf } from '../../../common/projects/times.ts';
import { parentOf } from '../../projects/jobs/chapters.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { eachAlone } from '../../shared/each-alone.ts';
import { counted } from '../../shared/format.ts';
import { savedProjectForJob } from '../opening/project-order.ts';
import { isOver } from './films-without-job.ts';
import { fullMovieStatusSummary } from './movie-status.ts';
import { buildProjectRows, jobsInMovie, madeFilmsOf } from './rows.ts';

/**
 * What one removal takes: the row of a project takes it whole; that of a film takes nothing but this one,
 * and the project with the last of its films.
 */

export interface Lists {
  films: ProjectIndexEntry[];
  projects: LegacyProject[];
  jobs: CloudJob[];
}

export interface Goods {
  /** Null: nothing of it is on this computer. */
  projectId: string | null;
  jobs: CloudJob[];
  /** Its own film was deleted at the service, and goes all the same. */
  hasOwnFilm?: boolean;
  /** Projects of the films that a movie's chapters had before: they go with it. */
  earlierFilms?: string[];
  /** The project stays, and shows this film of it from now on. */
  next?: CloudJob;
}

/** The one that made a film, be it its last or an earlier one. */
export const projectOfFilm = <Project extends ProjectIndexEntry | LegacyProject>(
  projects: Project[],
  job: CloudJob,
): Project | undefined =>
  savedProjectForJob(projects, job) ??
  projects.find((project) => 'madeFilms' in project && job.jobId in (project.madeFilms ?? {}));

/** The project of this computer that each job is a film of, or of whose chapters. */
const ownersOf = ({ films, projects, jobs }: Lists) => {
  const owners = new Map<string, string>();
  const held = new Set(films.map(({ cloudJobId }) => cloudJobId));
  const shown = new Set(eachAlone(projects.filter(isFullMovie), jobsInMovie));
  // A chapter may show the film of a highlights project, which keeps it, and its own earlier ones are such.
  const isOfMovie = (job: CloudJob, movie: string) =>
    !held.has(job.jobId) || (parentOf(job) === movie && shown.has(job.jobId));
  for (const [movie, chapters] of buildProjectRows(projects, jobs).movieJobs)
    for (const job of chapters) if (isOfMovie(job, movie)) owners.set(job.jobId, movie);
  const others = [...films, ...projects.filter((project) => !isFullMovie(project))];
  for (const job of jobs) {
    if (owners.has(job.jobId)) continue;
    const owner = projectOfFilm(others, job);
    if (owner?.id) owners.set(job.jobId, owner.id);
  }
  return owners;
};

export const goodsOfProject = (id: string, lists: Lists): Goods => {
  const owners = ownersOf(lists);
  const isMovie = lists.projects.some((project) => project.id === id && isFullMovie(project));
  const earlier = isMovie ? lists.films.filter(({ weddingId }) => weddingId === id) : [];
  const earlierFilms = earlier.map((film) => film.id);
  const going = [id, ...earlierFilms];
  const jobs = lists.jobs.filter(({ jobId }) => going.includes(owners.get(jobId) ?? ''));
  const film = lists.films.find((film) => film.id === id);
  const hasOwnFilm = film?.hasBoard && !jobs.some(({ jobId }) => jobId === film.cloudJobId);
  return { projectId: id, jobs, hasOwnFilm, earlierFilms };
};

/** Whether a project itself tells of a job, which may not be listed. */
export const tellsOfJob = (id: string, { films, projects }: Lists): boolean => {
  const project = [...films, ...projects].find((project) => project.id === id);
  const isMovie = project && 'type' in project && isFullMovie(project);
  return isMovie ? jobsInMovie(project).some(Boolean) : Boolean(project?.cloudJobId);
};

/** The newest that is there, else the newest that is on its way. */
const nextFilm = (jobs: CloudJob[]): CloudJob | undefined => {
  const isDone = ({ status }: CloudJob) => Number(status === 'done');
  return jobs
    .filter((job) => !isOver(job))
    .sort((a, b) => isDone(b) - isDone(a) || timeOf(b.createdAt) - timeOf(a.createdAt))[0];
};

/** What a project shows when it opens. */
const shownFilmOf = (project: LegacyProject, jobs: CloudJob[]): CloudJob | undefined => {
  const last = jobs.find(({ jobId }) => jobId === project.cloudJobId);
  if (last && !isOver(last)) return last;
  const made = madeFilmsOf(project);
  return nextFilm(jobs.filter(({ jobId, status }) => status === 'done' && jobId in made));
};

/** Beside an earlier film, a try that came to nothing and a chapter, their project is listed itself. */
const isBesideProject = (
  job: CloudJob,
  owner: string,
  { films, projects, jobs }: Lists,
): boolean => {
  const isOfOther = (shown: string | null | undefined) => Boolean(shown) && shown !== job.jobId;
  const film = films.find(({ id }) => id === owner);
  if (film) return isOver(job) || isOfOther(film.cloudJobId);
  const project = projects.find(({ id }) => id === owner);
  return !project || isFullMovie(project) || shownFilmOf(project, jobs)?.jobId !== job.jobId;
};

export const goodsOfJob = (job: CloudJob, lists: Lists): Goods => {
  const owners = ownersOf(lists);
  const owner = owners.get(job.jobId);
  if (!owner || isBesideProject(job, owner, lists)) return { projectId: null, jobs: [job] };
  const whole = goodsOfProject(owner, lists);
  const next = nextFilm(whole.jobs.filter(({ jobId }) => jobId !== job.jobId));
  return next ? { projectId: owner, jobs: [job], next } : whole;
};

/** Nobody misses a project that nothing was put into. */
export const isEmptyProject = (project: LegacyProject): boolean => {
  if (project.outputPath || project.cloudJobId || project.isDamaged) return false;
  if (isFullMovie(project)) return fullMovieStatusSummary(project).count === 0;
  return project.type === 'reel' ? !project.reel?.clips.length : !project.mpClips?.length;
};

/** The question before it, with what goes along. */
export const removalQuestion = (
  name: string,
  { jobs, hasOwnFilm, earlierFilms = [] }: Goods,
  { rounds = 0, chapters = 0 },
): string => {
  const films = jobs.filter((job) => !isOver(job)).length + (hasOwnFilm ? 1 : 0);
  const along = [
    chapters > 0 && `its ${counted(chapters, 'chapter')}`,
    earlierFilms.length > 0 && counted(earlierFilms.length, 'earlier film'),
    chapters === 0 && films > 1 && `its ${counted(films, 'film')}`,
    rounds > 0 && `its ${counted(rounds, 'round')}`,
  ].filter(Boolean);
  const all = new Intl.ListFormat('en-GB').format([
    `"${name || 'Untitled'}"`,
    ...along,
  ] as string[]);
  return `${all} will be removed permanently${jobs.length > 0 ? ', including its files on the cloud' : ''}.`;
};

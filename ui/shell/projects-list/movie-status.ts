import type {
  FullMovieChapter,
  FullMovieProject,
} from '../../../common/projects/full-movie-project.ts';
import { timeOf } from '../../../common/projects/times.ts';
import { chaptersOf, type MoviePart, montageOf, partOf } from '../../projects/jobs/chapters.ts';
import type { CloudJob } from '../../service/jobs.ts';

export interface FullMovieStatus {
  processing: boolean;
  label: 'Processing' | 'Needs attention' | 'Cancelled' | 'Ready' | 'Draft';
  /** Chapters that have anything in them. */
  count: number;
  text: string;
}

const BUSY = new Set(['queued', 'awaiting_upload', 'uploading', 'processing', 'running']);

const hasContent = (part: MoviePart): boolean =>
  Boolean(
    part.cloudJobId ||
      part.result ||
      part.review ||
      part.files?.length ||
      part.songs?.length ||
      part.audioFile ||
      part.cameras?.some(({ files }) => files?.length),
  );

const localStatus = ({ result, review, runState, generateState }: MoviePart): string => {
  if (result || review) return 'done';
  return runState?.status || (generateState === 'running' ? 'processing' : 'setup');
};

const shownPart = (chapter: FullMovieChapter): MoviePart | null => {
  if (chapter.engine === 'uncut') return partOf(chapter.uncut);
  if (chapter.engine === 'multicam' || chapter.engine === 'party') return partOf(chapter.live);
  return montageOf(chapter);
};

const chapterOfJob = (movie: FullMovieProject, { jobId, settings }: CloudJob): string => {
  const named = settings?.fullMovieChapter?.id;
  if (named) return named;
  const chapter = chaptersOf(movie).find(
    (candidate) =>
      montageOf(candidate)?.cloudJobId === jobId || candidate.live?.cloudJobId === jobId,
  );
  if (chapter) return chapter.id;
  const isCeremony = jobId === movie.zaze?.cloudJobId || jobId === movie.cloudJobId;
  return isCeremony ? 'ceremony' : jobId;
};

const newestJobs = (movie: FullMovieProject, jobs: CloudJob[]): Map<string, CloudJob> => {
  const newest = new Map<string, CloudJob>();
  for (const job of jobs) {
    const chapter = chapterOfJob(movie, job);
    const known = newest.get(chapter);
    if (!known || timeOf(job.createdAt) > timeOf(known.createdAt)) newest.set(chapter, job);
  }
  return newest;
};

/** What became of each chapter; the newest cloud job knows better than the project. */
const chapterStatuses = (movie: FullMovieProject, jobs: CloudJob[]): string[] => {
  const statuses = new Map<string, string>();
  const own = partOf(movie.zaze);
  if (own && hasContent(own)) {
    const ceremony = chaptersOf(movie).find(({ engine }) => engine === 'zaze');
    statuses.set(ceremony?.id ?? 'ceremony', localStatus(own));
  }
  for (const chapter of chaptersOf(movie)) {
    const part = shownPart(chapter);
    if (part && hasContent(part)) statuses.set(chapter.id, localStatus(part));
  }
  for (const [chapter, { status }] of newestJobs(movie, jobs)) statuses.set(chapter, status);
  return [...statuses.values()];
};

const labelOf = (statuses: string[]): FullMovieStatus['label'] => {
  if (statuses.some((status) => BUSY.has(status))) return 'Processing';
  if (statuses.includes('error')) return 'Needs attention';
  if (statuses.includes('cancelled')) return 'Cancelled';
  const isReady = statuses.length > 0 && statuses.every((status) => status === 'done');
  return isReady ? 'Ready' : 'Draft';
};

export const fullMovieStatusSummary = (
  movie: FullMovieProject,
  jobs: CloudJob[] = [],
): FullMovieStatus => {
  const statuses = chapterStatuses(movie, jobs);
  const count = statuses.length;
  const label = labelOf(statuses);
  const chapters = count === 1 ? 'chapter' : 'chapters';
  const text = count === 0 ? 'Draft' : `${count} ${chapters} · ${label}`;
  return { processing: label === 'Processing', label, count, text };
};

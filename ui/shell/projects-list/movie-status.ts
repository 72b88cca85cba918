/*
 * Sums up a full movie as one label, a count and a line of text. Each chapter with content is
 * first reduced to a status string, taken from its cloud job where one is found and otherwise from
 * what the project itself saved. The strings are then ranked, so that one chapter can decide the
 * label for the whole movie.
 */
import type {
  FullMovieChapter,
  FullMovieProject,
} from '../../../common/projects/full-movie-project.ts';
import { fullMovieOf } from '../../../common/projects/legacy-project.ts';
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
  // A run under way or failed outranks an older result: a part with a result and a runState of
  // 'error' gives 'error', not 'done'.
  if (runState?.status === 'processing' || runState?.status === 'error') return runState.status;
  if (result || review) return 'done';
  return runState?.status || (generateState === 'running' ? 'processing' : 'setup');
};

const shownPart = (chapter: FullMovieChapter): MoviePart | null => {
  if (chapter.engine === 'live') return partOf(chapter.live);
  if (chapter.engine === 'multicam' || chapter.engine === 'party') return partOf(chapter.multicam);
  return montageOf(chapter);
};

const newestJob = (chapterId: string, jobs: CloudJob[]): CloudJob | undefined =>
  jobs
    .filter(({ settings }) => settings?.fullMovieChapter?.id === chapterId)
    .sort((one, other) => timeOf(other.createdAt) - timeOf(one.createdAt))[0];

/** A chapter's own job knows better than the project. */
const jobOf = (id: string, { cloudJobId }: MoviePart, jobs: CloudJob[]): CloudJob | undefined =>
  cloudJobId ? (jobs.find(({ jobId }) => jobId === cloudJobId) ?? newestJob(id, jobs)) : undefined;

/** What became of each chapter that the movie has: those that were removed count no more. */
const chapterStatuses = (movie: FullMovieProject, jobs: CloudJob[]): string[] => {
  const chapters = chaptersOf(movie);
  // Such a movie is judged by its jobs alone, matched by chapter id; a chapter without a job adds
  // nothing to the count.
  if (movie.recovery) return chapters.flatMap(({ id }) => newestJob(id, jobs)?.status ?? []);
  const own = partOf(fullMovieOf(movie));
  const ceremony = chapters.find(({ engine }) => engine === 'zaze');
  // The first 'zaze' chapter takes its content from the movie's own record; the others carry
  // theirs themselves.
  const parts = chapters.map((chapter): [string, MoviePart | null] =>
    chapter === ceremony ? [chapter.id, own] : [chapter.id, shownPart(chapter)],
  );
  // The first versions had nothing but a ceremony.
  if (!fullMovieOf(movie)?.chapters) parts.push(['ceremony', own]);
  // A part without a cloudJobId gets no job here, so older jobs of a chapter begun anew can't
  // colour its status.
  return parts.flatMap(([id, part]) =>
    part && hasContent(part) ? [jobOf(id, part, jobs)?.status ?? localStatus(part)] : [],
  );
};

const labelOf = (statuses: string[]): FullMovieStatus['label'] => {
  // The order of these checks is the ranking: ['error', 'queued'] is 'Processing', and ['done',
  // 'error'] is 'Needs attention'.
  if (statuses.some((status) => BUSY.has(status))) return 'Processing';
  if (statuses.includes('error')) return 'Needs attention';
  if (statuses.includes('cancelled')) return 'Cancelled';
  // The length is checked because every() is true for an empty list, which would make a movie
  // without content 'Ready'.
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

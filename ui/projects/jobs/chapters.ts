import type { StoredFlow } from '../../../common/films/flow.ts';
import type {
  FullMovieChapter,
  FullMovieProject,
} from '../../../common/projects/full-movie-project.ts';
import { fullMovieOf } from '../../../common/projects/legacy-project.ts';
import type { CloudJob } from '../../service/jobs.ts';

/** What the list reads of a chapter's montage, Multicam or Live part, and of a movie's own ceremony. */
export interface MoviePart {
  cloudJobId?: string | null;
  projectId?: string | null;
  result?: { jobId?: string } | null;
  review?: unknown;
  runState?: { status?: string } | null;
  generateState?: string | null;
  files?: unknown[] | null;
  songs?: { path?: string }[] | null;
  drafts?: unknown[] | null;
  audioFile?: string | null;
  cameras?: { files?: string[] }[];
}

/** The parts belong to other screens, which alone know all of their members. */
export const partOf = (part: object | null | undefined): MoviePart | null =>
  (part as MoviePart | undefined) ?? null;

/** Older projects call it the intro. */
export const montageOf = ({ flow, intro }: FullMovieChapter): StoredFlow | null =>
  flow ?? intro ?? null;

export const chaptersOf = (movie: FullMovieProject): FullMovieChapter[] =>
  fullMovieOf(movie)?.chapters ?? [];

/** The full movie that a job says it is a chapter of. */
export const parentOf = (job: CloudJob): string | undefined =>
  job.settings?.fullMovieChapter?.parentProjectId;

import type { ReviewRange } from '../../common/films/multicam-cut.ts';
import type { Fields } from '../requests/fields.ts';

export const JOB_STATUSES = [
  'awaiting_upload',
  'queued',
  'processing',
  'done',
  'error',
  'cancelled',
] as const;

/** The documents and films a finished job may have, by the name of their address. */
export const RESULT_FILES = {
  resultUrl: 'film.mp4',
  selectedClipsUrl: 'selection.json',
  renderSpecUrl: 'render-plan.json',
  edlUrl: 'cuts.json',
  syncUrl: 'sync.json',
  timelineUrl: 'timeline.json',
} as const;

export type ResultName = keyof typeof RESULT_FILES;

/** `size` is that of the original, though a far smaller copy may be what arrives. */
export type Upload = { filename: string; size: number };

export type Job = {
  id: string;
  owner: string;
  name: string;
  createdAt: string;
  status: (typeof JOB_STATUSES)[number];
  settings: Fields;
  /** In the order of the creation call; a file is stored under its place in this list. */
  uploads: Upload[];
  skipped: string[];
  /** Every file has arrived; a cancelled job alone does not tell by its status. */
  isSubmitted: boolean;
  progress: number;
  stage: string;
  errorMessage: string;
  results: ResultName[];
  /** Moments of a cut that its maker was unsure of. */
  reviewRanges: ReviewRange[];
};

export const BLANK_JOB: Omit<Job, 'id'> = {
  owner: '',
  name: 'Untitled',
  createdAt: '',
  status: 'awaiting_upload',
  settings: {},
  uploads: [],
  skipped: [],
  isSubmitted: false,
  progress: 0,
  stage: '',
  errorMessage: '',
  results: [],
  reviewRanges: [],
};

export const uploadKey = (job: string, place: number): string => `jobs/${job}/upload-${place}`;
/** What was measured of an upload lies beside it. */
export const measuresKey = (upload: string): string => `${upload}.measures`;
export const resultKey = (job: string, name: ResultName): string =>
  `jobs/${job}/${RESULT_FILES[name]}`;

/** What the application tells about a job, a line for each message. */
export const JOB_LOGS = ['telemetry', 'feedback', 'usage'] as const;
export const logKey = (job: string, log: (typeof JOB_LOGS)[number]): string =>
  `jobs/${job}/${log}.jsonl`;

export const newestFirst = (jobs: Job[]): Job[] =>
  jobs.toReversed().sort((a, b) => b.createdAt.localeCompare(a.createdAt));

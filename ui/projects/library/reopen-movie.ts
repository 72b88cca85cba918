import type { ZazeRunState } from '../../../common/bridge/full-movie.ts';
import type { DesktopBridge } from '../../../common/bridge/table.ts';
import type { StoredFlow } from '../../../common/films/flow.ts';
import type { Review } from '../../../common/films/review.ts';
import type {
  FullMovieChapter,
  FullMovieState,
} from '../../../common/projects/full-movie-project.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { montageOf } from '../jobs/chapters.ts';
import { mergeFlowSnapshots } from './flow-copies.ts';
import type { ChapterFlow } from './full-movie-recovery.ts';
import { runStateFromJob } from './run-state.ts';

/** A full movie as it opens: with the newest of each chapter, whatever happened to it meanwhile. */
export interface ReopenedMovie extends FullMovieState {
  openExisting: true;
  openChapterId?: string;
}

interface Reopening {
  saved: FullMovieState;
  projectId: string;
  /** The chapter and the cloud job that the user asked for. */
  chapterId?: string | null;
  requestedJob?: Pick<CloudJob, 'jobId'> | null;
  /** May hold newer copies of the chapters' films. */
  snapshots?: ChapterFlow[];
  readChapterCache?: (flow: StoredFlow) => Promise<StoredFlow | null>;
  getJob: (jobId: string) => Promise<CloudJob>;
  fetchJson: DesktopBridge['fetchJson'];
  localRun?: ZazeRunState | null;
  checkFilesExist?: DesktopBridge['checkFilesExist'];
}

/** Nothing of it is known here but its name: it may take up a film that the service has. */
export const isLostChapter = (chapter: FullMovieChapter): boolean => {
  const own = montageOf(chapter);
  if (!own || chapter.engine) return false;
  const { review, cloudJobId, lastFilm, songs, files, drafts } = own;
  const hasFilm = Boolean(review || cloudJobId || lastFilm);
  return !hasFilm && [songs, files, drafts].every((list) => !list?.length);
};

const isLeftOnItsWay = ({ review, generateState }: StoredFlow): boolean =>
  !review && generateState === 'running';

/** Each job is asked for once; one that cannot be had counts as none. */
const createJobMemo = (getJob: Reopening['getJob']) => {
  const asked = new Map<string, Promise<CloudJob | null>>();
  return (jobId: string | null | undefined): Promise<CloudJob | null> => {
    if (!jobId) return Promise.resolve(null);
    const job = asked.get(jobId) ?? getJob(jobId).catch(() => null);
    asked.set(jobId, job);
    return job;
  };
};

export const chapterToOpen = (
  { chapters = [], viewedChapterId, result, cloudJobId, openInSetup }: FullMovieState,
  requested?: string | null,
): string | undefined => {
  const named = [requested, viewedChapterId].find((id) => chapters.some((own) => own.id === id));
  if (named) return named;
  if (result || cloudJobId || openInSetup) return 'ceremony';
  const chapter =
    chapters.find((own) => montageOf(own)?.review) ??
    chapters.find((own) => montageOf(own)?.files?.length);
  return chapter?.id;
};

export const restoreSavedProject = async (reopening: Reopening): Promise<ReopenedMovie> => {
  const { saved, projectId, chapterId, requestedJob, snapshots = [], localRun } = reopening;
  const { readChapterCache, fetchJson, checkFilesExist } = reopening;
  const jobOf = createJobMemo(reopening.getJob);

  /** An earlier film of a chapter never takes the place of the one that it has. */
  const withRequestedJob = (flow: StoredFlow, chapter: FullMovieChapter): StoredFlow => {
    const jobId = chapter.id === chapterId && isLostChapter(chapter) ? requestedJob?.jobId : null;
    return jobId ? { ...flow, cloudJobId: jobId, generateState: 'running' } : flow;
  };

  const withReview = async (flow: StoredFlow): Promise<StoredFlow> => {
    if (flow.review) return flow;
    const job = await jobOf(flow.cloudJobId);
    // Of a job that came to nothing the chapter itself tells, and goes back to its film of before.
    if (job?.status !== 'done' || !job.selectedClipsUrl) return flow;
    const answer = await fetchJson(job.selectedClipsUrl);
    if (!answer?.ok) throw new Error('Could not load the saved edit');
    return { ...flow, review: answer.data as Review };
  };

  const withFoundRounds = async (flow: StoredFlow): Promise<StoredFlow> => {
    if (!checkFilesExist || !flow.drafts?.length) return flow;
    const found = await checkFilesExist(flow.drafts.map(({ moviePath = '' }) => moviePath));
    const drafts = flow.drafts.map((round, place) => ({
      ...round,
      movieAvailable: found[place] === true,
    }));
    return { ...flow, drafts };
  };

  const restoreChapter = async (chapter: FullMovieChapter): Promise<FullMovieChapter> => {
    const { multicam } = chapter;
    const restored = multicam
      ? { ...chapter, multicam: runStateFromJob(multicam, await jobOf(multicam.cloudJobId)) }
      : chapter;
    const own = montageOf(chapter);
    if (!own) return restored;
    const copy = await readChapterCache?.(own);
    // A film on its way goes on without its movie, and notes there what becomes of it.
    const asked = withRequestedJob((isLeftOnItsWay(own) && copy) || own, chapter);
    const copies = [copy, ...snapshots.map(({ flow }) => flow)];
    const newest = await withReview(mergeFlowSnapshots(asked, copies));
    return { ...restored, flow: mergeFlowSnapshots(await withFoundRounds(newest)) };
  };

  const [chapters, job] = await Promise.all([
    saved.chapters && Promise.all(saved.chapters.map(restoreChapter)),
    jobOf(saved.cloudJobId),
  ]);
  const ownRun = localRun?.projectId === projectId ? localRun : null;
  const movie = { ...runStateFromJob(saved, job, ownRun), ...(chapters && { chapters }) };
  return { ...movie, openExisting: true, openChapterId: chapterToOpen(movie, chapterId) };
};

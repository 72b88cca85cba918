/*
 * Looks for a cloud job's film in the stored flow first, then in a saved project, and at the
 * service last. What it finds is written under the flow's key, and the returned action says where
 * it came from. The board layout is stored apart from the flow, so it is replaced or removed
 * whenever another film moves in. Nothing is written before a film is complete, so a service that
 * does not answer leaves the storage as it was.
 */
import type { DesktopBridge } from '../../../common/bridge/table.ts';
import type { StoredFlow } from '../../../common/films/flow.ts';
import type { Review } from '../../../common/films/review.ts';
import type { Section } from '../../../common/films/sections.ts';
import type {
  ProjectIndexEntry,
  ProjectRecord,
} from '../../../common/projects/highlights-project.ts';
import { flowForJob, hasPath, projectIdForJob } from '../../projects/library/flow-copies.ts';
import type { BrowserStorage } from '../../projects/storage/project-storage.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { readStored } from '../../shared/stored-json.ts';
import { savedProjectForJob } from './project-order.ts';

/** Puts the film of a cloud job where the highlights flow begins from. */

export type BoardResume =
  | { action: 'open' | 'restored-from-snapshot' | 'restored-from-cloud' | 'no-local-copy' }
  | { action: 'fetch-failed'; retryable: true; error?: string };

interface Parts {
  /**
   * Settings may be missing here; the job fetched anew then supplies them.
   */
  job: Pick<CloudJob, 'jobId' | 'name'> & Partial<CloudJob>;
  keys: { flowKey: string; projectsKey: string; boardLayoutKey: string };
  storage: Pick<BrowserStorage, 'getItem' | 'setItem' | 'removeItem'>;
  getJob: (jobId: string) => Promise<CloudJob>;
  fetchJson: DesktopBridge['fetchJson'];
  /** The saved project of the job. */
  getSnapshot?: () => ProjectRecord | null;
  /** All of them: a film that gets a project of its own takes nobody's place. */
  films?: ProjectIndexEntry[];
}

const BOARD_STEP = 4;
/** The flow holds it to its last step. */
const LAST_STEP = 5;

/**
 * A section's own colour wins, then that of the reviewed section with the same id. The review's
 * top-level list counts where the song contract has none; an empty list in the contract still
 * counts as one. Without a match the colour stays undefined, despite the cast.
 */
const withColors = (sections: Partial<Section>[], review: Review): Section[] => {
  const contract = review.song_contract?.content_sections;
  const colored = contract ?? (review as { content_sections?: Section[] }).content_sections ?? [];
  return sections.map((section) => ({
    ...section,
    color: section.color ?? colored.find(({ id }) => id === section.id)?.color,
  })) as Section[];
};

const flowOfReview = ({ job, films = [] }: Parts, fresh: CloudJob, review: Review): StoredFlow => {
  // Settings are taken whole from one job, not merged: if the given job has settings without a
  // wedding date, the fresh job's date is not used.
  const { songFilename, veloranSections, weddingDate } = job.settings ?? fresh.settings ?? {};
  const { content_sections: reviewed } = review as { content_sections?: Section[] };
  // The empty song path means that no audio file is here. The code below recognises a film from
  // the cloud by it and can later fill in songs and footage from a saved project.
  return {
    projectId: projectIdForJob(job.jobId, films),
    weddingDate: weddingDate ?? null,
    stepIndex: LAST_STEP,
    songs: [{ name: songFilename || job.name || 'Song', path: '' }],
    files: [],
    sections: withColors(veloranSections ?? reviewed ?? [], review),
    analysisState: 'idle',
    generateState: 'done',
    review,
    cloudJobId: job.jobId,
    initialRoundPreparedJobId: job.jobId,
  };
};

/** With nothing but what the service keeps. */
export const restoreBoardFromCloud = async (parts: Parts): Promise<BoardResume> => {
  const { job, keys, storage, getJob, fetchJson } = parts;
  // Whatever throws in here, the storage included, ends as a failure that can be tried again.
  try {
    const fresh = await getJob(job.jobId);
    // A job that is not done is no failure: there is just no film to fetch yet.
    if (fresh.status !== 'done' || !fresh.selectedClipsUrl) return { action: 'no-local-copy' };
    const answer = await fetchJson(fresh.selectedClipsUrl);
    if (!answer?.ok) return { action: 'fetch-failed', retryable: true, error: answer?.error };
    if (!answer.data) return { action: 'no-local-copy' };
    const flow = flowOfReview(parts, fresh, answer.data as Review);
    storage.setItem(keys.flowKey, JSON.stringify(flow));
    // The layout belongs to the film that was there before.
    storage.removeItem(keys.boardLayoutKey);
    return { action: 'restored-from-cloud' };
  } catch {
    return { action: 'fetch-failed', retryable: true };
  }
};

/** What belongs to a film's music. */
const MUSIC = [
  'songs',
  'songAnalysis',
  'songAnalyses',
  'musicBed',
  'contractSongPath',
  'analysisState',
  'preflightContract',
] as const;

/** A film that came from the cloud takes over the footage, rounds and songs it was saved with. */
const completed = (flow: StoredFlow, saved: StoredFlow): StoredFlow => {
  const found: StoredFlow = {};
  if (!flow.files?.length && saved.files?.length) found.files = saved.files;
  if (!flow.drafts?.length && saved.drafts?.length) found.drafts = saved.drafts;
  // Music moves over as a whole, and only with a song that has a file; members the project lacks
  // do not overwrite the flow's.
  if (saved.songs?.[0]?.path)
    for (const member of MUSIC)
      if (saved[member] !== undefined) Object.assign(found, { [member]: saved[member] });
  // Gives back the same object when nothing was found, by which the caller sees that there is
  // nothing to write.
  return Object.keys(found).length > 0 ? { ...flow, ...found } : flow;
};

const resumedFlow = (
  { flow }: ProjectRecord,
  jobId: string,
  films: ProjectIndexEntry[],
): StoredFlow => {
  // A flow without a job id counts as this job's while it has no review; with one, it is another
  // film.
  const isOfJob = flow.cloudJobId ? flow.cloudJobId === jobId : !flow.review;
  if (!isOfJob) {
    const other = { ...flowForJob(flow, jobId), stepIndex: BOARD_STEP };
    // The project keeps the film it has: this one is saved beside it.
    return flow.review ? { ...other, projectId: projectIdForJob(jobId, films) } : other;
  }
  // Reviewed but without a song file, as a film from the cloud is: its first round is marked as
  // prepared for this job.
  const isPrepared = flow.review && !flow.songs?.[0]?.path;
  return {
    ...flow,
    cloudJobId: jobId,
    generateState: flow.review ? 'done' : 'running',
    stepIndex: BOARD_STEP,
    ...(isPrepared && { initialRoundPreparedJobId: jobId }),
  };
};

export const prepareBoardResume = async (parts: Parts): Promise<BoardResume> => {
  const { job, keys, storage, getSnapshot, films = [] } = parts;
  const { jobId } = job;
  const write = (flow: StoredFlow) => storage.setItem(keys.flowKey, JSON.stringify(flow));
  // Where a getSnapshot is given its answer is final: null does not lead to a search of the stored
  // projects.
  const snapshot = (): ProjectRecord | null =>
    getSnapshot
      ? getSnapshot()
      : savedProjectForJob(readStored<ProjectRecord[]>(storage, keys.projectsKey), job);

  // An empty flow has no job id and so belongs to no job.
  let flow = readStored<StoredFlow>(storage, keys.flowKey) ?? {};
  const isOfJob = flow.cloudJobId === jobId;

  if (isOfJob && flow.review) {
    const before = flow;
    if (!flow.songs?.[0]?.path && !flow.drafts?.length) {
      const saved = snapshot()?.flow;
      // The project may hold another job's film by now, whose rounds and songs must not get in
      // here.
      if (saved?.cloudJobId === jobId) flow = completed(flow, saved);
    }
    if (!flow.songs?.[0]?.path && flow.initialRoundPreparedJobId !== jobId)
      flow = { ...flow, generateState: 'done', initialRoundPreparedJobId: jobId };
    // Only ever moves forward: a film at step 2 goes to 4, one at 5 stays there.
    if ((flow.stepIndex ?? 0) < BOARD_STEP) flow = { ...flow, stepIndex: BOARD_STEP };
    if (flow !== before) write(flow);
    return { action: 'open' };
  }

  // A flow of this job without a review is not replaced from the stored projects, but a snapshot
  // handed in by the caller does replace it.
  const saved = isOfJob && !getSnapshot ? null : snapshot();
  if (saved?.flow) {
    write(resumedFlow(saved, jobId, films));
    const { boardLayout } = saved;
    if (boardLayout) storage.setItem(keys.boardLayoutKey, JSON.stringify(boardLayout));
    else storage.removeItem(keys.boardLayoutKey);
    return { action: 'restored-from-snapshot' };
  }
  // The footage is here and the job's film on the way: the flow fetches it.
  if (isOfJob && hasPath(flow.files)) return { action: 'open' };
  const restored = await restoreBoardFromCloud(parts);
  // The job's own flow still opens when the service has no finished film; a failed fetch is
  // reported all the same.
  return isOfJob && restored.action === 'no-local-copy' ? { action: 'open' } : restored;
};

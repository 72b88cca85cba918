import { createStore, type StoreApi } from 'zustand/vanilla';
import { desktopBridge } from '../../bridge.ts';
import { sizeOf } from '../../media/size-of.ts';
import { listQueued } from '../../projects/jobs/projects-and-jobs.ts';
import { datedProjectName, guessWeddingDate } from '../../projects/library/wedding-date.ts';
import { throwIfAborted } from '../../projects/uploads/upload-errors.ts';
import type { UploadProgress } from '../../projects/uploads/upload-progress.ts';
import { uploadAndQueueWedding } from '../../projects/uploads/wedding-upload.ts';
import type { ChapterOfMovie } from '../../service/job-settings.ts';
import { cancelCloudJob } from '../../service/jobs.ts';
import type { AuditInfo } from '../../service/request.ts';
import { noteUpload } from '../../service/uploads-under-way.ts';
import { createRuns, type StillCurrent } from '../../shared/latest-run.ts';
import { type CutRequest, type MulticamJob, multicamJob } from './cloud-job.ts';

/** Footage that is prepared and sent to the service. It goes on while another movie is open. */
export interface CloudRun {
  /** The full movie that has the cut for a chapter. */
  movieId: string;
  progress: StoreApi<UploadProgress | null>;
  /** Once the service has it all; null when the cameras and the sound make no cut. */
  jobId: Promise<string | null>;
  /** Those of the job. */
  files(): MulticamJob['files'];
  /** The job that the footage goes up to, as soon as there is one. */
  createdJob(): string | null;
  /** Whoever shows the chapter now hears how the run ends; earlier ones do no more. */
  take(): StillCurrent;
  /** Ends it here and at the service. */
  cancel(audit: AuditInfo): void;
}

/** Runs of this page, by their chapters. */
const running = new Map<string, CloudRun>();

const keyOf = ({ id, parentProjectId }: ChapterOfMovie): string =>
  JSON.stringify([parentProjectId, id]);

/** The run of a chapter that was left while its footage went up. */
export const runOf = (chapter: ChapterOfMovie): CloudRun | undefined => running.get(keyOf(chapter));

/** For an account that signs out, or a full movie that is removed: its footage stays here. */
export const giveUpCloudRuns = (movieId?: string): void => {
  for (const run of [...running.values()])
    if (movieId === undefined || run.movieId === movieId)
      run.cancel({ origin: 'flow_closed', reasonCode: 'flow_closed' });
};

const weddingDateOf = async ({ clips }: MulticamJob): Promise<string | null> => {
  const paths = clips.filter(({ role }) => !role).map(({ path }) => path);
  const times = await desktopBridge()
    ?.getCaptureTimes(paths, { fallbackToModified: false })
    .catch(() => null);
  return guessWeddingDate(paths, times ?? {});
};

interface Sending {
  signal: AbortSignal;
  onJobCreated: (jobId: string) => void;
  onProgress: (progress: UploadProgress) => void;
}

const send = async (
  { label, kind }: CutRequest,
  job: MulticamJob,
  sending: Sending,
): Promise<string> => {
  const clips = [];
  for (const clip of job.clips) clips.push({ ...clip, size: await sizeOf(clip.path) });
  const weddingDate = await weddingDateOf(job);
  throwIfAborted(sending.signal);
  const name = datedProjectName(weddingDate, label || (kind === 'party' ? 'Party' : 'Ceremony'));
  const settings = { ...job.settings, weddingDate };
  const jobId = await uploadAndQueueWedding({ name, clips, settings, ...sending });
  throwIfAborted(sending.signal);
  listQueued({ jobId, name, settings });
  return jobId;
};

/** `prepare` tells what is to be cut; null: nothing, and its user has read why. */
export const startCloudRun = (
  chapter: ChapterOfMovie,
  prepare: (signal: AbortSignal) => Promise<CutRequest | null>,
): CloudRun => {
  const key = keyOf(chapter);
  let job: MulticamJob | null = null;
  const progress = createStore<UploadProgress | null>(() => null);
  const owners = createRuns();
  const controller = new AbortController();
  const { signal } = controller;
  let created: string | null = null;
  let cancelledBy: AuditInfo = {};

  const forget = () => {
    if (running.get(key) === run) running.delete(key);
  };
  const cancel = (audit: AuditInfo) => {
    if (signal.aborted) return;
    forget();
    cancelledBy = audit;
    owners.drop();
    controller.abort();
    if (created) void cancelCloudJob(created, audit);
  };
  const leave = () => cancel({ origin: 'window_unload', reasonCode: 'renderer_pagehide' });

  const upload = async (): Promise<string | null> => {
    window.addEventListener('pagehide', leave);
    try {
      const request = await prepare(signal);
      throwIfAborted(signal);
      job = request && multicamJob(request);
      if (!request || !job) return null;
      return await send(request, job, {
        signal,
        onJobCreated: (jobId) => {
          created = jobId;
          if (signal.aborted) void cancelCloudJob(jobId, cancelledBy);
        },
        onProgress: (news) => progress.setState(news, true),
      });
    } finally {
      window.removeEventListener('pagehide', leave);
      forget();
    }
  };

  const run: CloudRun = {
    movieId: chapter.parentProjectId,
    progress,
    files: () => job?.files ?? {},
    createdJob: () => created,
    take: owners.begin,
    cancel,
    jobId: noteUpload(Promise.resolve().then(upload), signal),
  };
  running.set(key, run);
  return run;
};

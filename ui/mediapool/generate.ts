import { errorMessage } from '../../common/coded-error.ts';
import { withNotes } from '../../common/media/source.ts';
import { createSingleFlight } from '../../common/single-flight.ts';
import { desktopBridge } from '../bridge.ts';
import { addToast } from '../kit/toasts.tsx';
import { missingFiles } from '../media/missing-files.ts';
import { tellOffline } from '../media/relink.ts';
import { cancelJob } from '../projects/jobs/job-actions.ts';
import { listQueued } from '../projects/jobs/projects-and-jobs.ts';
import { assignCloudNames } from '../projects/uploads/cloud-names.ts';
import { isAbort } from '../projects/uploads/upload-errors.ts';
import type { UploadProgress } from '../projects/uploads/upload-progress.ts';
import { uploadAndQueueWedding } from '../projects/uploads/wedding-upload.ts';
import { cancelCloudJob } from '../service/jobs.ts';
import type { AuditInfo } from '../service/request.ts';
import { noteUpload } from '../service/uploads-under-way.ts';
import { learnSongLengths } from './editing.ts';
import {
  buildMediaPoolGenerateRequest,
  hasTaggedClips,
  type MediaPoolGenerateRequest,
  sectionMeta,
} from './model/generate-request.ts';
import { pollCloudJob } from './poll-job.ts';
import { changeFilm, type MediaPool, noteOpenProject, useMediaPool } from './project.ts';
import {
  beginRun,
  clearRun,
  failRun,
  INTERRUPTED,
  isRunning,
  type MediaPoolRun,
  raiseProgress,
  useMediaPoolRun,
} from './run.ts';
import { QUEUED_PCT } from './run-progress.ts';
import { idOf, keepFilm, nameOf, saveMediaPool } from './saving.ts';
import { effectiveSong } from './songs.ts';
import { jobSettings, madeFilmOf, uploadList, wantedPaths } from './upload.ts';

/** Makes a media-pool film at the service, from the tagged clips to the watched job. */

/** Whether the palette and the keyboard find a film to begin. */
export const canGenerate = (
  { film, footageFolder, error }: MediaPool,
  { status }: MediaPoolRun,
): boolean => {
  const hasFootage = footageFolder !== null || hasTaggedClips(film);
  const hasSong = effectiveSong(film, 1) !== null || effectiveSong(film, 2) !== null;
  return hasFootage && hasSong && status !== 'processing' && !error;
};

const showUpload = ({ phase, fileIndex, filesTotal, pct }: UploadProgress): void => {
  useMediaPoolRun.setState({ phase });
  if (phase === 'queued') useMediaPoolRun.setState({ progress: QUEUED_PCT, stage: 'Queued' });
  if (phase !== 'upload') return;
  const done = Math.round(((fileIndex * 100 + pct) / (filesTotal * 100)) * 100);
  raiseProgress(Math.min(100, done), 'Uploading');
};

interface Upload {
  stop: AbortController;
  /** Null until the service has made it. */
  jobId: string | null;
}

let upload: Upload | null = null;

const BY_CUSTOMER: AuditInfo = {
  origin: 'processing_cancel_button',
  reasonCode: 'customer_clicked_cancel',
};

/** Ends its job at once: an account that signs out could not do it later. */
const giveUpUpload = (audit: AuditInfo): void => {
  if (upload?.jobId) void cancelCloudJob(upload.jobId, audit);
  upload?.stop.abort();
  upload = null;
};

const uploadSectionsProject = async (request: MediaPoolGenerateRequest): Promise<void> => {
  // Generate was pressed twice while its files were looked for.
  if (isRunning()) return;
  const { film } = useMediaPool.getState();
  if (request.directOrder.length === 0) {
    addToast({ message: 'No clips tagged into sections', type: 'error' });
    return;
  }
  const clips = assignCloudNames(film.mpClips);
  // The film's plan names them so for ever, whatever becomes of the list.
  changeFilm({ mpClips: clips });
  const project = useMediaPool.getState();
  const [id, name] = [idOf(project), nameOf(project)];
  useMediaPool.setState({ id, showsResult: false, error: null });
  beginRun(id, name);
  void saveMediaPool();
  // Who leaves before the service has made its job would hear nothing of it.
  void keepFilm(id, { failure: INTERRUPTED });

  const own: Upload = { stop: new AbortController(), jobId: null };
  upload = own;
  const { signal } = own.stop;
  try {
    const files = await uploadList(film, request, clips);
    const made = madeFilmOf(film, files);
    const going = uploadAndQueueWedding({
      name,
      clips: files,
      settings: jobSettings(film, request, files),
      onProgress: (progress) => signal.aborted || showUpload(progress),
      signal,
      onJobCreated: (jobId) => {
        own.jobId = jobId;
        if (signal.aborted) return void cancelCloudJob(jobId, BY_CUSTOMER);
        // An upload that is broken off leaves a job: its row leads back here, and so does the next start.
        void keepFilm(id, { madeFilms: { [jobId]: made }, awaitedJobId: jobId, failure: null });
      },
    });
    const jobId = await noteUpload(going, signal);
    // It was on its way already.
    if (signal.aborted) return void cancelJob(jobId, BY_CUSTOMER);
    useMediaPoolRun.setState({ jobId, progress: QUEUED_PCT, stage: 'Starting' });
    listQueued({ jobId, name });
    // A film that is there keeps its own job: this one may never become another.
    const cloudJobId = project.outputPath ? project.cloudJobId : jobId;
    void keepFilm(id, { cloudJobId, awaitedJobId: jobId });
    void pollCloudJob(jobId, made);
  } catch (error) {
    if (signal.aborted || isAbort(error)) return;
    const message = errorMessage(error) || 'Upload failed';
    failRun(message);
    addToast({ message, type: 'error' });
  } finally {
    if (upload === own) upload = null;
  }
};

/** Makes the film that the tags and songs of the open project tell. */
export const startSectionsGenerate = async (): Promise<void> => {
  const isStillOpen = noteOpenProject();
  const { film } = useMediaPool.getState();
  const request = buildMediaPoolGenerateRequest(film);
  const paths = wantedPaths(request);
  changeFilm({
    sections: request.directSections,
    sectionOrder: request.directOrder,
    sectionMeta: Object.fromEntries(
      film.mpSections.map((section) => [section.id, sectionMeta(section)]),
    ),
  });
  const songs = [film.songPath, film.song2Path].filter((path) => path !== null);
  const [missing] = await Promise.all([
    missingFiles([...withNotes(paths, film.mpClips), ...songs]),
    saveMediaPool(),
  ]);
  // Its user went on to another project.
  if (!isStillOpen()) return;
  if (missing.length === 0) {
    await learnSongLengths();
    return isStillOpen() ? uploadSectionsProject(request) : undefined;
  }
  tellOffline(missing, film.mpClips);
};

/** For an account that signs out: its project still awaits the film, and tells what became of it. */
export const leaveMediaPoolRun = (): void => {
  giveUpUpload({ origin: 'flow_closed', reasonCode: 'flow_closed' });
  clearRun();
};

/** A page that is still here after this was not left. */
const STAYED_MS = 60_000;

/** An upload does not outlive its page, until the returned function is called. */
export const followPageEnd = (): (() => void) => {
  const leave = ({ isTrusted }: BeforeUnloadEvent): void => {
    const jobId = upload?.jobId;
    const { projectId } = useMediaPoolRun.getState();
    giveUpUpload({
      ...{ origin: 'window_unload', reasonCode: 'renderer_beforeunload' },
      eventTrusted: isTrusted,
    });
    if (!jobId || !projectId) return;
    setTimeout(() => {
      useMediaPoolRun.setState({ jobId });
      void pollCloudJob(jobId, { clips: {}, songs: [] });
    }, STAYED_MS);
  };
  window.addEventListener('beforeunload', leave);
  return () => window.removeEventListener('beforeunload', leave);
};

/** For a project that is removed. Answers the job of the run that ends with it. */
export const leaveRunOf = (projectId: string): string | null => {
  const run = useMediaPoolRun.getState();
  if (run.projectId !== projectId) return null;
  const jobId = run.jobId ?? upload?.jobId ?? null;
  leaveMediaPoolRun();
  return jobId;
};

const cancel = async (isTrusted: boolean): Promise<void> => {
  // Otherwise it could still become a job while the rest is ended.
  giveUpUpload(BY_CUSTOMER);
  const { jobId, projectId } = useMediaPoolRun.getState();
  if (!jobId && projectId) void keepFilm(projectId, { awaitedJobId: null, failure: null });
  const audit = { ...BY_CUSTOMER, eventTrusted: isTrusted };
  const cancelling = jobId ? cancelJob(jobId, audit) : true;
  await desktopBridge()
    ?.cancelPipeline()
    .catch(() => false);
  if (!(await cancelling)) return;
  // Another film may be followed by now.
  if (useMediaPoolRun.getState().projectId === projectId) leaveMediaPoolRun();
  addToast({ message: 'Cancelled' });
};

const cancels = createSingleFlight<void>();

/** The run card's Cancel; what the service did not accept goes on and stays on screen. */
export const cancelMediaPoolRun = ({ isTrusted }: { isTrusted: boolean }): Promise<void> =>
  cancels.run('run', () => cancel(isTrusted));

import { createStore, type StoreApi } from 'zustand/vanilla';
import type { ZazeRunState } from '../../../common/bridge/full-movie.ts';
import { errorMessage } from '../../../common/coded-error.ts';
import type { ChapterResult } from '../../../common/projects/full-movie-project.ts';
import { desktopBridge } from '../../bridge.ts';
import { addToast } from '../../kit/toasts.tsx';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { pruneUntaggedFootage } from '../../projects/library/footage-library.ts';
import type { UploadProgress } from '../../projects/uploads/upload-progress.ts';
import { type CloudJob, cancelCloudJob } from '../../service/jobs.ts';
import { clamp } from '../../shared/clamp.ts';
import { sanitizeErrorMessage } from '../../shared/sanitize-error-message.ts';
import { EMPTY_CAMERAS } from '../model/chapter-cut.ts';
import type { Ceremony } from '../model/movie-record.ts';
import { type CloudRun, runOf, startCloudRun } from './cloud-run.ts';
import type { CutHost } from './host.ts';

export interface CutState {
  /** How far the footage is on its way; null while none goes up. */
  upload: UploadProgress | null;
  /** The last finished cut, behind its setup and whatever is made in its place. */
  parked: ParkedCut | null;
}

interface ParkedCut extends Pick<Ceremony, 'result' | 'cloudJobId'> {
  /** What it was made of; null when it was opened to be changed. */
  inputs: string | null;
}

/** A cut's making, from the footage's upload to the service's film. */
export interface Cut {
  state: StoreApi<CutState>;
  /**
   * `prepareSound` brings the recorder's track. Null: something stands in the way, and the user reads
   * what.
   */
  run(prepareSound: (signal: AbortSignal) => Promise<string | null>): Promise<void>;
  cancel(click: { isTrusted: boolean }): Promise<void>;
  /** After a failure. */
  retry(): void;
  reset(): void;
  showFiles(): void;
  backToDone(): void;
  /** Follows the cut's job until the returned function is called. */
  follow(): () => void;
  /** The setup behind a finished cut was changed, or opened for that. */
  isOutdated(): boolean;
}

const inputsOf = ({ cameras, recorderFiles, cameraAudioCamId, ambienceCam }: Ceremony): string =>
  JSON.stringify([
    pruneUntaggedFootage(cameras).map(({ id, role, files }) => [id, role, files]),
    recorderFiles,
    cameraAudioCamId,
    ambienceCam,
  ]);

/** What lists show of a project whose film is not there yet. */
const PENDING_FILM = 'draft://zaze-processing';

const resultOf = ({ jobId, ...job }: CloudJob): ChapterResult => ({
  cloud: true,
  jobId,
  video: job.resultUrl,
  xml: job.timelineUrl,
  duration: 0,
  segments: 0,
  reviewCount: job.reviewCount ?? 0,
  reviewRanges: job.reviewRanges ?? [],
});

export const createCut = (host: CutHost): Cut => {
  const { cut, change, isCeremony } = host;
  const { phase, result, cloudJobId } = cut.getState();
  const state = createStore<CutState>(() => ({
    upload: null,
    // A finished cut may be opened to change what it is made of.
    parked:
      phase !== 'done' && result
        ? { result, cloudJobId: result.jobId ?? cloudJobId, inputs: null }
        : null,
  }));
  let starting = new AbortController();
  let running: CloudRun | null = null;

  const end = (changes: Partial<Ceremony>): void => {
    state.setState({ upload: null });
    change(changes);
    void host.save({ status: cut.getState().phase });
  };
  const fail = (error: string): void => end({ phase: 'error', stage: 'Failed', error });
  const toSetup = (changes: Partial<Ceremony> = {}): void =>
    end({ cloudJobId: null, phase: 'setup', pct: 0, stage: '', error: '', ...changes });

  const showStep = (step: UploadProgress | null): void => {
    if (!step) return;
    const pct = Math.round(clamp(step.pct || 0, 0, 100));
    if (step.phase === 'proxy') change({ stage: 'Preparing footage…', pct });
    if (step.phase !== 'upload') return;
    state.setState({ upload: step });
    if (cut.getState().stage !== 'Uploading footage…') change({ stage: 'Uploading footage…' });
  };

  const followRun = async (run: CloudRun): Promise<void> => {
    running = run;
    const still = run.take();
    const stop = run.progress.subscribe((step) => still() && showStep(step));
    showStep(run.progress.getState());
    try {
      const cloudJobId = await run.jobId;
      if (!still()) return;
      running = null;
      if (!cloudJobId) return fail('The server did not accept the job');
      state.setState({ upload: null });
      const uploadedFiles = { ...cut.getState().uploadedFiles, [cloudJobId]: run.files };
      change({ cloudJobId, uploadedFiles, pct: 100, stage: 'Queued on the server…' });
      void host.save({ status: 'processing', cloudJobId, outputPath: PENDING_FILM });
      look();
    } catch (error) {
      if (!still()) return;
      running = null;
      fail(errorMessage(error) || 'Upload failed');
    } finally {
      stop();
    }
  };

  const finish = (job: CloudJob): void => {
    const { phase, result } = cut.getState();
    const isKnown = result?.cloud && result.jobId === job.jobId;
    if (isKnown && phase === 'done') return;
    const { jobId: cloudJobId } = job;
    const film = isKnown ? result : resultOf(job);
    change({ phase: 'done', result: film, pct: 100, stage: 'Ready', error: '' });
    void host.save({ status: 'done', result: film, cloudJobId });
  };

  const showJob = ({ status, progress: pct = 0, errorMessage: reason = '' }: CloudJob): void => {
    const known = cut.getState();
    if (status === 'error') {
      const error = sanitizeErrorMessage(reason) || 'The server could not finish this cut';
      if (known.phase !== 'error' || known.error !== error) fail(error);
      return;
    }
    const atWork = isCeremony ? 'Cutting on the server…' : 'Syncing on the server…';
    const stage = status === 'processing' ? atWork : 'Queued on the server…';
    if (known.pct !== pct || known.stage !== stage) change({ pct, stage });
  };

  const look = (): void => {
    const { cloudJobId, phase } = cut.getState();
    const jobId = running?.createdJob() ?? cloudJobId;
    const job = useProjectsAndJobs.getState().jobs.find((listed) => listed.jobId === jobId);
    if (!job || (phase === 'setup' && state.getState().parked)) return;
    if (job.status === 'cancelled') {
      running?.cancel({ origin: 'job_list' });
      running = null;
      toSetup();
    } else if (running) return;
    else if (job.status === 'done') finish(job);
    else showJob(job);
  };

  /** Older versions cut a ceremony on this computer; such a run is shown as well. */
  const followEngine = (run: ZazeRunState | null | undefined): void => {
    if (!run || run.status === 'idle' || run.projectId !== host.chapter().parentProjectId) return;
    const { status, pct, stage, error } = run;
    const result = run.result as ChapterResult | null;
    if (status === 'processing') change({ phase: 'running', pct, stage, error: '' });
    if (status === 'done' && result?.video)
      change({ phase: 'done', pct, stage, result, error: '' });
    if (status === 'error')
      change({ phase: 'error', pct, stage, error: error || 'The cut did not finish' });
    if (status === 'cancelled') change({ phase: 'setup', pct, stage });
  };

  return {
    state,

    run: async (prepareSound) => {
      starting = new AbortController();
      const { signal } = starting;
      state.setState({ upload: null });
      change({
        cloudJobId: null,
        phase: 'running',
        pct: 0,
        stage: 'Preparing footage…',
        error: '',
      });
      const audioFile = await prepareSound(signal);
      if (signal.aborted) return;
      if (audioFile === null) return toSetup();
      change({ audioFile });
      if (isCeremony) await host.save({ status: 'processing', outputPath: PENDING_FILM });
      if (signal.aborted) return;
      const { cameras, cameraAudioCamId, ambienceCam } = cut.getState();
      await followRun(
        startCloudRun({
          cameras: pruneUntaggedFootage(cameras),
          audioFile,
          cameraAudioCamId,
          ambienceCam,
          kind: host.kind,
          label: isCeremony ? null : host.title(),
          fullMovieChapter: host.chapter(),
        }),
      );
    },

    cancel: async ({ isTrusted }) => {
      const { cloudJobId } = cut.getState();
      const audit = {
        origin: isCeremony ? 'zaze_cancel_button' : 'party_cancel_button',
        eventTrusted: isTrusted,
        reasonCode: 'customer_clicked_cancel',
      };
      const run = running;
      running = null;
      starting.abort();
      toSetup();
      if (run) run.cancel(audit);
      else if (cloudJobId) await cancelCloudJob(cloudJobId, audit);
      else if (isCeremony)
        await desktopBridge()
          ?.zazeCancel()
          .catch(() => {});
    },

    retry: () => toSetup(),

    reset: () => {
      const before = cut.getState();
      state.setState({ parked: null });
      toSetup({
        cameras: EMPTY_CAMERAS,
        audioFile: '',
        recorderFiles: [],
        cameraAudioCamId: null,
        ambienceCam: null,
        hdOutPath: null,
        result: null,
      });
      addToast({
        message: `${host.title()} begins anew.`,
        isPlain: true,
        action: { label: 'Undo', onClick: () => end(before) },
      });
    },

    showFiles: () => {
      const { result, cloudJobId } = cut.getState();
      state.setState({ parked: { result, cloudJobId, inputs: inputsOf(cut.getState()) } });
      change({ phase: 'setup' });
    },

    backToDone: () => {
      const { parked } = state.getState();
      if (!parked) return;
      state.setState({ parked: null });
      const { result, cloudJobId } = parked;
      change({ result, cloudJobId, phase: 'done' });
    },

    isOutdated: () => {
      const { parked } = state.getState();
      const now = cut.getState();
      return now.phase === 'setup' && parked !== null && parked.inputs !== inputsOf(now);
    },

    follow: () => {
      const known = runOf(host.chapter());
      if (known) {
        change({ phase: 'running', error: '' });
        void followRun(known);
      }
      look();
      const stops = [useProjectsAndJobs.subscribe(look)];
      const bridge = desktopBridge();
      if (isCeremony && bridge) {
        stops.push(bridge.onZazeState(followEngine));
        bridge.getZazeState().then(followEngine, () => {});
      }
      return () => {
        starting.abort();
        for (const stop of stops) stop();
      };
    },
  };
};

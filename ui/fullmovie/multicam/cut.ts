/*
 * Has a cut made by the service and keeps its record in step, from setup through running to done
 * or error. `run` gathers sound and files for an upload, `followRun` reports that upload until a
 * job id is there, and from then on `look` reads the job's state from the shared list of jobs.
 * They share `running`, which keeps `look` from showing a job while its upload is still followed.
 * Lasting state goes through `change` and `host.save`, and only the upload's progress lives in the
 * store made here. The list is heard only after `follow` was called.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { ZazeRunState } from '../../../common/bridge/full-movie.ts';
import { errorMessage } from '../../../common/coded-error.ts';
import type { ChapterResult } from '../../../common/projects/full-movie-project.ts';
import { desktopBridge } from '../../bridge.ts';
import { addToast, WAY_BACK_MS } from '../../kit/toasts.tsx';
import { isMadeOfOthers } from '../../media/made-of-others.ts';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { pruneUntaggedFootage } from '../../projects/library/footage-library.ts';
import type { UploadProgress } from '../../projects/uploads/upload-progress.ts';
import { type CloudJob, cancelCloudJob } from '../../service/jobs.ts';
import { clamp } from '../../shared/clamp.ts';
import { sanitizeErrorMessage } from '../../shared/sanitize-error-message.ts';
import { EMPTY_CAMERAS } from '../model/chapter-cut.ts';
import type { Ceremony } from '../model/movie-record.ts';
import { type CloudRun, runOf, startCloudRun } from './cloud-run.ts';
import { inputsOf, isSetupChanged, withInputs, withSources } from './cut-inputs.ts';
import type { CutHost } from './host.ts';

export interface CutState {
  /** How far the footage is on its way; null while none goes up. */
  upload: UploadProgress | null;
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
  /** To the last good cut, from its setup or from a failed attempt at another. */
  backToDone(): void;
  /** Follows the cut's job until the returned function is called. */
  follow(): () => void;
  /** The setup is open, and would give another cut than the last one. */
  isOutdated(): boolean;
}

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
  const state = createStore<CutState>(() => ({ upload: null }));
  // Set while an upload is followed here, and null once the job id is there or the upload failed
  // or was cancelled. It must be cleared before `look` is called, which otherwise passes over
  // every job that is not cancelled.
  let running: CloudRun | null = null;

  const end = (changes: Partial<Ceremony>): void => {
    state.setState({ upload: null });
    change(changes);
    // The phase is read after the change, so the saved status is the new one: `fail` saves
    // 'error', `toSetup` saves 'setup'.
    void host.save({ status: cut.getState().phase });
  };
  const fail = (error: string): void => end({ phase: 'error', stage: 'Failed', error });
  // Leaves `result` as it is unless the caller overrides it, which is what lets `backToDone`
  // return to the last good cut after a retry or a cancelled run.
  const toSetup = (changes: Partial<Ceremony> = {}): void =>
    end({ cloudJobId: null, phase: 'setup', pct: 0, stage: '', error: '', ...changes });

  /** Its user can bring the cut back for a while. */
  const beginAnew = (message: string, setup: Partial<Ceremony> = {}): void => {
    const before = cut.getState();
    const bringBack = () => {
      // What was begun since would go on unseen, and take this cut's place in the end.
      if (cut.getState().phase === 'running') void cancel({ isTrusted: true });
      // `cancel` runs as far as its own `toSetup` before it first waits, so this later write is
      // the one that stays.
      end(before);
    };
    toSetup({ ...setup, hdOutPath: null, result: null });
    addToast({
      message,
      isPlain: true,
      action: { label: 'Undo', onClick: bringBack },
      durationMs: WAY_BACK_MS,
    });
  };

  const looked = new WeakSet<ChapterResult>();
  /** Cameras that were placed by another wedding's sound are no cut of this one's. */
  const forgetOthers = async (): Promise<void> => {
    const { result, phase } = cut.getState();
    const { sources } = result?.madeFrom ?? {};
    if (!result || !sources || phase === 'running' || looked.has(result)) return;
    // Noted before the wait, since every change of the cut calls this again while the files are
    // still being compared.
    looked.add(result);
    if (!(await isMadeOfOthers(sources, host.sources))) return;
    // The wait may have outlasted the result: a new cut, or one being made, must not be thrown
    // away for what was found about the old.
    const now = cut.getState();
    if (now.result === result && now.phase !== 'running')
      beginAnew(
        `${host.title()} was cut from other files of the same name. Generate the full movie again.`,
      );
  };

  const showStep = (step: UploadProgress | null): void => {
    if (!step) return;
    // A missing or NaN share counts as 0, and the rest is held to whole numbers from 0 to 100:
    // 41.6 gives 42, 130 gives 100.
    const pct = Math.round(clamp(step.pct || 0, 0, 100));
    if (step.phase === 'proxy') change({ stage: 'Preparing footage…', pct });
    if (step.phase !== 'upload') return;
    state.setState({ upload: step });
    // The share goes to the store above at each step, but the cut itself changes only when the
    // stage becomes another.
    if (cut.getState().stage !== 'Uploading footage…') change({ stage: 'Uploading footage…' });
  };

  /** Written at once: whatever ends the page, the cut is found again. */
  const noteJob = (cloudJobId: string, { files }: CloudRun): void => {
    if (cut.getState().cloudJobId === cloudJobId) return;
    const uploadedFiles = { ...cut.getState().uploadedFiles, [cloudJobId]: files() };
    change({ cloudJobId, uploadedFiles });
    void host.save({ status: 'processing', cloudJobId, outputPath: PENDING_FILM });
  };

  const followRun = async (run: CloudRun): Promise<void> => {
    running = run;
    // Tells whether this call still holds the run; after the wait for the job id it is asked
    // before anything is written.
    const still = run.take();
    const hear = (step: UploadProgress | null): void => {
      const created = run.createdJob();
      if (created) noteJob(created, run);
      showStep(step);
    };
    const stop = run.progress.subscribe((step) => still() && hear(step));
    hear(run.progress.getState());
    try {
      const cloudJobId = await run.jobId;
      if (!still()) return;
      running = null;
      if (!cloudJobId) return fail('The server did not accept the job');
      state.setState({ upload: null });
      noteJob(cloudJobId, run);
      change({ pct: 100, stage: 'Queued on the server…' });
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
    const { phase, result, madeFrom } = cut.getState();
    const isKnown = result?.cloud && result.jobId === job.jobId;
    // Each change in the list of jobs can bring the same finished job here again; a film already
    // shown is not saved anew.
    if (isKnown && phase === 'done') return;
    const { jobId: cloudJobId } = job;
    // A known film is kept whole, with the inputs noted in it. A new one takes the `madeFrom` that
    // its run noted, not the setup's present inputs, which may have changed since.
    const film = isKnown ? result : { ...resultOf(job), madeFrom };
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
    const { cloudJobId, phase, result } = cut.getState();
    // While an upload runs, its job may exist before the cut has noted it, so the run is asked
    // first.
    const jobId = running?.createdJob() ?? cloudJobId;
    const job = useProjectsAndJobs.getState().jobs.find((listed) => listed.jobId === jobId);
    // After `showFiles` the cut keeps its finished job, and `finish` would close the opened setup
    // at once.
    if (!job || (phase === 'setup' && result)) return;
    if (job.status === 'cancelled') {
      // An upload that failed has cancelled it, and says why.
      if (phase === 'error') return;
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

  const cancel: Cut['cancel'] = async ({ isTrusted }) => {
    const { cloudJobId } = cut.getState();
    const audit = {
      origin: isCeremony ? 'zaze_cancel_button' : 'party_cancel_button',
      eventTrusted: isTrusted,
      reasonCode: 'customer_clicked_cancel',
    };
    const run = running;
    running = null;
    toSetup();
    // Three places can hold the work: an upload followed here, a job at the service, or the engine
    // on this computer. Only the first that applies is ended.
    if (run) run.cancel(audit);
    else if (cloudJobId) await cancelCloudJob(cloudJobId, audit);
    else if (isCeremony)
      await desktopBridge()
        ?.zazeCancel()
        .catch(() => {});
  };

  return {
    state,

    run: async (prepareSound) => {
      state.setState({ upload: null });
      change({
        cloudJobId: null,
        madeFrom: inputsOf(cut.getState()),
        phase: 'running',
        pct: 0,
        stage: 'Preparing footage…',
        error: '',
      });
      // The callback uses `run` itself, which works because it first waits for the sound, and by
      // then the assignment is done.
      const run = startCloudRun(host.chapter(), async (signal) => {
        const audioFile = await prepareSound(signal);
        // Checked after the sound and again after the file sizes, so that a cancelled run writes
        // nothing more to a cut that is back in its setup.
        if (signal.aborted) return null;
        if (audioFile === null) {
          running = null;
          run.cancel({});
          toSetup();
          return null;
        }
        const madeFrom = await withSources(inputsOf(cut.getState()));
        if (signal.aborted) return null;
        change({ audioFile, madeFrom });
        if (isCeremony) await host.save({ status: 'processing', outputPath: PENDING_FILM });
        const { cameras, cameraAudioCamId, ambienceCam } = cut.getState();
        return {
          ...{ audioFile, cameraAudioCamId, ambienceCam, kind: host.kind },
          cameras: pruneUntaggedFootage(cameras),
          label: isCeremony ? null : host.title(),
          fullMovieChapter: host.chapter(),
        };
      });
      await followRun(run);
    },

    cancel,

    retry: () => toSetup(),

    reset: () =>
      beginAnew(`${host.title()} begins anew.`, {
        cameras: EMPTY_CAMERAS,
        audioFile: '',
        recorderFiles: [],
        cameraAudioCamId: null,
        ambienceCam: null,
      }),

    // Nothing is saved, and the result and job id stay, so `backToDone` can return from here.
    showFiles: () => change({ phase: 'setup' }),

    backToDone: () => {
      const { result } = cut.getState();
      // The job id comes from the result, as the cut's own may be null or belong to the failed
      // attempt.
      if (result) end({ phase: 'done', cloudJobId: result.jobId ?? null, stage: '', error: '' });
    },

    isOutdated: () => cut.getState().phase === 'setup' && isSetupChanged(cut.getState()),

    follow: () => {
      const result = withInputs(cut.getState());
      // `withInputs` gives back the same object where it has nothing to add, so the cut changes
      // only when inputs were filled in.
      if (result !== cut.getState().result) change({ result });
      const known = runOf(host.chapter());
      if (known) {
        change({ phase: 'running', error: '' });
        void followRun(known);
      }
      look();
      void forgetOthers();
      const stops = [useProjectsAndJobs.subscribe(look), cut.subscribe(() => void forgetOthers())];
      const bridge = desktopBridge();
      if (isCeremony && bridge) {
        stops.push(bridge.onZazeState(followEngine));
        bridge.getZazeState().then(followEngine, () => {});
      }
      // Ends the listening only: an upload under way is not cancelled by it.
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
};

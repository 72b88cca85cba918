import { createStore, type StoreApi } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import type { FirstRound } from '../../film/first-round.ts';
import { withLastFilm } from '../../film/last-film.ts';
import { isOnItsWay, NOTHING_SENT, type RunProgress } from '../../film/making.ts';
import { planInputSignature } from '../../film/model/plan-signature.ts';
import type { Saving } from '../../film/saving.ts';
import {
  describeUploadError,
  isAbort,
  throwIfAborted,
} from '../../projects/uploads/upload-errors.ts';
import type { UploadProgress } from '../../projects/uploads/upload-progress.ts';
import { cancelCloudJob } from '../../service/jobs.ts';
import type { AuditInfo } from '../../service/request.ts';
import { isAuthenticated } from '../../service/session.ts';
import { noteUpload } from '../../service/uploads-under-way.ts';
import { pause } from '../../shared/pause.ts';
import { watchJob } from './job-watch.ts';
import { type SentParts, sendFilm } from './send-film.ts';

/** One Generate: from the footage's upload to the service's review. */
export interface Run {
  state: StoreApi<RunProgress>;
  /** Nothing happens while a run is under way, or a film is there already. */
  generate(): Promise<void>;
  cancel(click: { isTrusted: boolean }): Promise<void>;
  /** The failure was read: the film of before is looked at again. */
  dismiss(): void;
  /** Footage is on its way from this page. */
  isSending(): boolean;
  /** Gives up an upload that cannot go on: the page is left, or its owner signs out. */
  leave(audit?: AuditInfo): void;
  /** Watches the film's cloud job, and leaves with the page. */
  follow(): () => void;
}

/** A page that is still here after this was not left; a busy machine may be long about the next one. */
const STAYED_MS = 60_000;

const BY_CUSTOMER = {
  origin: 'veloran_cancel_button',
  reasonCode: 'customer_clicked_cancel',
};

/** Longer than an upload takes to say itself why it ended. */
const LAST_WORDS_MS = 3000;

interface Parts extends SentParts {
  saving: Saving;
  firstRound: FirstRound;
  /** Reads how the film's board was left. */
  readBoard: (film: Pick<FlowState, 'review' | 'cloudJobId'>) => Promise<void>;
  /** Shows the film's own step. */
  showFilm: () => void;
}

export const createRun = (parts: Parts): Run => {
  const { film, saving, documentary, firstRound, readBoard, showFilm } = parts;
  const state = createStore<RunProgress>(() => ({
    requested: false,
    phase: film.getState().cloudJobId ? 'analysis' : 'upload',
    stage: '',
    pct: 1,
    ...NOTHING_SENT,
    error: '',
  }));
  let running: AbortController | null = null;

  /** Written at once: whatever ends the page, the job is found again. */
  const setJob = (cloudJobId: string | null): void => {
    film.setState({ cloudJobId, generateState: cloudJobId ? 'running' : 'idle' });
    void saving.begin();
  };

  /** The job came to nothing: the film that it was to replace is there again. */
  const giveUpJob = (left: 'idle' | 'error'): void => {
    const now = film.getState();
    // A second click on Cancel finds the finished film.
    if (!isOnItsWay(now)) return;
    if (now.lastFilm) firstRound.reset();
    film.setState({ cloudJobId: null, generateState: left, ...withLastFilm(now) });
    void saving.begin();
  };

  const fail = (error: string): void => {
    giveUpJob('error');
    state.setState({ error });
  };

  const showUpload = ({ phase, pct, ...progress }: UploadProgress): void => {
    const { uploadedBytes = 0, totalBytes = 0, fileIndex = 0, filesTotal = 0 } = progress;
    const sent = { uploadedBytes, totalBytes, fileIndex, filesTotal };
    if (phase === 'uploaded')
      state.setState({ ...sent, phase: 'analysis', stage: 'Analyzing', pct: 100 });
    if (phase === 'upload')
      state.setState((shown) => ({
        ...sent,
        phase,
        stage: 'Uploading',
        pct: Math.max(shown.pct, Math.min(99, pct)),
      }));
  };

  const upload = async (signal: AbortSignal): Promise<void> => {
    await sendFilm(parts, {
      signal,
      onStage: (stage) => {
        if (!signal.aborted) state.setState({ stage });
      },
      // What breaks off the upload must find its job.
      onJobCreated: (id) => {
        if (signal.aborted) void cancelCloudJob(id, BY_CUSTOMER);
        else setJob(id);
      },
      onProgress: (progress) => {
        if (!signal.aborted) showUpload(progress);
      },
    });
    state.setState({ phase: 'analysis', stage: 'Analyzing' });
  };

  /** Fails once an upload was given up, also when that still waits for an answer from outside. */
  const givenUp = async (own: AbortController): Promise<void> => {
    await new Promise((abort) => own.signal.addEventListener('abort', abort, { once: true }));
    // Nobody waits to hear why a cancelled one ended.
    if (running === own) await pause(LAST_WORDS_MS);
    throwIfAborted(own.signal);
  };

  const generate = async (): Promise<void> => {
    const { cloudJobId, review } = film.getState();
    if (running || cloudJobId || review) return;
    if (!isAuthenticated()) {
      state.setState({
        requested: false,
        error: 'Sign in first — then press Generate again.',
      });
      return;
    }
    const own = new AbortController();
    running = own;
    state.setState({
      requested: true,
      phase: 'upload',
      stage: 'Uploading',
      pct: 0,
      ...NOTHING_SENT,
      error: '',
    });
    film.setState({ generateState: 'running' });
    try {
      await noteUpload(Promise.race([upload(own.signal), givenUp(own)]), own.signal);
    } catch (error) {
      if (running === own)
        fail(isAbort(error) ? (own.signal.reason ?? '') : describeUploadError(error));
    } finally {
      if (running === own) {
        running = null;
        state.setState({ requested: false });
      }
    }
  };

  const followJob = (): (() => void) => {
    let stop = () => {};
    let watched: string | null = null;
    const look = ({ cloudJobId, review }: FlowState): void => {
      const wanted = review ? null : cloudJobId;
      if (wanted === watched) return;
      stop();
      watched = wanted;
      stop = wanted
        ? watchJob(wanted, {
            onProgress: (progress) => {
              // While the files go up from here, their own numbers say more.
              if (!running) state.setState(progress);
            },
            prepare: (review) => readBoard({ review, cloudJobId: wanted }),
            onReview: (review) => {
              const { songs, sections, files, made: noted } = film.getState();
              // Until the upload is answered, the film before it is still the one that was noted.
              const made = (running ? null : noted) ?? {
                ...{ songs, sections, files },
                speech: documentary.asked(),
              };
              firstRound.begin();
              film.setState({
                ...{ review, made },
                preflightContract: review.song_contract ?? null,
                boardPlanInput: planInputSignature(made.songs, made.sections),
                generateState: 'running',
              });
              showFilm();
            },
            isUploading: () => running !== null,
            onEnd: (error) => {
              // An upload that failed ends its job itself, and knows better why.
              if (running) running.abort(error);
              else fail(error);
            },
          })
        : () => {};
    };
    look(film.getState());
    const unsubscribe = film.subscribe(look);
    return () => {
      unsubscribe();
      stop();
    };
  };

  const leave: Run['leave'] = (audit = { origin: 'flow_closed', reasonCode: 'flow_closed' }) => {
    const { cloudJobId } = film.getState();
    if (!running) return;
    if (cloudJobId) void cancelCloudJob(cloudJobId, audit);
    running.abort();
    // The film keeps its job: whoever opens it again hears what became of it.
    running = null;
  };

  return {
    state,
    generate,

    cancel: async ({ isTrusted }) => {
      const { cloudJobId } = film.getState();
      running?.abort();
      running = null;
      giveUpJob('idle');
      state.setState({
        requested: false,
        phase: 'upload',
        stage: '',
        pct: 1,
        ...NOTHING_SENT,
        error: '',
      });
      if (cloudJobId) await cancelCloudJob(cloudJobId, { ...BY_CUSTOMER, eventTrusted: isTrusted });
    },

    dismiss: () => {
      if (film.getState().lastFilm) giveUpJob('idle');
      state.setState({ error: '' });
    },

    leave,
    isSending: () => running !== null,

    follow: () => {
      let stop = followJob();
      let returned: ReturnType<typeof setTimeout> | undefined;
      const unload = ({ isTrusted }: BeforeUnloadEvent) => {
        // The next page is to hear how the job ended: this one could only note it, and say nothing.
        stop();
        clearTimeout(returned);
        returned = setTimeout(() => {
          stop = followJob();
        }, STAYED_MS);
        leave({
          origin: 'window_unload',
          eventTrusted: isTrusted,
          reasonCode: 'renderer_beforeunload',
        });
      };
      window.addEventListener('beforeunload', unload);
      return () => {
        window.removeEventListener('beforeunload', unload);
        clearTimeout(returned);
        stop();
        leave();
      };
    },
  };
};

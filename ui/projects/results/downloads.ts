import { createStore, type StoreApi } from 'zustand/vanilla';
import { DISK_FULL, OWN_SOURCE, WRITE_PROTECTED } from '../../../common/bridge/deliveries.ts';
import { desktopBridge } from '../../bridge.ts';
import { addToast, WAY_BACK_MS } from '../../kit/toasts.tsx';
import type { CloudJob } from '../../service/jobs.ts';
import { fileManager } from '../../shared/file-manager.ts';
import { downloadJob, jobFilmName, type SavedFile } from '../jobs/job-actions.ts';
import { jobSources } from '../jobs/job-sources.ts';
import { hdOutputFor } from './hd-render.ts';
import { downloadWithLocalHd } from './local-ceremony.ts';
import { revealInFolder, type Shown } from './reveal.ts';

export interface DownloadPhase {
  phase: 'idle' | 'saving' | 'saved' | 'error';
  /** Of a film that this computer renders. */
  pct?: number;
  film?: Shown;
  error?: string;
}

/** How the films that one list saves are getting on. */
export interface Downloads {
  /** By the jobs' ids; a job without an entry is idle. */
  state: StoreApi<Record<string, DownloadPhase>>;
  save(job: CloudJob): Promise<void>;
  /** Saves a film under this key, however it is got. */
  take(film: { key: string; name: string }, ask: () => Promise<SavedFile>): Promise<void>;
  /** The list is left when the returned function is called: how they end is said elsewhere then. */
  show(): () => void;
  /** Shows ceremony films that render already, whoever asked for them. */
  follow(): () => void;
}

export const IDLE: DownloadPhase = { phase: 'idle' };

const SAVED_MS = 2500;

/** What broke off a download is told by the system, in words that no user reads. */
const reasonOf = (error = ''): string => {
  if (error.endsWith(OWN_SOURCE) || error === WRITE_PROTECTED) return error;
  return error === DISK_FULL || /ENOSPC|no space left/i.test(error)
    ? DISK_FULL
    : 'Check your connection and try again.';
};

/** Saves the best version of a film that there is: the HD film of this computer, else the service's. */
export const saveJobFilm = async (
  job: CloudJob,
  download = () => downloadJob(job),
): Promise<SavedFile> => {
  const hd = job.renderSpecUrl ? await hdOutputFor(job.jobId, job) : null;
  if (!hd?.exists) return download();
  const sources = await jobSources(job);
  const film = { moviePath: hd.outPath, suggestedName: jobFilmName(job), sources };
  const copied = await desktopBridge()
    ?.exportDraftMovie(film)
    .catch((error: Error) => ({ ok: false as const, error: error.message }));
  if (!copied?.ok) return { ok: false, error: copied?.error };
  return 'file' in copied ? { ok: true, path: copied.file } : { ok: false, cancelled: true };
};

export const createDownloads = (): Downloads => {
  const state = createStore<Record<string, DownloadPhase>>(() => ({}));

  let isShown = false;

  const put = (jobId: string, phase: DownloadPhase) => state.setState({ [jobId]: phase });

  const putWhileSaving = (jobId: string, phase: DownloadPhase): void => {
    if (state.getState()[jobId]?.phase === 'saving') put(jobId, phase);
  };

  const putForAMoment = (jobId: string, phase: DownloadPhase): void => {
    put(jobId, phase);
    setTimeout(() => {
      if (state.getState()[jobId] === phase) put(jobId, IDLE);
    }, SAVED_MS);
  };

  const take = async (
    { key, name }: { key: string; name: string },
    ask: () => Promise<SavedFile | null>,
  ): Promise<void> => {
    put(key, { phase: 'saving' });
    const saved = await ask();
    if (!saved) return;
    const { ok, path, error, cancelled } = saved;
    if (cancelled) return put(key, IDLE);
    if (ok && path) {
      putForAMoment(key, { phase: 'saved', film: path });
      if (!isShown)
        addToast({
          message: `“${name}” is saved.`,
          action: { label: `Show in ${fileManager()}`, onClick: () => revealInFolder(path) },
          durationMs: WAY_BACK_MS,
        });
      return;
    }
    console.error('[hupa-download] download failed:', error);
    const reason = reasonOf(error);
    // Until it is tried again: nobody looks on for as long as a film takes.
    put(key, { phase: 'error', error: `The film could not be saved. ${reason}` });
    const message = `“${name}” could not be saved. ${reason}`;
    if (!isShown) addToast({ message, type: 'error', durationMs: Infinity });
  };

  const save = async (job: CloudJob): Promise<void> => {
    const { jobId, name, resultUrl } = job;
    if (!resultUrl) return;
    await take({ key: jobId, name }, async () => {
      const rendered = await downloadWithLocalHd(job, (pct) =>
        putWhileSaving(jobId, { phase: 'saving', pct }),
      ).catch(() => null);
      // The row goes on with the news of that render.
      if (rendered === 'attached') return null;
      if (rendered) return rendered;
      put(jobId, { phase: 'saving' });
      return saveJobFilm(job);
    });
  };

  return {
    state,
    save,
    take,
    show: () => {
      isShown = true;
      return () => {
        isShown = false;
      };
    },
    follow: () => {
      let isFollowing = true;
      const bridge = desktopBridge();
      bridge
        ?.zazeHdStatus()
        .then(({ active, jobId, pct }) => {
          if (isFollowing && active && jobId) put(jobId, { phase: 'saving', pct: pct || 0 });
        })
        .catch(() => {});
      const stopHearing = bridge?.onZazeHdProgress(({ jobId, phase, pct = 0, outPath }) => {
        if (!jobId) return;
        if (phase === 'cancelled') putWhileSaving(jobId, IDLE);
        else if (phase === 'done') {
          const film = outPath ? { path: outPath, madeFor: [jobId] } : undefined;
          putWhileSaving(jobId, { phase: 'saved', film });
        } else putWhileSaving(jobId, { phase: 'saving', pct });
      });
      return () => {
        isFollowing = false;
        stopHearing?.();
      };
    },
  };
};

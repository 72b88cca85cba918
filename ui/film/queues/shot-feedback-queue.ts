/*
 * Keeps one waiting job for each pair, an upload or a revoke, and sends it. Queueing stores the
 * job and aborts what runs for the pair, but sends nothing: a sync call must follow. The job
 * leaves the list once it is done or hopeless. Running requests are known in memory alone, so
 * after a restart the stored list decides what is sent.
 */
import { errorCode } from '../../../common/coded-error.ts';
import { uploadShotFeedbackPair } from '../../projects/uploads/shot-feedback-pair.ts';
import { isAbort } from '../../projects/uploads/upload-errors.ts';
import { revokeShotFeedbackPair } from '../../service/feedback.ts';
import { isRefusedForGood, type PendingList } from './pending-list.ts';

/** A shot that was marked as not good, with a good one: two clips that the service learns from. */
interface TrainingPair {
  jobId: string;
  pairId: string;
}

export interface PairMetadata {
  feedbackKey: string;
  projectName: string;
  sectionId: string;
  sectionName: string;
}

interface PairClips {
  badPath: string;
  goodPath: string;
  metadata: PairMetadata;
}

interface Queued {
  id: string;
  pairKey: string;
}

export type ShotFeedbackJob = Queued &
  TrainingPair &
  (({ operation: 'upload' } & PairClips) | { operation: 'revoke' });

/** Of all that is asked for a pair, the last counts: what runs for it is given up. */
export interface ShotFeedbackQueue {
  queueShotFeedbackUpload(pair: TrainingPair & PairClips): ShotFeedbackJob;
  queueShotFeedbackRevoke(pair: TrainingPair): ShotFeedbackJob;
  findPendingShotFeedback(pairKey: string): ShotFeedbackJob | null;
  /** Rejects when the service did not take it; it stays unless it was refused for good. */
  syncShotFeedbackPair(job: ShotFeedbackJob): Promise<void>;
  resendPendingShotFeedback(): void;
}

/**
 * These codes end a job just as a refusal by the service does; after other failures it stays in
 * the list.
 */
const LOST = ['file_not_found', 'forbidden', 'source_unreadable'];

const wasGivenUp = (error: unknown): boolean => isAbort(error) || errorCode(error) === 'aborted';

const isHopeless = (error: unknown): boolean =>
  isRefusedForGood(error) || LOST.includes(errorCode(error) ?? '');

export const createShotFeedbackQueue = (list: PendingList<ShotFeedbackJob>): ShotFeedbackQueue => {
  /** By their pairs. */
  const pendingPairRequests = new Map<string, { id: string; request: AbortController }>();

  const findPendingShotFeedback = (pairKey: string): ShotFeedbackJob | null =>
    list.read().find((job) => job.pairKey === pairKey) ?? null;

  const dropPendingShotFeedback = ({ id }: ShotFeedbackJob): void =>
    list.write(list.read().filter((job) => job.id !== id));

  const named = ({ jobId, pairId }: TrainingPair, operation: 'upload' | 'revoke'): Queued => {
    const pairKey = `${jobId}:${pairId}`;
    // Padding keeps the length at six: 0.5 is 0.i in base 36, which gives i00000.
    const random = Math.random().toString(36).slice(2, 8).padEnd(6, '0');
    return { pairKey, id: `${pairKey}:${operation}:${Date.now()}:${random}` };
  };

  const enqueue = (job: ShotFeedbackJob): ShotFeedbackJob => {
    pendingPairRequests.get(job.pairKey)?.request.abort();
    // The old entry goes by its pair, not its id, so an upload and a revoke never wait together.
    list.write([...list.read().filter(({ pairKey }) => pairKey !== job.pairKey), job]);
    return job;
  };

  const send = (job: ShotFeedbackJob, signal: AbortSignal): Promise<unknown> =>
    job.operation === 'revoke'
      ? revokeShotFeedbackPair(job.jobId, job.pairId, signal)
      : uploadShotFeedbackPair({ ...job, signal });

  const syncShotFeedbackPair = async (job: ShotFeedbackJob): Promise<void> => {
    const { jobId, pairId, pairKey, id } = job;
    // A job that was replaced or already done is no longer the stored one, and must not be sent.
    if (!jobId || !pairId || !pairKey || findPendingShotFeedback(pairKey)?.id !== id) return;
    if (pendingPairRequests.get(pairKey)?.id === id) return;
    const own = { id, request: new AbortController() };
    pendingPairRequests.set(pairKey, own);
    try {
      await send(job, own.request.signal);
    } catch (error) {
      // A newer job has usually taken this one's place already, so there is nothing to drop.
      if (wasGivenUp(error)) return;
      if (isHopeless(error)) dropPendingShotFeedback(job);
      throw error;
    } finally {
      // A newer job may have put its own request here; deleting that would leave it impossible to
      // abort.
      if (pendingPairRequests.get(pairKey) === own) pendingPairRequests.delete(pairKey);
    }
    dropPendingShotFeedback(job);
    // A job queued too late to abort this request has another id, so the drop above spares it and
    // it is sent now.
    const newer = findPendingShotFeedback(pairKey);
    if (newer) syncShotFeedbackPair(newer).catch(() => {});
  };

  return {
    queueShotFeedbackUpload: (pair) =>
      enqueue({ ...pair, ...named(pair, 'upload'), operation: 'upload' }),
    queueShotFeedbackRevoke: (pair) =>
      enqueue({ ...pair, ...named(pair, 'revoke'), operation: 'revoke' }),
    findPendingShotFeedback,
    syncShotFeedbackPair,
    resendPendingShotFeedback: () => {
      for (const job of list.read()) syncShotFeedbackPair(job).catch(() => {});
    },
  };
};

import { saveVeloranBoardFeedback } from '../../service/feedback.ts';
import { fnv1aHash } from '../../shared/fnv1a-hash.ts';
import { isRefusedForGood, type PendingList } from './pending-list.ts';

/** A film's order and changes as a whole: a draft while it is edited, accepted once it is built. */
interface FeedbackPayload {
  accepted: boolean;
}

export interface PendingFeedback {
  id: string;
  jobId: string;
  payload: FeedbackPayload;
}

export interface FeedbackQueue {
  readPendingFeedback(): PendingFeedback[];
  /** Takes the place of the film's drafts; answers the entry's id. */
  queuePendingFeedback(jobId: string, payload: FeedbackPayload): string;
  /** Rejects when the service did not take it; it stays unless it was refused for good. */
  sendPendingFeedback(entry: PendingFeedback): Promise<void>;
}

export const createFeedbackQueue = (list: PendingList<PendingFeedback>): FeedbackQueue => {
  const sending = new Map<string, Promise<void>>();

  const dropPendingFeedback = (id: string): void => {
    const entries = list.read();
    const rest = entries.filter((entry) => entry.id !== id);
    if (rest.length < entries.length) list.write(rest);
  };

  const send = async ({ id, jobId, payload }: PendingFeedback): Promise<void> => {
    try {
      await saveVeloranBoardFeedback(jobId, payload);
      dropPendingFeedback(id);
    } catch (error) {
      if (isRefusedForGood(error)) dropPendingFeedback(id);
      throw error;
    } finally {
      sending.delete(id);
    }
  };

  return {
    readPendingFeedback: list.read,

    queuePendingFeedback: (jobId, payload) => {
      const drafts = `${jobId}:draft:`;
      const id = `${payload.accepted ? `${jobId}:accepted:` : drafts}${fnv1aHash(payload)}`;
      const others = list
        .read()
        .filter((entry) => entry.id !== id && !String(entry.id).startsWith(drafts));
      list.write([...others, { id, jobId, payload }]);
      return id;
    },

    /** Who asks while it is on its way waits for the same answer: nothing is sent twice. */
    sendPendingFeedback: (entry) => {
      const running = sending.get(entry.id) ?? send(entry);
      sending.set(entry.id, running);
      return running;
    },
  };
};

/*
 * Hands in a revision and asks about it until it is done, has failed or an hour is over. A
 * question that goes unanswered only costs one turn, while a refusal that cannot change ends the
 * wait with its error.
 */
import { type ApiError, request } from '../../service/request.ts';
import { pause } from '../../shared/pause.ts';
import { createWaitingTime } from '../../shared/waiting-time.ts';
import type { Revision, RevisionRequest } from '../model/revisions.ts';

interface RevisionJob {
  status: string;
  result?: Revision;
  message?: string;
}

const ASK_EVERY_MS = 4000;
const ANSWER_WITHIN_MS = 20_000;
const LONGEST_WAIT_MS = 60 * 60_000;
/** After these there is nothing to wait for. */
const FINAL = [401, 403, 404, 409, 422];

const ask = async (id: string): Promise<RevisionJob | null> => {
  try {
    return await request<RevisionJob>(`/veloran/revisions/${encodeURIComponent(id)}`, {
      signal: AbortSignal.timeout(ANSWER_WITHIN_MS),
    });
  } catch (error) {
    // An error without a status, such as a lost connection or a timeout, counts as 0 and is asked
    // again like a 503.
    if (FINAL.includes((error as Partial<ApiError>).status ?? 0)) throw error;
    return null;
  }
};

/**
 * The same wishes for the same round go on where they were, also after a restart. The signal ends
 * the wait, not the revision.
 */
export const submitRoundRevision = async (
  wishes: RevisionRequest,
  onAccepted: (id: string) => void,
  signal?: AbortSignal,
): Promise<Revision> => {
  const { id } = await request<{ id: string }>('/veloran/revisions', {
    method: 'POST',
    body: wishes,
  });
  onAccepted(id);
  const waiting = createWaitingTime(LONGEST_WAIT_MS);
  while (!waiting.isOver()) {
    const job = await ask(id);
    // Looked at only after an answer, so leaving takes effect with the next one, before its result
    // can be returned.
    signal?.throwIfAborted();
    if (job?.status === 'done' && job.result) return job.result;
    if (job?.status === 'failed')
      throw new Error(job.message || 'Changes could not be prepared. Your round is unchanged.');
    await pause(ASK_EVERY_MS);
  }
  throw new Error(
    'Changes are still being prepared. Your round is unchanged. Try Generate again to resume.',
  );
};

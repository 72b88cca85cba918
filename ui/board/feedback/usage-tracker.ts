/*
 * Turns what happens in one board session into numbered events, adds them to the queue it is
 * given, and decides when that queue is sent. A tracked event either sends at once or restarts a
 * timer. The sequence number and the start time belong to the session, while pending events live
 * in the queue and so can outlast it. Without a job nothing is written or sent.
 */
import { sanitizeUsageDetails } from '../../film/model/usage-details.ts';
import type { UsageQueue } from '../../film/queues/usage-queue.ts';
import { prefixedId } from '../../shared/prefixed-id.ts';

/** Writes down what happens on one film's board, and sends it in batches. */
export interface UsageTracker {
  sessionId: string;
  track(name: string, details?: object, round?: number | null): void;
  flush(): Promise<void>;
  /** The session's last event says how long it lasted. */
  dispose(): void;
}

interface Parts {
  jobId: string | null;
  projectId: string;
  getStep: () => string;
  getRoundCount: () => number;
  queue: UsageQueue;
}

const SEND_AT = 20;
const SEND_AFTER_MS = 5000;
const LONGEST_NAME = 80;
const LONGEST_STEP = 40;

/**
 * Each run of other characters becomes one underscore: 'Round PLAY !' turns into 'round_play_'.
 */
const eventName = (name: string): string =>
  name
    .toLowerCase()
    .replace(/[^a-z0-9_.-]+/g, '_')
    .slice(0, LONGEST_NAME) || 'unknown';

/**
 * Null stays apart from round 0; a negative round, or one that is no number, becomes 0.
 */
const roundNumber = (round: number | null | undefined): number | null =>
  round === null || round === undefined ? null : Math.max(0, Number(round) || 0);

export const createBoardUsageTracker = (parts: Parts): UsageTracker => {
  const { jobId, projectId, getStep, getRoundCount, queue } = parts;
  const sessionId = prefixedId('session');
  const startedAt = Date.now();
  let sequence = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const flush = async (): Promise<void> => {
    if (jobId) await queue.sendPendingUsage(jobId);
  };

  const track: UsageTracker['track'] = (name, details = {}, round = null) => {
    if (!jobId) return;
    const at = Date.now();
    sequence += 1;
    // Read afresh for each event, since a send may have emptied the queue in between.
    const events = [
      ...queue.readPendingUsage(),
      {
        jobId,
        projectId,
        sessionId,
        eventId: prefixedId('event'),
        name: eventName(name),
        at,
        sequence,
        elapsedMs: Math.max(0, at - startedAt),
        step: getStep().slice(0, LONGEST_STEP),
        round: roundNumber(round),
        details: sanitizeUsageDetails({ roundCount: getRoundCount(), ...details }),
      },
    ];
    queue.writePendingUsage(events);
    clearTimeout(timer);
    // Pending events of other jobs do not count towards the twenty, as a flush asks for this job
    // alone.
    if (events.filter((event) => event.jobId === jobId).length >= SEND_AT) void flush();
    else timer = setTimeout(flush, SEND_AFTER_MS);
  };

  return {
    sessionId,
    track,
    flush,
    dispose: () => {
      // Tracking may set a new timer, so the timer is cleared after it; the other way round, one
      // would still fire after the session's end.
      track('board_session_end', { durationMs: Date.now() - startedAt });
      clearTimeout(timer);
      void flush();
    },
  };
};

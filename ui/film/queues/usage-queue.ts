import { saveVeloranBoardUsage } from '../../service/feedback.ts';
import type { UsageDetail } from '../model/usage-details.ts';
import type { PendingList } from './pending-list.ts';

/** Something that was clicked, seen or done on a film's board. */
export interface BoardUsageEvent {
  jobId: string;
  projectId: string;
  sessionId: string;
  eventId: string;
  name: string;
  /** Milliseconds since the epoch. */
  at: number;
  /** 1, 2, 3 ... within its session. */
  sequence: number;
  elapsedMs: number;
  step: string;
  round: number | null;
  details: UsageDetail;
}

/** Many events in one call. */
export interface BoardUsageBatch {
  schemaVersion: 1;
  batchId: string;
  sessionId: string;
  projectId: string;
  appVersion: 'desktop';
  platform: string;
  sentAt: number;
  events: Omit<BoardUsageEvent, 'jobId' | 'projectId' | 'sessionId'>[];
}

export interface UsageQueue {
  readPendingUsage(): BoardUsageEvent[];
  writePendingUsage(events: BoardUsageEvent[]): void;
  /** The oldest events of a film; they stay until the service has taken them. */
  sendPendingUsage(jobId: string): Promise<void>;
}

const MOST_IN_BATCH = 200;
const LONGEST_BATCH_ID = 120;

const batchOf = (events: BoardUsageEvent[]): BoardUsageBatch | null => {
  const [first, last] = [events[0], events.at(-1)];
  if (!first || !last) return null;
  return {
    schemaVersion: 1,
    batchId: `batch_${first.eventId}_${last.eventId}`.slice(0, LONGEST_BATCH_ID),
    sessionId: first.sessionId,
    projectId: first.projectId,
    appVersion: 'desktop',
    platform: navigator.platform ?? '',
    sentAt: Date.now(),
    events: events.map(({ jobId, projectId, sessionId, ...event }) => event),
  };
};

export const createUsageQueue = (list: PendingList<BoardUsageEvent>): UsageQueue => {
  /** Films whose events are on their way: a second call would send them again. */
  const sending = new Set<string>();
  return {
    readPendingUsage: list.read,
    writePendingUsage: list.write,

    sendPendingUsage: async (jobId) => {
      const events = list
        .read()
        .filter((event) => event.jobId === jobId)
        .slice(0, MOST_IN_BATCH);
      const batch = batchOf(events);
      if (!batch || sending.has(jobId)) return;
      sending.add(jobId);
      try {
        await saveVeloranBoardUsage(jobId, batch);
        const sent = new Set(events.map(({ eventId }) => eventId));
        list.write(list.read().filter(({ eventId }) => !sent.has(eventId)));
      } catch {
        // They go with the next batch.
      } finally {
        sending.delete(jobId);
      }
    },
  };
};

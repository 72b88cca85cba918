import { createKeeper } from '../../projects/storage/kept-value.ts';
import type { ProjectStorage } from '../../projects/storage/project-storage.ts';
import { createFeedbackQueue, type FeedbackQueue } from './feedback-queue.ts';
import { createPendingList } from './pending-list.ts';
import { createShotFeedbackQueue, type ShotFeedbackQueue } from './shot-feedback-queue.ts';
import { createUsageQueue, type UsageQueue } from './usage-queue.ts';

/** What the service is told of the boards, kept until it has arrived there. */
export interface Queues {
  feedback: FeedbackQueue;
  shots: ShotFeedbackQueue;
  usage: UsageQueue;
  /** Until then the first call of each queue holds up the page. */
  load(): Promise<void>;
  /** Begins to write all of it. */
  begin(): void;
  /** Has written all of it when it returns. */
  flush(): void;
}

const createQueues = (storage: ProjectStorage, owner: string | null): Queues => {
  const { keep, load, begin, flush } = createKeeper(storage, owner);
  return {
    feedback: createFeedbackQueue(createPendingList(keep('tovix.veloran.pendingFeedback.v1'), 24)),
    shots: createShotFeedbackQueue(
      createPendingList(keep('tovix.veloran.pendingShotFeedback.v1'), 100),
    ),
    usage: createUsageQueue(createPendingList(keep('tovix.veloran.usage.pending.v1'), 1000)),
    load,
    begin,
    flush,
  };
};

const opened = new WeakMap<ProjectStorage, { owner: string | null; queues: Queues }>();

/** All films of the signed-in account share their queues: these have the same places. */
export const queuesOf = (storage: ProjectStorage, owner: string | null): Queues => {
  const last = opened.get(storage);
  if (last?.owner === owner) return last.queues;
  const queues = createQueues(storage, owner);
  opened.set(storage, { owner, queues });
  return queues;
};

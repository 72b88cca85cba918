import { parentPort, workerData } from 'node:worker_threads';
import type { ProjectDiskReply } from '../../common/projects/disk-store.ts';
import { createProjectDisk, type DiskQuestion, FAILED } from './project-disk.ts';

/** The stores' side of `openProjectDisk`. */

export interface DiskThreadStart {
  userData: string;
  /** Counts the answers. */
  answered: Int32Array;
}

const { userData, answered } = workerData as DiskThreadStart;
const answer = createProjectDisk(userData);

// What goes wrong after an answer must not end the thread with all that it knows.
process.on('uncaughtException', (error) => console.error('[project-store]', error));

/** Each question gets one: without it, the next one's would be taken for it. */
const replyTo = (question: DiskQuestion): string => {
  try {
    return JSON.stringify(answer(question));
  } catch (error) {
    console.error('[project-store]', error);
    return JSON.stringify({ ok: false, error: FAILED } satisfies ProjectDiskReply);
  }
};

parentPort?.on('message', (question: DiskQuestion) => {
  parentPort?.postMessage(replyTo(question));
  Atomics.add(answered, 0, 1);
  Atomics.notify(answered, 0);
});

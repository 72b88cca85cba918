import { parentPort, workerData } from 'node:worker_threads';
import { createProjectDisk, type DiskQuestion } from './project-disk.ts';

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

parentPort?.on('message', (question: DiskQuestion) => {
  parentPort?.postMessage(JSON.stringify(answer(question)));
  Atomics.add(answered, 0, 1);
  Atomics.notify(answered, 0);
});

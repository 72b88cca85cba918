import type { Worker } from 'node:worker_threads';
import type { ProjectDiskReply } from '../../common/projects/disk-store.ts';
import { startThread } from '../tools/start-thread.ts';
import { type DiskQuestion, FAILED } from './project-disk.ts';
import type { DiskThreadStart } from './project-disk-worker.ts';

/** Answers the reply's JSON. */
export type AskProjectDisk = (question: DiskQuestion) => Promise<string>;

/** So long may the last writes take when the application ends. */
const LAST_WRITES_MS = 15_000;

const GONE: ProjectDiskReply = { ok: false, error: FAILED };

/**
 * Opens the owners' stores, which work in a thread of their own: films of megabytes are read and
 * written there, and the back-end answers everybody else meanwhile.
 */
export const openProjectDisk = (
  userData: string,
  lastWritesMs = LAST_WRITES_MS,
): AskProjectDisk => {
  let thread: Worker | null = null;
  const waiting: ((reply: string) => void)[] = [];
  const answered = new Int32Array(new SharedArrayBuffer(4));
  let asked = 0;

  const start = (): Worker => {
    const workerData: DiskThreadStart = { userData, answered };
    const started = startThread('project-disk-worker', import.meta.url, { workerData });
    const end = (): void => {
      if (thread !== started) return;
      thread = null;
      asked = Atomics.load(answered, 0);
      for (const answer of waiting.splice(0)) answer(JSON.stringify(GONE));
    };
    started
      .on('message', (reply: string) => waiting.shift()?.(reply))
      .on('error', (error) => console.error('[project-store]', error))
      .on('exit', end)
      .unref();
    return started;
  };

  // What was asked for before the end is written: nobody asks for it again. Until then no next start
  // may read the stores, so this comes before the place of the one instance is given up.
  let isStuck = false;
  process.prependOnceListener('exit', () => {
    const latest = Date.now() + lastWritesMs;
    let done = Atomics.load(answered, 0);
    while (thread && done !== asked && Date.now() < latest) {
      Atomics.wait(answered, 0, done, latest - Date.now());
      done = Atomics.load(answered, 0);
    }
    isStuck = thread !== null && done !== asked;
  });
  // A thread that waits for a dead disk would hold the process for ever.
  process.once('exit', () => {
    if (isStuck) process.kill(process.pid, 'SIGKILL');
  });

  thread = start();
  return (question) =>
    new Promise((resolve) => {
      thread ??= start();
      waiting.push(resolve);
      asked += 1;
      thread.postMessage(question);
    });
};

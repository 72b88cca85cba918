/*
 * Lends a worker thread to one callback and turns its messages into promises. A question is queued
 * and posted; answers carry no number, so they are matched to questions by order alone.
 * Cancelling, an error of the worker, its exit and the end of the callback all lead to the same
 * ending, which rejects what still waits and stops the thread.
 */
import { startThread } from './start-thread.ts';
import type { SyncAnswer, SyncEngine, SyncQuestion } from './sync-worker.ts';

/** Asks the sync engine, which works in a thread of its own: an hour of sound takes it a while. */
export type SyncThread = <Name extends keyof SyncEngine>(
  name: Name,
  ...args: Parameters<SyncEngine[Name]>
) => Promise<ReturnType<SyncEngine[Name]>>;

interface Waiting {
  resolve: (result: never) => void;
  reject: (error: unknown) => void;
}

/** The thread ends with its use, at once when that is cancelled. */
export const withSyncThread = async <T>(
  signal: AbortSignal | undefined,
  use: (sync: SyncThread) => Promise<T>,
): Promise<T> => {
  signal?.throwIfAborted();
  const worker = startThread('sync-worker', import.meta.url);
  const waiting: Waiting[] = [];
  let ended: { reason: unknown } | null = null;
  const end = (reason: unknown) => {
    // The first reason stays: terminating the worker makes it exit, which calls this again with
    // another one.
    ended ??= { reason };
    for (const { reject } of waiting.splice(0)) reject(ended.reason);
    void worker.terminate();
  };
  const cancel = () => end(signal?.reason);
  signal?.addEventListener('abort', cancel, { once: true });
  worker
    .on('message', (answer: SyncAnswer) => {
      const asked = waiting.shift();
      if ('error' in answer) asked?.reject(new Error(answer.error));
      else asked?.resolve(answer.result as never);
    })
    .on('error', end)
    .on('exit', () => end(new Error('The sync engine ended before its answer')));
  const ask: SyncThread = (name, ...args) =>
    new Promise((resolve, reject) => {
      // A question put after the end would wait for ever, since nobody is left to answer or reject
      // it.
      if (ended) return reject(ended.reason);
      waiting.push({ resolve, reject });
      worker.postMessage({ name, args } satisfies SyncQuestion);
    });
  try {
    return await use(ask);
  } finally {
    signal?.removeEventListener('abort', cancel);
    end(new Error('The sync engine is no longer in use'));
  }
};

import { join } from 'node:path';
import { Worker, type WorkerOptions } from 'node:worker_threads';
import { run } from '../run.ts';

/**
 * Starts a program beside the caller's file, whose address is `caller`, in a thread of its own; the
 * build has each of them as a file.
 */
export const startThread = (name: string, caller: string, options: WorkerOptions = {}): Worker => {
  if (!caller.endsWith('.ts'))
    return new Worker(join(run.folders.application, `out/${name}.js`), options);
  // Node reads the sources of tests and tools only with the help of tsx.
  const source = JSON.stringify(new URL(`./${name}.ts`, caller).href);
  const start = `import('tsx/esm/api').then((tsx) => { tsx.register(); return import(${source}); })`;
  return new Worker(start, { ...options, eval: true });
};

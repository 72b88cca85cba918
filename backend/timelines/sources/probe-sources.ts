import { runJobs } from '../../tools/run-jobs.ts';
import { createSlots } from '../../tools/slots.ts';

const PARALLEL_PROBES = 4;

/** Reads each file once, a few at a time; the first that fails ends it. */
export const probeSources = async <T>(
  files: string[],
  probe: (file: string) => Promise<T>,
): Promise<Map<string, T>> => {
  const distinct = [...new Set(files)];
  const probes = distinct.map((file) => async () => [file, await probe(file)] as const);
  return new Map(await runJobs(createSlots(PARALLEL_PROBES), probes));
};

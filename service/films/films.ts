import type { MakeJob } from '../jobs/jobs.ts';
import { refuse } from '../requests/refusal.ts';
import type { Files } from '../storage/files.ts';
import { makeClassic } from './classic/classic.ts';
import { makeHighlights } from './highlights.ts';

/** Every kind of film this service makes, by the `mode` of a job's settings. */
export const createFilmMaker = (files: Files): MakeJob => {
  const makers = new Map<unknown, MakeJob>([
    ['veloran', makeHighlights(files)],
    [undefined, makeClassic(files)],
  ]);
  return (job, report, signal) => {
    const make = makers.get(job.settings.mode ?? undefined);
    if (!make)
      return refuse(422, 'The service on this machine does not make this kind of film yet.');
    return make(job, report, signal);
  };
};

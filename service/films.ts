/*
 * Makes no film: every job it is given rejects at once.
 */
import type { MakeJob } from './jobs.ts';

export const makeFilm: MakeJob = async () => {
  throw new Error('The local service does not make this kind of film.');
};

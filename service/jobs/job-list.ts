import { breathe } from '../work/breathe.ts';
import type { Job } from './job.ts';

/** What a job was created with, as its owner reads it; it never changes. */
export const givenOf = ({ settings, uploads }: Job) => ({
  settings,
  uploads: uploads.map(({ filename }) => ({ filename })),
});

/**
 * Writes jobs out as a JSON list. Clients ask for all of theirs every few seconds, and each may name
 * hundreds of clips: what was given is turned into text once.
 */
export const createJobList = (stateOf: (job: Job) => object) => {
  const texts = new WeakMap<Job['settings'], Buffer>();

  const givenText = async (job: Job): Promise<Buffer> => {
    const known = texts.get(job.settings);
    if (known) return known;
    await breathe();
    const text = Buffer.from(JSON.stringify(givenOf(job)).slice(1));
    texts.set(job.settings, text);
    return text;
  };

  return async (jobs: Job[]): Promise<Buffer> => {
    const pieces: Buffer[] = [];
    for (const job of jobs) {
      // One record from two texts: the first loses its closing brace, the second its opening one.
      const state = JSON.stringify(stateOf(job)).slice(0, -1);
      pieces.push(Buffer.from(`${pieces.length > 0 ? ',' : '['}${state},`), await givenText(job));
    }
    return Buffer.concat([...pieces, Buffer.from(pieces.length > 0 ? ']' : '[]')]);
  };
};

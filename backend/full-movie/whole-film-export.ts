import type { ChildProcess } from 'node:child_process';
import type { Feature } from '../channels.ts';

/** The one export of a whole film that may run at a time. */
export const wholeFilmExport: { process: ChildProcess | null } = { process: null };

export const wholeFilmExportChannels: Feature = () => ({
  'full-movie-export-cancel': () => {
    wholeFilmExport.process?.kill('SIGKILL');
    return { ok: true };
  },
});

import { existsSync } from 'node:fs';
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { errorMessage } from '../../common/coded-error.ts';
import { push } from '../application.ts';
import type { Feature } from '../channels.ts';
import { askForFilm } from '../deliveries/film-target.ts';
import { clearKilledWork } from '../files/publish.ts';
import { joinChapters } from './join-chapters.ts';

/** Ends the export that was begun last. */
let latest = new AbortController();

/** A killed export leaves half a film in its user's own folder: the next start takes it away. */
const keepTrack = (note: string) => {
  const clear = async (): Promise<void> => {
    const folder = await readFile(note, 'utf8').catch(() => null);
    // Its drive may come back.
    if (folder === null || !existsSync(folder)) return;
    await clearKilledWork(folder);
    await rm(note, { force: true });
  };
  const cleared = clear().catch(() => {});
  return {
    begin: async (target: string) => {
      await cleared;
      await mkdir(dirname(note), { recursive: true });
      await writeFile(note, dirname(target));
    },
    end: () => rm(note, { force: true }),
  };
};

export const wholeFilmExportChannels: Feature = (app) => {
  const { desktop, folders } = app;
  const killed = keepTrack(join(folders.userData, 'full-movie-export.txt'));
  return {
    'full-movie-export': async (
      { page },
      { films, sources = [], suggestedName = 'Tovix Full Movie' },
    ) => {
      if (films.length === 0) return { ok: false, error: 'No finished chapter film to export' };
      if (!films.every(({ path }) => path && existsSync(path)))
        return { ok: false, error: 'Connect the drive with all selected chapter films.' };
      const cancel = new AbortController();
      latest = cancel;
      const name = suggestedName.replace(/[/:*?"<>|]/g, '-');
      let isBegun = false;
      let told = 0;
      const tell = (pct: number) => {
        if (pct <= told) return;
        told = pct;
        push(page, 'full-movie-export-progress', { pct });
      };
      const dialog = {
        title: 'Export full movie',
        defaultPath: join(folders.desktop, `${name}.mp4`),
        filter: { name: 'Video', extensions: ['mp4'] },
      };
      const made = [...films.map(({ path }) => path), ...sources];
      try {
        const target = await askForFilm(app, { ...dialog, sources: made });
        if (!target) return { ok: true, canceled: true };
        isBegun = true;
        await killed.begin(target);
        await joinChapters(films, {
          ...{ target, signal: cancel.signal },
          onProgress: (fraction) => tell(Math.min(99, Math.round(100 * fraction))),
        });
        tell(100);
        // The film is there, whether or not the system can show it.
        await desktop.revealPath(target).catch(() => {});
        return { ok: true, file: target };
      } catch (error) {
        return { ok: false, error: cancel.signal.aborted ? 'Export cancelled' : lastLine(error) };
      } finally {
        // A dialog that was closed has begun nothing.
        if (isBegun && latest === cancel) await killed.end();
      }
    },
    'full-movie-export-cancel': () => {
      latest.abort();
      return { ok: true };
    },
  };
};

/** FFmpeg tells the cause last. */
const lastLine = (error: unknown): string => errorMessage(error).trim().split('\n').at(-1) ?? '';

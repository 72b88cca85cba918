/*
 * Saves a copy of a finished film where the user wants it. The source is checked before the dialog
 * opens, the copy is published and noted so that it can be found again, and only then shown.
 */
import { constants } from 'node:fs';
import { copyFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import type { FilmCopyRequest, FilmCopyResult } from '../../common/bridge/deliveries.ts';
import type { Application } from '../application.ts';
import { sizeOf } from '../files/size-of.ts';
import { askForFilm } from './film-target.ts';
import { fileName } from './free-names.ts';
import { publishFilm } from './publish-film.ts';
import { noteFilm } from './written-films.ts';

/** Copies a finished film to a place that the user chooses. */
export const copyFilm = async (
  app: Application,
  { moviePath, sources = [], suggestedName = 'Tovix Film' }: FilmCopyRequest,
): Promise<FilmCopyResult> => {
  // A missing path and an empty file are both no film.
  if (!moviePath || (await sizeOf(moviePath)) === 0)
    return { ok: false, error: 'Movie file not found' };
  const ending = extname(moviePath) || '.mp4';
  const name = fileName(suggestedName);
  // The film itself is among the sources, so it cannot be chosen as its own target.
  const chosen = await askForFilm(app, {
    title: 'Export film',
    defaultPath: join(app.folders.desktop, name + ending),
    filter: { name: 'Video', extensions: [ending.slice(1)] },
    sources: [moviePath, ...sources],
  });
  if (!chosen) return { ok: true, canceled: true };
  // Clones the file where the drive can, and copies it otherwise.
  const { path: file } = await publishFilm(app.folders, chosen, (work) =>
    copyFile(moviePath, work, constants.COPYFILE_FICLONE),
  );
  await noteFilm(app.folders, file);
  // The copy is there, whether or not the system can show it.
  await app.desktop.revealPath(file).catch(() => {});
  return { ok: true, file };
};

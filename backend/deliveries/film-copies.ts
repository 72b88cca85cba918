import { constants } from 'node:fs';
import { copyFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import type { FilmCopyRequest, FilmCopyResult } from '../../common/bridge/deliveries.ts';
import type { Application } from '../application.ts';
import { publishFile } from '../files/publish.ts';
import { sizeOf } from '../files/size-of.ts';

/** Copies a finished film to a place that the user chooses. */
export const copyFilm = async (
  { dialogs, desktop, folders }: Application,
  { moviePath, suggestedName = 'Tovix Film' }: FilmCopyRequest,
): Promise<FilmCopyResult> => {
  if (!moviePath || (await sizeOf(moviePath)) === 0)
    return { ok: false, error: 'Movie file not found' };
  const ending = extname(moviePath) || '.mp4';
  const name = suggestedName.replace(/[/:*?"<>|]/g, '-');
  const file = await dialogs.save({
    title: 'Export film',
    defaultPath: join(folders.desktop, name + ending),
    filters: [{ name: 'Video', extensions: [ending.slice(1)] }],
  });
  if (!file) return { ok: true, canceled: true };
  await publishFile(file, (work) => copyFile(moviePath, work, constants.COPYFILE_FICLONE));
  // The copy is there, whether or not the system can show it.
  await desktop.revealPath(file).catch(() => {});
  return { ok: true, file };
};

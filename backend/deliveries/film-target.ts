import { existsSync } from 'node:fs';
import { realpath, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import { OWN_SOURCE, WRITE_PROTECTED } from '../../common/bridge/deliveries.ts';
import { errorCode } from '../../common/coded-error.ts';
import type { FileFilter, SaveDialog } from '../../shell/types.ts';
import type { Application } from '../application.ts';
import { withWorkFile, workPath } from '../files/publish.ts';
import { firstFree } from './free-names.ts';

/** Where a film is saved to which its user gives a place. */

/** A drive that never answers holds nothing that was just found elsewhere. */
const LONGEST_LOOK_MS = 10_000;

/** What tells a file from all others, whatever a path calls it; nothing where there is none. */
const namesOf = (path: string): Promise<string[]> =>
  new Promise((resolve) => {
    const giveUp = setTimeout(resolve, LONGEST_LOOK_MS, []);
    Promise.all([stat(path, { bigint: true }), realpath(path)])
      // Some drives number their files anew at every look.
      .then(([{ dev, ino }, place]) => resolve([`${dev}:${ino}`, place]))
      .catch(() => resolve([]))
      .finally(() => clearTimeout(giveUp));
  });

/** Throws when the target is one of the files that the film is made of. */
export const assertNoSource = async (target: string, sources: string[]): Promise<void> => {
  const own = await namesOf(target);
  if (own.length === 0) return;
  const names = await Promise.all([...new Set(sources)].map(namesOf));
  if (names.flat().some((name) => own.includes(name)))
    throw new Error(`“${basename(target)}” ${OWN_SOURCE}`);
};

const REFUSALS = new Set(['EACCES', 'EPERM', 'EROFS']);

/**
 * Whoever chose a folder that takes no files hears it at once, not when a film of hours is made. What is
 * written for that has no film's ending: programs that look out for films there leave it alone.
 */
const assertWritable = async (target: string): Promise<void> => {
  const work = workPath(join(dirname(target), 'trial'));
  const refusal = await withWorkFile(work, () => writeFile(work, '')).catch(errorCode);
  if (REFUSALS.has(refusal ?? '')) throw new Error(WRITE_PROTECTED);
};

interface FilmDialog extends Omit<SaveDialog, 'filters'> {
  /** With what its name may end; the first of them is added where its user gives none. */
  filter: FileFilter;
  /** All files that it is made of, of which it must replace none. */
  sources: string[];
}

/** Null when the user cancelled. */
export const askForFilm = async (
  { dialogs }: Pick<Application, 'dialogs'>,
  { filter, sources, ...dialog }: FilmDialog,
): Promise<string | null> => {
  const chosen = await dialogs.save({ ...dialog, filters: [filter] });
  if (!chosen) return null;
  const ending = extname(chosen).slice(1).toLowerCase();
  const isNamed = filter.extensions.some((one) => one.toLowerCase() === ending);
  // Whether a film may be replaced was asked of the name as it was typed.
  const target = isNamed ? chosen : firstFree(`${chosen}.${filter.extensions[0]}`, existsSync);
  await assertNoSource(target, sources);
  await assertWritable(target);
  return target;
};

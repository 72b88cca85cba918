import type { FootageFile } from '../../../common/films/footage.ts';
import type { DraftRound } from '../../../common/films/rounds.ts';
import { baseName } from '../../shared/base-name.ts';
import type { BoardFile } from './board-source.ts';

const isAbsolute = (path: string): boolean => /^(?:\/|[a-z]:[\\/])/i.test(path);

/**
 * The footage with all that saved rounds were cut from. A name of the cloud job stays with the file
 * that a round used, also when another file of that name came into the project since.
 */
export const filesFromRoundPicks = (
  files: BoardFile[],
  rounds: Pick<DraftRound, 'picks'>[],
  footage: FootageFile[],
): BoardFile[] => {
  const paths = new Map<string, Set<string>>();
  for (const { name, file } of rounds.flatMap(({ picks }) => picks ?? []))
    if (name && isAbsolute(file)) paths.set(name, (paths.get(name) ?? new Set()).add(file));
  for (const { cloudName = '', path } of footage)
    if (path && paths.has(cloudName)) paths.set(cloudName, new Set([path]));

  const byPath = new Map(files.map((file) => [file.path, file]));
  const used = [...paths].map(([cloudName, [path = '', ...others]]): BoardFile => {
    if (others.length > 0) return { name: cloudName, cloudName, path: '', sourceUnavailable: true };
    const file = byPath.get(path);
    return { ...file, path, name: file?.name || baseName(path), cloudName };
  });
  return [...files.filter(({ cloudName }) => !paths.has(cloudName)), ...used];
};

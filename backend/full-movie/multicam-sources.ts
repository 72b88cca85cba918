import { basename as baseOf } from 'node:path/posix';

/** The local files of a cut, which names them as the service does. */
export interface MulticamSources {
  localFiles: string[];
  /** From a source's name at the service to its path. */
  aliases?: Record<string, string>;
}

const basename = (path: string): string => baseOf(path.replaceAll('\\', '/'));

const stripAlias = (name: string): string =>
  name.replace(/^zaze-c\d+-f\d+-/, '').replace(/^zaze-rec(?:order)?-/, '');

export const localSourcePath = (
  name: string | undefined,
  { localFiles, aliases = {} }: MulticamSources,
): string | null => {
  if (!name) return null;
  const wanted = basename(name);
  const byAlias = Object.entries(aliases).find(
    ([alias, path]) => path && basename(alias) === wanted,
  );
  if (byAlias) return byAlias[1];
  const named = (file: string) => localFiles.findLast((path) => basename(path) === file);
  return named(wanted) ?? named(stripAlias(wanted)) ?? null;
};

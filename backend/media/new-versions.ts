import { readFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { SourceFile, SourceMark } from '../../common/media/source.ts';
import { publishFile } from '../files/publish.ts';
import type { Folders } from '../run.ts';

/**
 * Sources that their users exported anew, and wanted so: all films that know the old file take the new
 * one, by its size.
 */
const createNewVersions = (file: string) => {
  const read = (): Map<string, number> => {
    try {
      return new Map(JSON.parse(readFileSync(file, 'utf8')));
    } catch {
      return new Map();
    }
  };
  let versions: Map<string, number> | null = null;
  const known = (): Map<string, number> => {
    versions ??= read();
    return versions;
  };

  const keyOf = ({ path, bytes, duration }: SourceFile): string =>
    JSON.stringify([path.split(/[/\\]/).at(-1), bytes ? { bytes } : { duration }]);

  return {
    has: (source: SourceFile, { bytes }: SourceMark): boolean =>
      known().get(keyOf(source)) === bytes,
    take: async (taken: [source: SourceFile, bytes: number][]): Promise<void> => {
      // Whoever finds the old file again wants no other one in its place.
      for (const [source, bytes] of taken)
        if (source.bytes === bytes) known().delete(keyOf(source));
        else known().set(keyOf(source), bytes);
      await publishFile(file, (work) => writeFile(work, JSON.stringify([...known()])));
    },
  };
};

const memories = new Map<string, ReturnType<typeof createNewVersions>>();

/** The one memory of a run's user-data folder. */
export const newVersionsOf = ({ folders }: { folders: Pick<Folders, 'userData'> }) => {
  const file = join(folders.userData, 'new-versions.json');
  const memory = memories.get(file) ?? createNewVersions(file);
  memories.set(file, memory);
  return memory;
};

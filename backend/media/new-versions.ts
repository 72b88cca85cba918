import { basename, join } from 'node:path';
import type { SourceFile } from '../../common/media/source.ts';
import { atomicWrite } from '../files/atomic-write.ts';
import { readJson } from '../files/read-json.ts';
import { sizeOf } from '../files/size-of.ts';
import type { Folders } from '../run.ts';

const keyOf = ({ path, bytes, duration }: SourceFile): string =>
  JSON.stringify([basename(path), bytes ? { bytes } : { duration }]);

/**
 * Sources that their users exported anew, and wanted so: all films that know the old file take the new
 * one, by its size.
 */
const createNewVersions = (file: string) => {
  const read = (): Map<string, number> => {
    try {
      return new Map(readJson<[string, number][]>(file));
    } catch {
      return new Map();
    }
  };
  let versions: Map<string, number> | null = null;
  const known = (): Map<string, number> => {
    versions ??= read();
    return versions;
  };

  return {
    has: (source: SourceFile, bytes: number): boolean => known().get(keyOf(source)) === bytes,
    /** Of sources as films know them, with the paths at which their new files lie. */
    take: async (sources: SourceFile[]): Promise<void> => {
      const sizes = await Promise.all(sources.map(({ path }) => sizeOf(path)));
      for (const [index, source] of sources.entries()) {
        const bytes = sizes[index] ?? 0;
        // Whoever finds the old file again wants no other one in its place.
        if (source.bytes === bytes) known().delete(keyOf(source));
        else if (bytes > 0) known().set(keyOf(source), bytes);
      }
      try {
        atomicWrite(file, JSON.stringify([...known()]));
      } catch (error) {
        // They are taken until the application ends; its next start asks for them again.
        console.error('[media] new versions of sources were not noted:', error);
      }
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

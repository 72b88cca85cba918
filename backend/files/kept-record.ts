import { readFile, writeFile } from 'node:fs/promises';
import { publishFile } from './publish.ts';

/**
 * What took long to find out: read from its file, or else made and written there. Half a record, which
 * a crash or a full disk may have left, is none.
 */
export const keptRecord = async <Record>(
  file: string,
  isWhole: (stored: unknown) => stored is Record,
  make: () => Promise<Record>,
): Promise<Record> => {
  const stored: unknown = await readFile(file, 'utf8')
    .then(JSON.parse)
    .catch(() => null);
  if (isWhole(stored)) return stored;
  const made = await make();
  await publishFile(file, (work) => writeFile(work, JSON.stringify(made)));
  return made;
};

import { createHash } from 'node:crypto';
import { constants } from 'node:fs';
import { copyFile, readdir, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { publishFile } from '../files/publish.ts';

const OLD_OUTPUT = /^zaze_(cut|premiere|fcp).*\.(mp4|xml|fcpxml)$/is;

const isCurrent = async (copy: string, source: string): Promise<boolean> => {
  const [made, original] = await Promise.all([stat(copy).catch(() => null), stat(source)]);
  return made !== null && made.size === original.size && made.mtimeMs >= original.mtimeMs;
};

/**
 * The path a user should see for a file. Ceremony outputs under their old names are copied, film
 * and timelines together, into a folder with clear names; saved projects keep the originals.
 */
export const customerDeliveryPath = async (file: string, exportRoot: string): Promise<string> => {
  if (!OLD_OUTPUT.test(basename(file))) return file;
  const folder = dirname(file);
  const id = createHash('sha256').update(folder).digest('hex').slice(0, 10);
  const copyOf = (name: string) =>
    join(exportRoot, `ceremony_${id}`, name.replace(/^zaze_/i, 'ceremony_'));
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    if (!entry.isFile() || !OLD_OUTPUT.test(entry.name)) continue;
    const source = join(folder, entry.name);
    const copy = copyOf(entry.name);
    if (await isCurrent(copy, source)) continue;
    await publishFile(copy, (work) => copyFile(source, work, constants.COPYFILE_FICLONE));
  }
  return copyOf(basename(file));
};

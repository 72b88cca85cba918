import { existsSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { finite, listOf, recordOf } from '../../requests/fields.ts';
import { refuse } from '../../requests/refusal.ts';
import type { Slot } from '../../songs/cut-map.ts';

/** What a reel is made after: its music, and when its shots change. */
export type Template = { music: string; slots: Slot[] };

const PACKS = 'companions/reference_bank/reels_templates';

/** Above the service's sources, and above what is built of them. */
const findPacks = (folder: string): string => {
  const packs = join(folder, PACKS);
  return existsSync(packs) || dirname(folder) === folder ? packs : findPacks(dirname(folder));
};

/** Nothing of one that is broken: the others serve all the same. */
const readPack = async (folder: string): Promise<Record<string, unknown>> => {
  try {
    return recordOf(JSON.parse(await readFile(join(folder, 'template.json'), 'utf8')));
  } catch {
    return {};
  }
};

export const readTemplate = async (
  id: unknown,
  packs = findPacks(import.meta.dirname),
): Promise<Template> => {
  for (const name of await readdir(packs).catch(() => [])) {
    const pack = await readPack(join(packs, name));
    if (!id || pack.template_id !== id) continue;
    const starts = listOf(pack.slots).map((slot) => finite(recordOf(slot).start_seconds) ?? 0);
    const ends = [...starts.slice(1), finite(pack.duration_seconds) ?? 0];
    const slots = starts.map((start, index) => ({
      ...{ index, start, end: ends[index] ?? 0 },
      // The template's own lengths stay as they are.
      ...{ kind: 'half', beats: 1, section: 'reel', section_label: 'Reel' },
    }));
    const music = join(packs, name, String(pack.audio));
    const isWhole = slots.length > 0 && slots.every(({ start, end }) => end > start);
    if (!isWhole || !existsSync(music))
      refuse(422, 'This reel template is broken. Choose another one.');
    return { music, slots };
  }
  return refuse(422, 'This reel template is not known to the service.');
};

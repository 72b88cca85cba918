import { copyFile, mkdir, readdir, rm, symlink } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import type { PipelineRunRequest } from '../../common/bridge/pipeline.ts';
import { sizeOf } from '../files/size-of.ts';

/** What the pipeline calls the parts of the day. */
const PIPELINE_IDS = new Map([
  ['preparation', 'hachragana'],
  ['outside_photoshoot', 'chutz'],
  ['reception', 'kabalat_panim'],
  ['ceremony', 'chupa'],
  ['party', 'rikudim'],
]);
const USUAL_ORDER = ['preparation', 'outside_photoshoot', 'reception', 'ceremony', 'party'];

export const typeToPythonId = (type: string): string => {
  if ([...PIPELINE_IDS.values()].includes(type)) return type;
  return PIPELINE_IDS.get(type) ?? 'custom';
};

export interface PipelineSection {
  id: string;
  /** The clips as they were given. */
  paths: string[];
  pct?: number;
}

/** The sections that were given clips, in the film's order. */
export const sectionsOf = (film: PipelineRunRequest): PipelineSection[] => {
  const clips = new Map(Object.entries(film.sections ?? {}));
  const meta = new Map(Object.entries(film.sectionMeta ?? {}));
  return (film.sectionOrder ?? USUAL_ORDER).flatMap((id) => {
    const paths = clips.get(id) ?? [];
    const { type, pct } = meta.get(id) ?? {};
    return paths.length > 0 ? [{ id: typeToPythonId(type ?? id), paths, pct }] : [];
  });
};

const CLIP = /\.(?:mp4|mov|mkv)$/i;

const enter = async (clip: string, entry: string): Promise<void> => {
  await symlink(clip, entry).catch(() => copyFile(clip, entry));
};

/**
 * Lays the sections' clips into one folder, numbered in the film's order. Answers the sections with
 * those that are there.
 */
export const fillFootageFolder = async (
  folder: string,
  sections: PipelineSection[],
): Promise<PipelineSection[]> => {
  await mkdir(folder, { recursive: true });
  const old = await readdir(folder);
  await Promise.allSettled(old.map((name) => rm(join(folder, name), { recursive: true })));
  const filled: PipelineSection[] = [];
  let count = 0;
  for (const section of sections) {
    const paths: string[] = [];
    for (const path of section.paths) {
      if (!CLIP.test(path) || (await sizeOf(path)) === 0) continue;
      const name = `${String(count++).padStart(4, '0')}_${basename(path)}`;
      await enter(resolve(path), join(folder, name));
      paths.push(path);
    }
    if (paths.length > 0) filled.push({ ...section, paths });
  }
  return filled;
};

import { access } from 'node:fs';
import type { ResolvedPath } from '../../common/bridge/media.ts';
import { relinkProjectMedia } from '../projects/project-media-relink.ts';
import { createSlots } from '../tools/slots.ts';

/** A drive that sleeps or lies across a network holds up only some of the threads that read files. */
const inSlot = createSlots(2);

export const exists = async (path: unknown): Promise<boolean> => {
  if (typeof path !== 'string' || path === '' || path.includes('\0')) return false;
  return inSlot(() => new Promise((resolve) => access(path, (error) => resolve(!error))));
};

/**
 * Where media lies now. Only what is missing is looked for on other disks: until they answer, that
 * holds up everything else.
 */
export const findMedia = async (paths: string[]): Promise<ResolvedPath[]> => {
  const missing: string[] = [];
  const look = async (path: string) => {
    if (!(await exists(path))) missing.push(path);
  };
  await Promise.all(paths.map(look));
  const places = new Map(
    relinkProjectMedia(missing).map((place, index) => [missing[index], place]),
  );
  return paths.map((path) => {
    const place = places.get(path) ?? path;
    return { path: place, exists: place !== path || !places.has(path) };
  });
};

/** The same for one file. */
export const mediaAt = async (path: string): Promise<string> =>
  (await findMedia([path]))[0]?.path ?? path;

import { createHash } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { cp, mkdir, mkdtemp, rename, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Whoever changes how footage is made gets it made anew. */
const MAKERS = ['colour-clips.ts', 'song.ts', 'voices.ts', 'speaker-clip.ts'];

const makersText = (): string =>
  MAKERS.map((name) =>
    readFileSync(new URL(`../../scripts/sample/${name}`, import.meta.url), 'utf8'),
  ).join();

/**
 * Footage that rows share: made by the first that needs it and copied by all. `recipe` tells all that
 * it depends on.
 */
export const fillFolder = async (
  folder: string,
  recipe: unknown,
  make: (folder: string) => Promise<unknown>,
): Promise<void> => {
  const name = createHash('sha256')
    .update(JSON.stringify(recipe) + make.toString() + makersText())
    .digest('hex')
    .slice(0, 16);
  const house = join(tmpdir(), 'tovix-roaming', 'footage');
  const kept = join(house, name);
  if (!existsSync(kept)) {
    await mkdir(house, { recursive: true });
    const work = await mkdtemp(join(house, 'work-'));
    await make(work);
    // Another run may have been quicker: then its footage stays.
    await rename(work, kept).catch(() => rm(work, { recursive: true, force: true }));
  }
  await cp(kept, folder, { recursive: true, preserveTimestamps: true });
};

import { link, mkdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { makeNumberedClip } from './clips.ts';

/** Fills a folder with cards whose cameras began their names anew; answers the clips' paths. */
export const makeCards = async (
  folder: string,
  cards: number,
  clips: number,
): Promise<string[]> => {
  const clip = await makeNumberedClip(dirname(folder), `${basename(folder)}.mp4`);
  const paths = Array.from({ length: cards * clips }, (_, index) =>
    join(folder, `Card ${Math.floor(index / clips) + 1}`, `C${index % clips}.MP4`),
  );
  for (const path of paths.filter((_path, index) => index % clips === 0))
    await mkdir(dirname(path), { recursive: true });
  await Promise.all(paths.map((path) => link(clip, path)));
  return paths;
};

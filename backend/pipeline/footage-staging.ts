import { existsSync, mkdirSync } from 'node:fs';
import { copyFile, link, readdir, realpath, stat } from 'node:fs/promises';
import { dirname, join, parse } from 'node:path';
import type { MediaPick } from '../../common/bridge/media.ts';
import type { StagedFootage } from '../../common/bridge/pipeline.ts';
import { firstFree } from '../deliveries/free-names.ts';
import { approvedFootageFolders } from '../media/dialogs.ts';
import { isReelVideo } from './reel-footage.ts';

/** The videos at a path and below it, as real paths; links may lead in a circle. */
async function* findVideos(path: string, visited: Set<string>): AsyncGenerator<string> {
  const real = await realpath(path);
  if (visited.has(real)) return;
  visited.add(real);
  if ((await stat(real)).isDirectory()) {
    for (const name of await readdir(real)) yield* findVideos(join(real, name), visited);
  } else if (isReelVideo(real)) yield real;
}

const collectVideos = async (picks: string[]): Promise<string[]> => {
  const videos: string[] = [];
  const visited = new Set<string>();
  for (const pick of picks) {
    try {
      for await (const video of findVideos(pick, visited)) videos.push(video);
    } catch (error) {
      // A folder that cannot be read on brings what was found before.
      console.error('[reels] footage left out:', (error as Error).message);
    }
  }
  return videos;
};

/** Cameras count from 1 on each card: names that come again get a number. */
const enterVideos = async (videos: string[], folder: string): Promise<void> => {
  const taken = new Set<string>();
  for (const video of videos) {
    const { name, ext, base } = parse(video);
    let entry = base;
    for (let count = 2; taken.has(entry.toLowerCase()); count++) entry = `${name}_${count}${ext}`;
    taken.add(entry.toLowerCase());
    const target = join(folder, entry);
    await link(video, target).catch(() => copyFile(video, target));
  }
};

/** Makes one folder of what was picked and lets reels read it; null when nothing was. */
export const stageFootage = async ({
  files = [],
  dirs = [],
}: Partial<MediaPick>): Promise<StagedFootage | null> => {
  const picks = await Promise.all([...files, ...dirs].map((path) => realpath(path)));
  const [first] = picks;
  if (first === undefined) return null;
  if (files.length === 0 && dirs.length === 1) {
    approvedFootageFolders.add(first);
    return { dir: first, staged: false };
  }
  const videos = await collectVideos(picks);
  if (videos.length === 0) throw new Error('No video files in the selection');
  const time = new Date().toISOString().replace(/[:.]/g, '-').slice(0, 19);
  const folder = firstFree(join(dirname(first), `Tovix Reels Selection ${time}`), existsSync);
  mkdirSync(folder);
  await enterVideos(videos, folder);
  const dir = await realpath(folder);
  approvedFootageFolders.add(dir);
  return { dir, staged: true, count: videos.length };
};

import { desktopBridge } from '../../bridge.ts';

interface Bounds {
  /** Levels of folders below the one that was chosen. */
  deepest: number;
  /** No further folder is opened after as many files. */
  most?: number;
}

/** Paths of the videos in a folder and below it; a folder that cannot be listed gives none. */
export const folderVideos = async (
  folder: string,
  { deepest, most = Number.POSITIVE_INFINITY }: Bounds,
): Promise<string[]> => {
  const found: string[] = [];
  const folders = [{ path: folder, level: 0 }];
  for (const { path, level } of folders) {
    if (found.length >= most) break;
    const entries = await desktopBridge()
      ?.listDirectory(path)
      .catch(() => null);
    for (const entry of entries ?? []) {
      if (!entry.isDirectory) found.push(entry.path);
      else if (level < deepest) folders.push({ path: entry.path, level: level + 1 });
    }
  }
  return found;
};

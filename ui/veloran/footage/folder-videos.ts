import { desktopBridge } from '../../bridge.ts';
import { baseName } from '../../shared/base-name.ts';

/** A card of AVCHD keeps its clips four folders deep, in the folders of its day, camera and number. */
const DEEPEST_LEVEL = 7;
/** No further folder is opened after as many, nor after as many files: somebody chose a whole disk. */
const MOST_FOLDERS = 4000;
const MOST_FILES = 4000;

/** Paths of the videos in a folder and below it; a folder that cannot be listed gives none. */
export const folderVideos = async (
  folder: string,
  isWanted: () => boolean = () => true,
): Promise<string[]> => {
  const found: string[] = [];
  const folders = [{ path: folder, level: 0 }];
  for (const { path, level } of folders) {
    if (found.length >= MOST_FILES || !isWanted()) break;
    const entries = await desktopBridge()
      ?.listDirectory(path)
      .catch(() => null);
    for (const entry of entries ?? []) {
      if (!entry.isDirectory) found.push(entry.path);
      else if (level < DEEPEST_LEVEL && folders.length < MOST_FOLDERS)
        folders.push({ path: entry.path, level: level + 1 });
    }
  }
  return found;
};

/** What is said when nothing of what was chosen or dropped can be cut. */
export const noVideosIn = (paths: string[]): string =>
  paths.length === 1
    ? `There are no videos in “${baseName(paths[0] ?? '')}”.`
    : 'There are no videos in what you added.';

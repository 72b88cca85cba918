import { desktopBridge } from '../bridge.ts';
import { watchOfflineFiles } from '../media/offline-files.ts';
import { placesBeside } from './model/moved-files.ts';

/** A wedding's folder moves as a whole: where those of the files are that went away with others. */
export const findFilesBeside = async (
  paths: string[],
  moved: ReadonlyMap<string, string>,
): Promise<Map<string, string>> => {
  const places = placesBeside(moved, paths);
  const there = await desktopBridge()
    ?.checkFilesExist(places.flat())
    .catch(() => null);
  return new Map(places.filter((_place, at) => there?.[at * 2] === false && there[at * 2 + 1]));
};

interface Beside {
  paths: string[];
  moved: ReadonlyMap<string, string>;
}

/** What was away while others were found elsewhere comes back later, until the returned function is called. */
export const followFilesBeside = (
  now: () => Beside,
  take: (found: Map<string, string>) => void,
): (() => void) => {
  const places = (): string[] => {
    const { paths, moved } = now();
    return placesBeside(moved, paths).flat();
  };
  return watchOfflineFiles(places, async () => {
    const { paths, moved } = now();
    const found = await findFilesBeside(paths, moved);
    if (found.size > 0) take(found);
  });
};

import { desktopBridge } from '../bridge.ts';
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

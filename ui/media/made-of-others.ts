import type { SourceFile } from '../../common/media/source.ts';
import { desktopBridge } from '../bridge.ts';
import { allFilesOnline } from './files-online.ts';

/**
 * Whether something was made of another wedding's files, which lay in the places of its own or were taken
 * for them, and the own ones are there now.
 */
export const isMadeOfOthers = async (
  /** Its files as they were then. */
  made: SourceFile[],
  /** Files with what is noted of them. */
  find: (paths: string[]) => SourceFile[],
): Promise<boolean> => {
  const own = find(made.map(({ path }) => path));
  const isOther = (_file: SourceFile, place: number) => {
    const { bytes } = made[place] ?? {};
    return Boolean(bytes) && bytes !== own[place]?.bytes;
  };
  const others = made.filter(isOther);
  if (others.length === 0) return false;
  // While a new version lies there that its user wanted, both are.
  const check = desktopBridge()?.checkFilesExist;
  return (
    (await allFilesOnline(own.filter(isOther), check)) && !(await allFilesOnline(others, check))
  );
};

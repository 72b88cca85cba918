import type { SourceFile } from '../../common/media/source.ts';
import { desktopBridge } from '../bridge.ts';
import { allFilesOnline } from '../media/files-online.ts';

/**
 * Whether a film was made of another wedding's files, which its user took for its own, and the own ones
 * are there again: its cameras and recorders were placed by what those others said.
 */
export const isMadeOfOthers = async (
  /** Its files as they were then. */
  made: SourceFile[],
  /** Files with what the movie notes of them. */
  find: (paths: string[]) => SourceFile[],
): Promise<boolean> => {
  const own = find(made.map(({ path }) => path));
  const isOther = (_file: SourceFile, place: number) => {
    const [one, other] = [made[place]?.bytes, own[place]?.bytes];
    return Boolean(one && other && one !== other);
  };
  const others = made.filter(isOther);
  if (others.length === 0) return false;
  // While a new version lies there that its user wanted, both are.
  const check = desktopBridge()?.checkFilesExist;
  return (
    (await allFilesOnline(own.filter(isOther), check)) && !(await allFilesOnline(others, check))
  );
};

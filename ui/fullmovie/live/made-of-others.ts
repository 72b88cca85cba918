import type { LiveChapterResult } from '../../../common/films/live-chapter.ts';
import type { SourceFile } from '../../../common/media/source.ts';
import { desktopBridge } from '../../bridge.ts';
import { allFilesOnline } from '../../media/files-online.ts';

/**
 * Whether a chapter was prepared of another wedding's files, which its user took for its own, and the own
 * ones are there again: its recorders were placed by what those others said, and are mixed from them.
 */
export const isMadeOfOthers = async (
  { preparedFiles }: LiveChapterResult,
  /** Files with what the movie notes of them. */
  find: (paths: string[]) => SourceFile[],
): Promise<boolean> => {
  const heard = preparedFiles.flatMap(({ recorderMatches = [] }) =>
    recorderMatches.map(({ recorder }) => recorder),
  );
  const made = [...preparedFiles, ...heard].map(({ path, bytes }) => ({ path, bytes }));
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

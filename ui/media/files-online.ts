import { type AskedFile, askFor } from '../../common/media/source.ts';
import { inTime } from '../shared/in-time.ts';

/** A drive that sleeps takes a while to wake up. */
export const LONGEST_LOOK_MS = 60_000;

/** Whether every file can be read, and is the one that was noted; any doubt counts as no. */
export const allFilesOnline = async (
  files: readonly AskedFile[],
  check: ((...asked: ReturnType<typeof askFor>) => Promise<boolean[]>) | undefined,
): Promise<boolean> => {
  const [paths, marks] = askFor(files);
  if (!check || paths.length === 0 || paths.some((path) => !path.trim())) return false;
  try {
    const found = await inTime(check(paths, marks), LONGEST_LOOK_MS);
    return found?.length === paths.length && found.every((exists) => exists === true);
  } catch {
    return false;
  }
};

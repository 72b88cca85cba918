import { inTime } from '../shared/in-time.ts';

/** A drive that sleeps takes a while to wake up. */
export const LONGEST_LOOK_MS = 60_000;

/** Whether every file can be read; any doubt counts as no. */
export const allFilesOnline = async (
  entries: (string | { path?: string })[],
  check: ((paths: string[]) => Promise<boolean[]>) | undefined,
): Promise<boolean> => {
  const paths = entries.map((entry) => (typeof entry === 'string' ? entry : (entry.path ?? '')));
  if (!check || paths.length === 0 || paths.some((path) => !path.trim())) return false;
  try {
    const found = await inTime(check(paths), LONGEST_LOOK_MS);
    return found?.length === paths.length && found.every((exists) => exists === true);
  } catch {
    return false;
  }
};

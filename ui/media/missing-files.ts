import { desktopBridge } from '../bridge.ts';
import { baseName } from '../shared/base-name.ts';

/** The files among these that cannot be reached; a look that fails finds all of them. */
export const missingFiles = async (paths: string[]): Promise<string[]> => {
  if (paths.length === 0) return [];
  const found = await desktopBridge()
    ?.checkFilesExist(paths)
    .catch(() => null);
  return found ? paths.filter((_, index) => !found[index]) : [];
};

const NAMED_FILES = 3;

export const offlineText = (missing: string[], clips: string[]): string => {
  const { length } = missing;
  const kind = missing.every((path) => clips.includes(path)) ? 'clip' : 'file';
  const count = length === 1 ? `1 ${kind} is offline` : `${length} ${kind}s are offline`;
  const names = missing.slice(0, NAMED_FILES).map(baseName).join(', ');
  const more = length > NAMED_FILES ? ` and ${length - NAMED_FILES} more` : '';
  return `${count}: ${names}${more} — connect the drive with the original files and try again.`;
};

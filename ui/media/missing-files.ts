import { type AskedFile, askFor, pathOfAsked } from '../../common/media/source.ts';
import { desktopBridge } from '../bridge.ts';
import { baseName } from '../shared/base-name.ts';
import { inTime } from '../shared/in-time.ts';
import { LONGEST_LOOK_MS } from './files-online.ts';

/**
 * The files among these that cannot be reached, or have others of their names in their places: all,
 * where a drive does not answer.
 */
export const missingSources = async <File extends AskedFile>(
  files: readonly File[],
): Promise<File[]> => {
  const bridge = desktopBridge();
  if (!bridge || files.length === 0) return [];
  const [paths, marks] = askFor(files);
  // A look that fails says nothing of them.
  const look = bridge.checkFilesExist(paths, marks).catch(() => paths.map(() => true));
  const found = await inTime(look, LONGEST_LOOK_MS);
  return files.filter((_, index) => !found?.[index]);
};

/** The same by their paths. */
export const missingFiles = async (files: readonly AskedFile[]): Promise<string[]> =>
  (await missingSources(files)).map(pathOfAsked);

const NAMED_FILES = 3;

/** What cannot be done without them. */
export class FilesOffline extends Error {
  readonly files: string[];

  constructor(files: string[], clips: string[] = []) {
    super(offlineText(files, clips));
    this.files = files;
  }
}

export const offlineText = (missing: string[], clips: string[]): string => {
  const { length } = missing;
  const kind = missing.every((path) => clips.includes(path)) ? 'clip' : 'file';
  const count = length === 1 ? `1 ${kind} is offline` : `${length} ${kind}s are offline`;
  const names = missing.slice(0, NAMED_FILES).map(baseName).join(', ');
  const more = length > NAMED_FILES ? ` and ${length - NAMED_FILES} more` : '';
  return `${count}: ${names}${more} — connect the drive with the original files and try again.`;
};

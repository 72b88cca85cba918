import { driveName } from '../../common/media/drive-name.ts';
import { askFor, type SourceFile } from '../../common/media/source.ts';
import { desktopBridge } from '../bridge.ts';
import { LONGEST_LOOK_MS } from '../media/files-online.ts';
import { findReplaced } from '../media/offline-files.ts';
import { inTime } from '../shared/in-time.ts';

/** The files that a movie's films and timelines are made of, and what is said while some are away. */

/** Names the drives, where they have names. */
const awayText = (files: SourceFile[], chapters: string): string => {
  const drives = [...new Set(files.map(({ path }) => driveName(path)))].filter(
    (drive) => drive !== null,
  );
  if (drives.length === 0) return `${chapters}: connect the drive with the original files.`;
  return `Connect ${drives.map((drive) => `“${drive}”`).join(' and ')} with the original files of ${chapters}.`;
};

/** What is asked for is asked for only until these files are there. */
export class FilesAway extends Error {
  readonly files: SourceFile[];

  constructor(files: SourceFile[], chapters: string) {
    super(awayText(files, chapters));
    this.files = files;
  }
}

/** An original of the chapter that is called so. */
interface Original extends SourceFile {
  name: string;
}

const refuseWithout = (away: Original[]): void => {
  if (away.length === 0) return;
  const names = [...new Set(away.map(({ name }) => name))];
  throw new FilesAway(away, names.join(' and '));
};

/**
 * Another wedding's files may lie in the places of a chapter's own: those count as away, as whoever makes
 * a film or a timeline of them looks for their paths alone.
 */
export const assertOwnOriginals = async (originals: Original[]): Promise<void> => {
  const replaced = await findReplaced(originals, LONGEST_LOOK_MS);
  refuseWithout(originals.filter(({ path }) => replaced.has(path)));
};

/** Also those that nobody can reach. */
export const assertOriginals = async (originals: Original[]): Promise<void> => {
  if (originals.length === 0) return;
  const look = desktopBridge()?.checkFilesExist(...askFor(originals));
  const found = await inTime(Promise.resolve(look), LONGEST_LOOK_MS).catch(() => null);
  refuseWithout(originals.filter((_, index) => found?.[index] !== true));
};

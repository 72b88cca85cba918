import {
  type AskedFile,
  askFor,
  pathOfAsked,
  type SourceFile,
  withNotes,
} from '../../common/media/source.ts';
import { desktopBridge } from '../bridge.ts';
import type { OfflineClip } from '../media/claims.ts';
import { findInFoundFolders, foundFolders } from '../media/found-folders.ts';
import { watchOfflineFiles } from '../media/offline-files.ts';
import { placesBeside } from './model/moved-files.ts';

/**
 * A wedding's folder moves as a whole: where those of the files are that went away with others. Another
 * card may lie in their old places, or in the new ones.
 */
export const findFilesBeside = async (
  files: readonly AskedFile[],
  moved: ReadonlyMap<string, string>,
  /** Files that were found already: what is called by an old place of theirs is the same file. */
  found: readonly SourceFile[] = [],
): Promise<Map<string, string>> => {
  const places = placesBeside(moved, files.map(pathOfAsked));
  const noted = [...found, ...files].filter((file) => typeof file === 'object');
  const marks = new Map(withNotes(places.flat(), noted).map((mark) => [mark.path, mark]));
  const asked = places.flatMap(([was, is]): SourceFile[] => {
    const before = marks.get(was);
    const { bytes, duration } = (before?.bytes || before?.duration ? before : marks.get(is)) ?? {};
    return [
      { path: was, bytes, duration, isSong: before?.isSong },
      { path: is, bytes, duration },
    ];
  });
  const there = await desktopBridge()
    ?.checkFilesExist(...askFor(asked))
    .catch(() => null);
  return new Map(places.filter((_place, at) => there?.[at * 2] === false && there[at * 2 + 1]));
};

/** Where a film's clips lie that others of the wedding have found, and what lay beside them. */
export const findFoundFiles = async (
  clips: OfflineClip[],
  others: () => Promise<AskedFile[]>,
): Promise<Map<string, string>> => {
  const { moves } = foundFolders.getState();
  const paths = clips.map(({ path }) => path);
  const isOfFilm = (folders: string[]) =>
    paths.some((path) => folders.some((folder) => path.startsWith(folder)));
  if (!moves.some(isOfFilm)) return new Map();
  const there = await desktopBridge()?.checkFilesExist(...askFor(clips));
  const claims = await findInFoundFolders(clips.filter((_clip, index) => !there?.[index]));
  const moved = new Map(claims.map(({ clip, path }) => [clip.path, path]));
  const now = paths.map((path) => moved.get(path) ?? path);
  const folders = moves.filter(([, to]) => now.some((path) => path.startsWith(to)));
  const clipsNow = clips.map((clip) => ({ ...clip, path: moved.get(clip.path) ?? clip.path }));
  const beside = await findFilesBeside(await others(), new Map(folders.reverse()), clipsNow);
  return new Map([...beside, ...moved]);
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

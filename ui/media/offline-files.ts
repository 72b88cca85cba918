import type { ResolvedPath } from '../../common/bridge/media.ts';
import { type AskedFile, askFor, pathOfAsked, type SourceFile } from '../../common/media/source.ts';
import { desktopBridge } from '../bridge.ts';
import { inTime } from '../shared/in-time.ts';
import { withNotedSizes } from './noted-sizes.ts';
import { noteReplaced, replacedFiles } from './replaced-files.ts';

/**
 * Whether footage and songs are there, for all who show them: drives come and go. However many ask,
 * there is one timer, and one question to the back-end for all files together.
 */

const LOOK_EVERY_MS = 3000;

/** Gets the paths that were asked for, and for each where it was found. */
type Listener = (asked: string[], found: ResolvedPath[]) => unknown;

export interface FileWatch {
  /** Looks again at once. */
  look(): void;
  stop(): void;
}

interface Watcher {
  files(): readonly AskedFile[];
  hear: Listener;
  /** What it does with the last answer is not done. */
  isBusy: boolean;
}

const watchers = new Set<Watcher>();
let timer: ReturnType<typeof setInterval> | undefined;
let soon: ReturnType<typeof setTimeout> | undefined;
let isLooking = false;
let isAskedAgain = false;

/** Films may know different files by one path. */
const keyOf = (file: AskedFile): string =>
  typeof file === 'string' ? file : `${file.path}\n${file.bytes ?? ''}\n${file.duration ?? ''}`;

const tell = async (
  watcher: Watcher,
  asked: readonly AskedFile[],
  known: Map<string, ResolvedPath>,
) => {
  const found = asked.flatMap((file) => known.get(keyOf(file)) ?? []);
  if (!watchers.has(watcher) || found.length !== asked.length) return;
  watcher.isBusy = true;
  try {
    await watcher.hear(asked.map(pathOfAsked), found);
  } finally {
    watcher.isBusy = false;
  }
};

export const whereAre = async (files: AskedFile[]): Promise<ResolvedPath[] | undefined> =>
  desktopBridge()?.resolveMediaPaths(...askFor(files));

const isMarked = (file: AskedFile): boolean =>
  typeof file === 'object' && Boolean(file.bytes || file.duration);

/** Those in whose places others lie, unless a film knows by its mark what lies there. */
const replacedAmong = (asked: AskedFile[], found: ResolvedPath[]): string[] => {
  const own = asked.filter((file, index) => isMarked(file) && found[index]?.exists);
  const known = new Set(own.map(pathOfAsked));
  const others = asked.filter((_file, index) => found[index]?.isOther);
  return others.map(pathOfAsked).filter((path) => !known.has(path));
};

/** `isOver`: whether a file that was not asked for is one that nobody shows any more. */
const tellReplaced = (
  asked: AskedFile[],
  found: ResolvedPath[],
  isOver: (path: string) => boolean,
): void => {
  const looked = new Set(asked.filter(isMarked).map(pathOfAsked));
  const { paths } = replacedFiles.getState();
  const left = [...paths].filter((path) => !looked.has(path) && !isOver(path));
  noteReplaced(new Set([...replacedAmong(asked, found), ...left]));
};

const look = async (): Promise<void> => {
  if (isLooking) return;
  isLooking = true;
  isAskedAgain = false;
  const { paths: replacedBefore } = replacedFiles.getState();
  const asked = [...watchers]
    .filter(({ isBusy }) => !isBusy)
    .map((watcher) => ({ watcher, files: watcher.files() }));
  const all = new Map(asked.flatMap(({ files }) => files).map((file) => [keyOf(file), file]));
  const files = [...all.values()];
  const found = files.length > 0 ? await whereAre(files).catch(() => []) : [];
  isLooking = false;
  if (isAskedAgain) lookSoon();
  // What is known stays until there is an answer.
  if (found?.length !== files.length) return;

  const hasAskedAll = [...watchers].every((one) => asked.some(({ watcher }) => watcher === one));
  // Busy watchers' files were not asked for, nor those of a film that was opened since.
  tellReplaced(files, found, (path) => hasAskedAll && replacedBefore.has(path));
  const known = new Map([...all.keys()].map((key, index) => [key, found[index] as ResolvedPath]));
  for (const { watcher, files } of asked) void tell(watcher, files, known);
};

/** Several who ask in one go are answered together. */
const lookSoon = (): void => {
  clearTimeout(soon);
  if (isLooking) isAskedAgain = true;
  else soon = setTimeout(look);
};

/** Has files looked for every few seconds and whenever the window gets the focus. */
export const watchFiles = (files: () => readonly AskedFile[], hear: Listener): FileWatch => {
  const watcher: Watcher = { files, hear, isBusy: false };
  watchers.add(watcher);
  if (!timer) {
    timer = setInterval(look, LOOK_EVERY_MS);
    window.addEventListener('focus', lookSoon);
  }
  lookSoon();
  return {
    look: lookSoon,
    stop: () => {
      watchers.delete(watcher);
      if (watchers.size > 0) return;
      clearInterval(timer);
      clearTimeout(soon);
      timer = undefined;
      window.removeEventListener('focus', lookSoon);
    },
  };
};

/** Files with the sizes that were found out: from then on others of their names are told from them. */
export const withSizes = <File extends SourceFile>(
  files: File[],
  asked: string[],
  found: ResolvedPath[],
): File[] => {
  const own = found.filter(({ path, bytes }, index) => bytes && path === asked[index]);
  if (own.length === 0) return files;
  return withNotedSizes(files, Object.fromEntries(own.map(({ path, bytes }) => [path, { bytes }])));
};

type OfflineFiles = ReadonlySet<string>;

/** Of those asked for, the files that are not where they were. */
export const offlineOf = (asked: string[], found: ResolvedPath[]): string[] =>
  asked.filter((path, index) => !found[index]?.exists || found[index].path !== path);

/** A drive that sleeps is not waited for longer: it shows nothing either. */
export const LONGEST_FIRST_LOOK_MS = 3000;

/**
 * The files in whose places others of their names lie, before anything of them is shown or made: from
 * then on no page shows those.
 */
export const findReplaced = async (
  files: readonly AskedFile[],
  longestMs = LONGEST_FIRST_LOOK_MS,
): Promise<OfflineFiles> => {
  const look = whereAre([...files]).catch(() => undefined);
  const found = await inTime(look, longestMs);
  const replaced = new Set(
    files.flatMap((file, index) => (found?.[index]?.isOther ? pathOfAsked(file) : [])),
  );
  noteReplaced(new Set([...replacedFiles.getState().paths, ...replaced]));
  return replaced;
};

/** Tells which of the files are away whenever others are than those `told`, until it is stopped. */
export const watchOfflineFiles = (
  files: () => readonly AskedFile[],
  onOffline: (offline: OfflineFiles) => void,
  told: OfflineFiles = new Set(),
): (() => void) => {
  let known = [...told].join('\n');
  const wanted = () => {
    const byPath = new Map(files().map((file) => [pathOfAsked(file), file]));
    byPath.delete('');
    return [...byPath.values()];
  };
  return watchFiles(wanted, (asked, found) => {
    const offline = offlineOf(asked, found);
    if (offline.join('\n') === known) return;
    known = offline.join('\n');
    onOffline(new Set(offline));
  }).stop;
};

/** Calls back once a file that is away lies in its place again, unless it is stopped before. */
export const whenBack = (path: string, onBack: () => void): (() => void) => {
  const stop = watchOfflineFiles(
    () => [path],
    ({ size }) => {
      if (size > 0) return;
      stop();
      onBack();
    },
  );
  return stop;
};

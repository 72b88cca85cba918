import type { ResolvedPath } from '../../common/bridge/media.ts';
import { desktopBridge } from '../bridge.ts';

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
  paths(): string[];
  hear: Listener;
  /** What it does with the last answer is not done. */
  isBusy: boolean;
}

const watchers = new Set<Watcher>();
let timer: ReturnType<typeof setInterval> | undefined;
let soon: ReturnType<typeof setTimeout> | undefined;
let isLooking = false;
let isAskedAgain = false;

const tell = async (watcher: Watcher, asked: string[], known: Map<string, ResolvedPath>) => {
  const found = asked.flatMap((path) => known.get(path) ?? []);
  if (!watchers.has(watcher) || found.length !== asked.length) return;
  watcher.isBusy = true;
  try {
    await watcher.hear(asked, found);
  } finally {
    watcher.isBusy = false;
  }
};

const whereAre = async (paths: string[]): Promise<ResolvedPath[] | undefined> =>
  desktopBridge()?.resolveMediaPaths(paths);

const look = async (): Promise<void> => {
  if (isLooking) return;
  isLooking = true;
  isAskedAgain = false;
  const asked = [...watchers]
    .filter(({ isBusy }) => !isBusy)
    .map((watcher) => ({ watcher, paths: watcher.paths() }));
  const all = [...new Set(asked.flatMap(({ paths }) => paths))];
  const found = all.length > 0 ? await whereAre(all).catch(() => []) : [];
  isLooking = false;
  if (isAskedAgain) lookSoon();
  // What is known stays until there is an answer.
  if (found?.length !== all.length) return;
  const known = new Map(all.map((path, index) => [path, found[index] as ResolvedPath]));
  for (const { watcher, paths } of asked) void tell(watcher, paths, known);
};

/** Several who ask in one go are answered together. */
const lookSoon = (): void => {
  clearTimeout(soon);
  if (isLooking) isAskedAgain = true;
  else soon = setTimeout(look);
};

/** Has files looked for every few seconds and whenever the window gets the focus. */
export const watchFiles = (paths: () => string[], hear: Listener): FileWatch => {
  const watcher: Watcher = { paths, hear, isBusy: false };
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

type OfflineFiles = ReadonlySet<string>;

/** Of those asked for, the files that are not where they were. */
export const offlineOf = (asked: string[], found: ResolvedPath[]): string[] =>
  asked.filter((path, index) => !found[index]?.exists || found[index].path !== path);

/** Tells which of the files are away whenever others are than those `told`, until it is stopped. */
export const watchOfflineFiles = (
  paths: () => string[],
  onOffline: (offline: OfflineFiles) => void,
  told: OfflineFiles = new Set(),
): (() => void) => {
  let known = [...told].join('\n');
  const wanted = () => [...new Set(paths())].filter(Boolean);
  return watchFiles(wanted, (asked, found) => {
    const offline = offlineOf(asked, found);
    if (offline.join('\n') === known) return;
    known = offline.join('\n');
    onOffline(new Set(offline));
  }).stop;
};

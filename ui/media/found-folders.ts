import { createStore } from 'zustand/vanilla';
import { desktopBridge } from '../bridge.ts';
import { movedFolder } from '../shared/moved-folder.ts';
import { safeLocalStorage } from '../shared/safe-local-storage.ts';
import { readStored } from '../shared/stored-json.ts';
import { type Claim, compareClaims, type OfflineClip } from './claims.ts';

/** Where one film has found its footage again, the others of the wedding find theirs by themselves. */

/** Folders with their last separator. */
type Move = [from: string, to: string];

const KEY = 'tovix.foundFolders.v1';
const MOST = 200;

const readMoves = (): Move[] => {
  const stored = safeLocalStorage && readStored(safeLocalStorage, KEY);
  return Array.isArray(stored) ? stored : [];
};

/** The last one first. */
export const foundFolders = createStore<{ moves: Move[] }>(() => ({ moves: readMoves() }));

const moveOn = (path: string, [from, to]: Move): string =>
  path.startsWith(from) ? to + path.slice(from.length) : path;

/** The Studio has a window of its own. */
export const followOtherWindows = (): (() => void) => {
  const hear = ({ key }: StorageEvent) => {
    if (key === KEY) foundFolders.setState({ moves: readMoves() });
  };
  window.addEventListener('storage', hear);
  return () => window.removeEventListener('storage', hear);
};

/** Files of a film lie elsewhere now; what was found there before went along. */
export const noteFound = (moved: ReadonlyMap<string, string>): void => {
  const { moves: before } = foundFolders.getState();
  const folders = new Map([...moved].map(([from, to]) => movedFolder(from, to)));
  let moves = before;
  for (const [from, to] of folders) {
    if (!from || !to) continue;
    const others = moves.map(([first, last]): Move => [first, moveOn(last, [from, to])]);
    const isOther = ([first, last]: Move) => first !== last && (first !== from || last !== to);
    moves = [[from, to] as Move, ...others.filter(isOther)].slice(0, MOST);
  }
  if (moves === before) return;
  try {
    safeLocalStorage?.setItem(KEY, JSON.stringify(moves));
  } catch {
    // Known until the page is left.
  }
  foundFolders.setState({ moves });
};

/**
 * Where clips that are away were found by other films. The next card has other clips under the same
 * names at the same place: a folder counts only if each clip that it could have is the film's own.
 */
export const findInFoundFolders = async (clips: OfflineClip[]): Promise<Claim[]> => {
  const bridge = desktopBridge();
  const tried = foundFolders
    .getState()
    .moves.map((move) =>
      clips
        .filter(({ path }) => path.startsWith(move[0]))
        .map((clip): Claim => ({ clip, path: moveOn(clip.path, move) })),
    );
  const places = tried.flat().map(({ path }) => path);
  if (!bridge || places.length === 0) return [];
  const exist = await bridge.checkFilesExist(places);
  const there = new Set(places.filter((_path, index) => exist[index]));
  if (there.size === 0) return [];
  const found = new Map<number, Claim>();
  for (const folder of tried) {
    const claims = await compareClaims(folder.filter(({ path }) => there.has(path)));
    if (!claims.every(({ isSame }) => isSame)) continue;
    for (const claim of claims) if (!found.has(claim.clip.id)) found.set(claim.clip.id, claim);
  }
  return [...found.values()];
};

import type { SourceFile } from '../../common/media/source.ts';
import { desktopBridge } from '../bridge.ts';
import { baseName, folderOf } from '../shared/base-name.ts';

/** Which of the files that are found belongs to which clip. */

export interface OfflineClip extends SourceFile {
  id: number;
  /** Seconds; 0 where nobody knows. */
  duration: number;
}

export interface Claim {
  clip: OfflineClip;
  /** Where a file of that name is; the clip's own path when it is back there. */
  path: string;
  /** Whether it is the clip's own file; null or absent: nothing tells. */
  isSame?: boolean | null;
  /** How many folders above the file are called as they were. */
  sameFolders?: number;
}

/** Has the files looked at that are claimed. */
export const compareClaims = async (claims: Claim[]): Promise<Claim[]> => {
  if (claims.length === 0) return claims;
  const files = claims.map(({ clip: { bytes, duration }, path }) => ({ path, bytes, duration }));
  const found = await desktopBridge()?.compareSources(files);
  return claims.map((claim, index) => ({ ...claim, isSame: found?.[index] ?? null }));
};

/**
 * Cameras name the clips of every card alike, and the path is what tells them apart: no two clips
 * may get the same. Where several claim one, the file itself decides, then the folders it lies in; where
 * they do not, none gets it.
 */
export const grantClaims = (claims: Claim[], clips: OfflineClip[]): Map<number, string> => {
  const holders = new Map(clips.map(({ id, path }) => [path, id]));
  const claimed = new Map<string, Claim[]>();
  for (const claim of claims) {
    const holder = holders.get(claim.path);
    if (holder !== undefined && holder !== claim.clip.id) continue;
    claimed.set(claim.path, [...(claimed.get(claim.path) ?? []), claim]);
  }
  const granted = new Map<number, string>();
  for (const [path, claimants] of claimed) {
    const fitting = claimants.filter(({ isSame }) => isSame ?? claimants.length === 1);
    const most = Math.max(...fitting.map(({ sameFolders = 0 }) => sameFolders));
    const nearest = fitting.filter(({ sameFolders = 0 }) => sameFolders === most);
    if (nearest.length === 1 && nearest[0]) granted.set(nearest[0].clip.id, path);
  }
  return granted;
};

const namesIn = (path: string): string[] => path.split(/[/\\]/).filter(Boolean);

const countSameFolders = (path: string, other: string): number => {
  const others = namesIn(other).reverse();
  const names = namesIn(path).reverse();
  const differing = names.findIndex((name, level) => name !== others[level]);
  return differing < 0 ? names.length : differing;
};

const sureness = ({ isSame }: Claim): number => Number(isSame ?? 0.5);

/** For each clip the first of those that are most surely its own. */
const bestOfEach = (claims: Claim[]): Claim[] => {
  const best = new Map<number, Claim>();
  for (const claim of claims) {
    const before = best.get(claim.clip.id);
    if (!before || sureness(claim) > sureness(before)) best.set(claim.clip.id, claim);
  }
  return [...best.values()];
};

/** Looks for clips in a folder: as deep below it as they were, or directly in it. */
export const findClaims = async (
  chosen: string,
  clips: OfflineClip[],
  check: (paths: string[]) => Promise<boolean[]>,
): Promise<Claim[]> => {
  const existing = async (paths: string[]) => {
    const exist = await check(paths);
    return new Set(paths.filter((_path, index) => exist[index]));
  };
  const separator = chosen.includes('\\') ? '\\' : '/';
  const below = (folder: string, name: string) => folder.replace(/[/\\]+$/, '') + separator + name;
  /** The deepest first. */
  const homesOf = (folder: string): string[] => {
    const names = namesIn(folder);
    return [...names.map((_name, at) => below(chosen, names.slice(at).join(separator))), chosen];
  };

  const folders = [...new Set(clips.map(({ path }) => folderOf(path)))];
  const homes = await existing(folders.flatMap(homesOf));
  const places = clips.map(({ path }) =>
    homesOf(folderOf(path))
      .filter((home) => homes.has(home))
      .map((home) => below(home, baseName(path))),
  );
  const files = await existing(places.flat());
  const claims = clips.flatMap((clip, index) =>
    (places[index] ?? [])
      .filter((path) => files.has(path))
      .map((path) => ({ clip, path, sameFolders: countSameFolders(clip.path, path) })),
  );
  const best = bestOfEach(await compareClaims(claims));
  // In a folder of another wedding, what nobody knows is another's as well.
  const isOthers =
    best.every(({ isSame }) => !isSame) && best.some(({ isSame }) => isSame === false);
  return isOthers ? best.map((claim) => ({ ...claim, isSame: false })) : best;
};

import { baseName, folderOf } from '../shared/base-name.ts';
import { haveSameLength } from '../shared/same-length.ts';

/** Which of the files that are found belongs to which clip. */

export interface OfflineClip {
  id: number;
  path: string;
  /** Seconds; 0 where nobody knows. */
  duration: number;
}

export interface Claim {
  clip: OfflineClip;
  /** Where a file of that name is; the clip's own path when it is back there. */
  path: string;
  /** How many folders above the file are called as they were. */
  sameFolders?: number;
}

const fits = ({ clip }: Claim, length: number, isAlone: boolean): boolean =>
  haveSameLength(clip.duration, length) ?? isAlone;

/**
 * Cameras name the clips of every card alike, and the path is what tells them apart: no two clips
 * may get the same. Where several claim one, its length decides, then the folders it lies in; where
 * they do not, none gets it.
 */
export const grantClaims = (
  claims: Claim[],
  clips: OfflineClip[],
  durations: Record<string, number>,
): Map<number, string> => {
  const holders = new Map(clips.map(({ id, path }) => [path, id]));
  const claimed = new Map<string, Claim[]>();
  for (const claim of claims) {
    const holder = holders.get(claim.path);
    if (holder !== undefined && holder !== claim.clip.id) continue;
    claimed.set(claim.path, [...(claimed.get(claim.path) ?? []), claim]);
  }
  const granted = new Map<number, string>();
  for (const [path, claimants] of claimed) {
    const fitting = claimants.filter((claim) =>
      fits(claim, durations[path] ?? 0, claimants.length === 1),
    );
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
  return clips.flatMap((clip, index) => {
    const path = places[index]?.find((place) => files.has(place));
    return path ? { clip, path, sameFolders: countSameFolders(clip.path, path) } : [];
  });
};

import type { ResolvedPath } from '../../../../common/bridge/media.ts';
import { desktopBridge } from '../../../bridge.ts';
import { watchFiles } from '../../../media/offline-files.ts';
import { isSameList } from '../../../shared/is-same-list.ts';
import { mapSame } from '../../../shared/keep-identity.ts';
import { createRuns } from '../../../shared/latest-run.ts';
import type { PoolClip } from './clips.ts';

/** Footage whose drive went away, and how it is found again. */
export interface Offline {
  checkOfflineClips(): Promise<void>;
  /** Looks for the missing files in a folder that is asked for. */
  relinkOfflineClips(): Promise<void>;
}

/** Copies of one clip may differ by a little in what their headers say. */
const SAME_LENGTH_SECONDS = 1;

type OfflineClip = Pick<PoolClip, 'id' | 'path' | 'duration'>;

export interface Claim {
  clip: OfflineClip;
  /** Where a file of that name is; the clip's own path when it is back there. */
  path: string;
  /** How many folders above the file are called as they were. */
  sameFolders?: number;
}

const fits = ({ clip }: Claim, length: number, isAlone: boolean): boolean =>
  clip.duration > 0 && length > 0
    ? Math.abs(clip.duration - length) <= SAME_LENGTH_SECONDS
    : isAlone;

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

const pathsOf = (clips: OfflineClip[]): string[] => clips.map(({ path }) => path);

const namesIn = (path: string): string[] => path.split(/[/\\]/).filter(Boolean);

/** Where a clip may be in a folder: as deep as it was, or in any folder of its old path that was moved. */
const placesIn = (folder: string, { path }: OfflineClip): string[] => {
  const separator = folder.includes('\\') ? '\\' : '/';
  const names = namesIn(path);
  return names.map((_name, level) =>
    [folder.replace(/[/\\]+$/, ''), ...names.slice(level)].join(separator),
  );
};

const countSameFolders = (path: string, other: string): number => {
  const others = namesIn(other).reverse();
  const names = namesIn(path).reverse();
  const differing = names.findIndex((name, level) => name !== others[level]);
  return differing < 0 ? names.length : differing;
};

interface ClipList<Clip> {
  clips: { read(): Clip[]; subscribe(hear: () => void): () => void };
  setClips(change: (latest: Clip[]) => Clip[], options?: { recordHistory?: boolean }): void;
}

interface OfflineState {
  getState(): { offline: ReadonlySet<number> };
  setState(change: { offline: ReadonlySet<number> }): void;
}

export const createOffline = <Clip extends OfflineClip>(
  { clips, setClips }: ClipList<Clip>,
  state: OfflineState,
) => {
  const runs = createRuns();
  /** Since the film was saved, other cards may have come to lie where its own were. */
  let areCompared = false;

  const setOffline = (missing: number[]) => {
    const { offline } = state.getState();
    const isSame = missing.length === offline.size && missing.every((id) => offline.has(id));
    if (!isSame) state.setState({ offline: new Set(missing) });
  };

  /** Moves the clips to the claimed paths, as far as they are theirs; answers those that moved. */
  const move = async (claims: Claim[], options?: { recordHistory: boolean }) => {
    if (claims.length === 0) return new Map<number, string>();
    const bridge = desktopBridge();
    const probed = await bridge?.probeDurations([...new Set(claims.map(({ path }) => path))]);
    const granted = grantClaims(claims, clips.read(), probed?.durationsByPath ?? {});
    const asked = new Map(claims.map(({ clip }) => [clip.id, clip.path]));
    setClips(
      (latest) =>
        mapSame(latest, (clip) => {
          const path = granted.get(clip.id);
          return path && clip.path === asked.get(clip.id) ? { ...clip, path } : clip;
        }),
      options,
    );
    return granted;
  };

  /** Takes in where the files of the clips were found. */
  const learn = async (paths: string[], found: ResolvedPath[]) => {
    const still = runs.begin();
    const asked = clips.read();
    if (asked.length === 0) return setOffline([]);
    if (!isSameList(pathsOf(asked), paths)) return;
    try {
      // What was away may have come back as another card with the same names.
      const { offline } = state.getState();
      const claims = asked.flatMap((clip, index) => {
        const { path, exists } = found[index] ?? { path: '', exists: false };
        const isKnown = areCompared && path === clip.path && !offline.has(clip.id);
        return exists && !isKnown ? { clip, path } : [];
      });
      const moved = await move(claims, { recordHistory: false });
      areCompared = true;
      const claimed = new Set(claims.map(({ clip }) => clip.id));
      const missing = asked.filter(({ id }, index) =>
        claimed.has(id) ? !moved.has(id) : !found[index]?.exists,
      );
      if (still()) setOffline(missing.map(({ id }) => id));
    } catch {
      // What is known stays until the next look.
    }
  };

  const checkOfflineClips = async () => {
    const paths = pathsOf(clips.read());
    const found = await desktopBridge()
      ?.resolveMediaPaths(paths)
      .catch(() => null);
    if (found?.length === paths.length) await learn(paths, found);
  };

  return {
    checkOfflineClips,

    relinkOfflineClips: async () => {
      const bridge = desktopBridge();
      const chosen = await bridge?.selectFolder();
      if (!bridge || !chosen) return;
      const { offline } = state.getState();
      const wanted = clips.read().filter(({ id, path }) => offline.has(id) && path);
      const places = wanted.map((clip) => placesIn(chosen, clip));
      try {
        const exist = await bridge.checkFilesExist(places.flat());
        const found = new Set(places.flat().filter((_path, index) => exist[index]));
        const claims = wanted.flatMap((clip, index) => {
          const path = places[index]?.find((place) => found.has(place));
          return path ? { clip, path, sameFolders: countSameFolders(clip.path, path) } : [];
        });
        await move(claims);
      } catch {
        return;
      }
      await checkOfflineClips();
    },

    follow: () => {
      const watch = watchFiles(() => pathsOf(clips.read()), learn);
      let paths = pathsOf(clips.read());
      const stop = clips.subscribe(() => {
        const now = pathsOf(clips.read());
        if (isSameList(now, paths)) return;
        paths = now;
        watch.look();
      });
      return () => {
        runs.drop();
        stop();
        watch.stop();
      };
    },
  };
};

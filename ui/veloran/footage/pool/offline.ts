/*
 * Keeps the set of clips whose files are missing, and moves clips to where their files turn up.
 * The watch that follow starts and checkOfflineClips both pass what they found to learn, which
 * claims new paths for clips; relinkOfflineClips makes its claims from a chosen folder instead. In
 * both cases move applies the claims that are granted, and clips that got none stay offline. A
 * change of paths in the list makes the watch look again.
 */
import type { ResolvedPath } from '../../../../common/bridge/media.ts';
import { askFor } from '../../../../common/media/source.ts';
import { desktopBridge } from '../../../bridge.ts';
import { chooseFolder } from '../../../media/choose-folder.ts';
import { type Claim, findClaims, grantClaims, type OfflineClip } from '../../../media/claims.ts';
import { findInFoundFolders, noteFound } from '../../../media/found-folders.ts';
import { watchFiles } from '../../../media/offline-files.ts';
import { tellOthers } from '../../../media/relink.ts';
import { isSameList } from '../../../shared/is-same-list.ts';
import { mapSame } from '../../../shared/keep-identity.ts';
import { createRuns } from '../../../shared/latest-run.ts';

/** Footage whose drive went away, and how it is found again. */
export interface Offline {
  checkOfflineClips(): Promise<void>;
  /** Looks for the missing files in a folder that is asked for. */
  relinkOfflineClips(): Promise<void>;
}

const pathsOf = (clips: OfflineClip[]): string[] => clips.map(({ path }) => path);

/**
 * The part of a pool that is needed here. It keeps the pool's own clip type, so that a moved clip
 * has all its other fields still.
 */
interface ClipList<Clip> {
  clips: { getState(): Clip[]; subscribe(hear: () => void): () => void };
  setClips(change: (latest: Clip[]) => Clip[], options?: { recordHistory?: boolean }): void;
}

interface OfflineState {
  getState(): { offline: ReadonlySet<number> };
  /**
   * Is given just this one field, so the store must merge it into the rest of its state.
   */
  setState(change: { offline: ReadonlySet<number> }): void;
}

export const createOffline = <Clip extends OfflineClip>(
  { clips, setClips }: ClipList<Clip>,
  state: OfflineState,
) => {
  // Tells whether a look is still the latest, so that an older one that ends late does not
  // overwrite the result.
  const runs = createRuns();

  const setOffline = (missing: number[]) => {
    const { offline } = state.getState();
    // The same ids in another order are no change: the set stays the same object and the state is
    // not touched.
    const isSame = missing.length === offline.size && missing.every((id) => offline.has(id));
    if (!isSame) state.setState({ offline: new Set(missing) });
  };

  /** Moves the clips to the claimed paths, as far as they are theirs; answers those that moved. */
  const move = (claims: Claim[], options?: { recordHistory: boolean }): Map<number, string> => {
    if (claims.length === 0) return new Map();
    const granted = grantClaims(claims, clips.getState());
    // The paths from before the move are needed twice: a clip that got another path in the
    // meantime is left alone, and noteFound is told the old path with the new one.
    const asked = new Map(claims.map(({ clip }) => [clip.id, clip.path]));
    setClips(
      (latest) =>
        mapSame(latest, (clip) => {
          const path = granted.get(clip.id);
          return path && clip.path === asked.get(clip.id) ? { ...clip, path } : clip;
        }),
      options,
    );
    noteFound(new Map([...granted].map(([id, path]) => [asked.get(id) ?? path, path])));
    return granted;
  };

  /** Takes in where the files of the clips were found. */
  const learn = async (paths: string[], found: ResolvedPath[]) => {
    const still = runs.begin();
    const asked = clips.getState();
    if (asked.length === 0) return setOffline([]);
    // The answers belong to the clips by their place in the list, so those for another list would
    // mark the wrong clips.
    if (!isSameList(pathsOf(asked), paths)) return;
    try {
      // Their disk may have another name now.
      const elsewhere = asked.flatMap((clip, index) => {
        // No answer for a clip counts as a file that does not exist.
        const { path = clip.path, exists } = found[index] ?? {};
        return exists && path !== clip.path ? { clip, path } : [];
      });
      const away = asked.filter((_clip, index) => !found[index]?.exists);
      const claims = [...elsewhere, ...(await findInFoundFolders(away))];
      const moved = move(claims, { recordHistory: false });
      const claimed = new Set(claims.map(({ clip }) => clip.id));
      // For a clip with a claim only the grant counts: its file may exist under another path, but
      // if that was refused, the clip is still missing.
      const missing = asked.filter(({ id }, index) =>
        claimed.has(id) ? !moved.has(id) : !found[index]?.exists,
      );
      // The moves above stand even if a newer look has begun; which clips are missing is then left
      // to that one.
      if (still()) setOffline(missing.map(({ id }) => id));
    } catch {
      // What is known stays until the next look.
    }
  };

  const checkOfflineClips = async () => {
    const asked = askFor(clips.getState());
    const [paths] = asked;
    const found = await desktopBridge()
      ?.resolveMediaPaths(...asked)
      .catch(() => null);
    // Without a bridge, after a failure or with an answer of another length, what is known stays.
    if (found?.length === paths.length) await learn(paths, found);
  };

  return {
    checkOfflineClips,

    relinkOfflineClips: async () => {
      const bridge = desktopBridge();
      const chosen = await chooseFolder();
      if (!bridge || !chosen) return;
      // More may have gone since the last look.
      await checkOfflineClips();
      // Read only after the check, which may have found some clips again or missed others.
      const { offline } = state.getState();
      const wanted = clips.getState().filter(({ id, path }) => offline.has(id) && path);
      try {
        const claims = await findClaims(chosen, wanted, bridge.checkFilesExist);
        // Without options this goes into the history, since the user asked for it and may want it
        // back.
        const moved = move(claims);
        // Passes on all the claims, also those that were not granted here.
        tellOthers(claims);
        setOffline([...offline].filter((id) => !moved.has(id)));
      } catch {
        // What is known stays.
      }
    },

    follow: () => {
      const watch = watchFiles(clips.getState, learn);
      let paths = pathsOf(clips.getState());
      const stop = clips.subscribe(() => {
        const now = pathsOf(clips.getState());
        // A new tag or length changes the clips but not their paths, and needs no new look.
        if (isSameList(now, paths)) return;
        paths = now;
        watch.look();
      });
      return () => {
        // A look still under way then no longer sets which clips are offline.
        runs.drop();
        stop();
        watch.stop();
      };
    },
  };
};

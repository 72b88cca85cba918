import { createStore, type StoreApi } from 'zustand/vanilla';
import type { SourceFile } from '../../common/media/source.ts';
import type { OfflineClip } from '../media/claims.ts';
import type { DerivedStore } from '../shared/derive-store.ts';
import { createOffline } from '../veloran/footage/pool/offline.ts';

/** Sound recorders whose drive went away. They are found again as clips are. */
export interface RecordersAway {
  /** By their places in the list. */
  state: StoreApi<{ offline: ReadonlySet<number> }>;
  /** Looks for them in a folder that is asked for. */
  relink(): Promise<void>;
  /** Looks after them until the returned function is called. */
  follow(): () => void;
}

/** `onMove` hears where they lie now, by where they were. */
export const createRecordersAway = <State>(
  chapter: DerivedStore<State>,
  pathsIn: (state: State) => string[],
  onMove: (moved: Map<string, string>) => void,
  /** Files with what the movie notes of them. */
  sourcesOf: (paths: string[]) => SourceFile[],
): RecordersAway => {
  const state: RecordersAway['state'] = createStore(() => ({ offline: new Set() }));
  const clips = {
    getState: (): OfflineClip[] =>
      sourcesOf(pathsIn(chapter.getState())).map((file, id) => ({
        ...{ ...file, id },
        duration: file.duration ?? 0,
      })),
    subscribe: (hear: () => void) => chapter.subscribe(hear),
  };
  const setClips = (change: (latest: OfflineClip[]) => OfflineClip[]): void => {
    const before = clips.getState();
    const after = change(before);
    const moved = before.flatMap(({ path }, place): [string, string][] => {
      const now = after[place]?.path ?? path;
      return now === path ? [] : [[path, now]];
    });
    if (moved.length > 0) onMove(new Map(moved));
  };
  const { relinkOfflineClips, follow } = createOffline({ clips, setClips }, state);
  return { state, relink: relinkOfflineClips, follow };
};

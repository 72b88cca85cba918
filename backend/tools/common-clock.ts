import { settleClocks } from '../../common/sound/settle-clocks.ts';
import { type SourceClock, type SyncEdge, solveClocks } from '../../common/sound/source-clocks.ts';
import type { SyncProfile } from '../../common/sound/sync-profile.ts';
import { type SyncThread, withSyncThread } from './sync-thread.ts';

export interface Recording {
  envelope: Float64Array;
  /** Seconds. */
  duration: number;
  /** Compared with all others; these come first. */
  isRecorder: boolean;
}

/** What two recordings tell of each other's clock, if they tell it surely. */
const edgeOf = (profile: SyncProfile): Omit<SyncEdge, 'a' | 'b'> | null => {
  if (!profile.trusted || profile.ambiguous || profile.score < 0.18) return null;
  const windows = profile.candidates.filter(({ kind }) => kind !== 'global');
  const positions = new Set(windows.map(({ source_start }) => source_start)).size;
  if (positions < 2 || profile.matches < 2) return null;
  return { offset: profile.offset, rate: 1 + profile.drift, score: profile.score };
};

/** Compares every recorder with all other recordings. */
const findEdges = async (sync: SyncThread, recordings: Recording[]): Promise<SyncEdge[]> => {
  for (const { envelope } of recordings) await sync('addReference', envelope);
  const edges: SyncEdge[] = [];
  const compare = async (a: number, b: number): Promise<boolean> => {
    const { envelope } = recordings[b] as Recording;
    const edge = edgeOf(await sync('profile', envelope, a));
    if (edge) edges.push({ a, b, ...edge });
    return edge !== null;
  };
  for (const [other, { isRecorder }] of recordings.entries())
    for (let recorder = 0; recorder < other && recordings[recorder]?.isRecorder; recorder++) {
      const isPlaced = await compare(recorder, other);
      if (!isPlaced && !isRecorder) await compare(other, recorder);
    }
  return edges;
};

/** The first recording's clock, on which others lie by their sound; those without a place have none. */
export const findCommonClock = async (
  recordings: Recording[],
  signal?: AbortSignal,
): Promise<{ clocks: (SourceClock | undefined)[]; edges: SyncEdge[] }> => {
  const edges = await withSyncThread(signal, (sync) => findEdges(sync, recordings));
  const clocks = solveClocks(recordings.length, edges);
  return { edges, clocks: settleClocks(clocks, recordings, edges) };
};

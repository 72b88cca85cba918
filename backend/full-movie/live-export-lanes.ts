import type { LiveSyncRow } from '../../common/films/live-chapter.ts';
import type { AudioLane, VideoSlice } from '../../common/films/timeline-slices.ts';
import { recorderPieces } from './recorder-pieces.ts';

/** How loud a clip's own sound stays under a synced recorder, in an editor. */
export const LIVE_BED_DB = -12;

export interface SoundFacts {
  duration?: number;
  hasAudio?: boolean;
}

export interface LiveExport {
  video?: VideoSlice[];
  sync?: LiveSyncRow[];
  /** By path; nothing is known of the files that are missing in it. */
  media?: ReadonlyMap<string, SoundFacts>;
  bedDb?: number;
}

/** Sound for an editor: the clips' own all along, and over it each recorder in its place. */
export const liveExportLanes = ({
  video = [],
  sync = [],
  media = new Map(),
  bedDb = LIVE_BED_DB,
}: LiveExport): AudioLane[] =>
  video.flatMap(({ file, tlStart, tlEnd, srcIn = 0 }) => {
    if (!(tlEnd > tlStart)) return [];
    const recorders = sync.flatMap((row) => {
      const { recorder, offset, drift = 0 } = row;
      const duration = media.get(recorder ?? '')?.duration ?? 0;
      const isSynced = row.file === file && row.status === 'synced' && duration > 0;
      return isSynced && recorder && offset !== undefined
        ? [{ file: recorder, duration, offset, drift }]
        : [];
    });
    const pieces = recorderPieces(recorders, tlEnd - tlStart);
    const gainDb = pieces.length > 0 ? bedDb : 0;
    const bed = media.get(file)?.hasAudio !== false;
    return [
      ...(bed ? [{ file, tlStart, tlEnd, srcIn, gainDb }] : []),
      ...pieces.map(({ start, end, ...source }) => ({
        ...{ ...source, tlStart: tlStart + start, tlEnd: tlStart + end, gainDb: 0 },
      })),
    ];
  });

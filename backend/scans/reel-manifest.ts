import type { ReelManifestRow } from '../../common/bridge/scans.ts';

/** A source's sound at its place on the joined sound of all. */
export interface PlacedSound
  extends Omit<ReelManifestRow, 'reelStart' | 'sourceStart' | 'duration'> {
  start: number;
  end: number;
}

/** The stretches of sources that a reel holds. */
export const reelManifest = (
  sounds: PlacedSound[],
  reelStart: number,
  reelEnd: number,
): ReelManifestRow[] =>
  sounds.flatMap(({ start, end, ...source }) => {
    const from = Math.max(start, reelStart);
    const duration = Math.min(end, reelEnd) - from;
    if (duration <= 0) return [];
    return [{ ...source, reelStart: from - reelStart, sourceStart: from - start, duration }];
  });

/*
 * Gives a component the peaks of a song from the cache, or else loads them through the desktop
 * bridge and renders again when they arrive.
 */
import { useEffect, useState } from 'react';
import { desktopBridge } from '../../bridge.ts';
import type { SongFile } from './model/song-file.ts';
import { cachedSongPeaks, loadSongPeaks, type SongPeaks } from './song-peaks.ts';

/** A song's waveform: undefined while it is being made, null when it cannot be had. */
export const useSongPeaks = (
  { path, selectionRevision }: SongFile,
  points?: number,
): SongPeaks | null | undefined => {
  const [loaded, setLoaded] = useState<SongPeaks | null>();

  useEffect(() => {
    const song = { path, selectionRevision };
    const fetch = desktopBridge()?.audioWaveform;
    let isWanted = true;
    const known = cachedSongPeaks(song, points);
    // Clears what an earlier song left in the state; without a bridge to load from, null is final.
    setLoaded(known ?? (fetch ? undefined : null));
    if (!fetch || known) return;
    loadSongPeaks(song, fetch, points)
      .then((peaks) => isWanted && setLoaded(peaks))
      .catch(() => isWanted && setLoaded(null));
    // An answer that comes after a change of song or an unmount is dropped.
    return () => {
      isWanted = false;
    };
  }, [path, selectionRevision, points]);

  // Read while rendering too, so cached peaks need not wait for the effect.
  return cachedSongPeaks({ path, selectionRevision }, points) ?? loaded;
};

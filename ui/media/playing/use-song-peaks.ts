import { useEffect, useState } from 'react';
import { desktopBridge } from '../../bridge.ts';
import type { SongFile } from './model/song-file.ts';
import { cachedSongPeaks, loadSongPeaks, type SongPeaks } from './song-peaks.ts';

/** A song's waveform, as soon as it is there; one that cannot be had stays null. */
export const useSongPeaks = (
  { path, selectionRevision }: SongFile,
  points?: number,
): SongPeaks | null => {
  const [loaded, setLoaded] = useState<SongPeaks | null>(null);

  useEffect(() => {
    const song = { path, selectionRevision };
    const fetch = desktopBridge()?.audioWaveform;
    let isWanted = true;
    setLoaded(null);
    if (!fetch || cachedSongPeaks(song, points)) return;
    loadSongPeaks(song, fetch, points)
      .then((peaks) => isWanted && setLoaded(peaks))
      .catch(() => {});
    return () => {
      isWanted = false;
    };
  }, [path, selectionRevision, points]);

  return cachedSongPeaks({ path, selectionRevision }, points) ?? loaded;
};

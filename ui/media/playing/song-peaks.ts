import type { WaveformData } from '../../../common/bridge/media.ts';
import { createSingleFlight } from '../../../common/single-flight.ts';
import type { SongFile } from './model/song-file.ts';

/** The waveforms of whole song files: each point's maximum, then its minimum, from -1 to 1. */
export type SongPeaks = Float32Array<ArrayBuffer>;

export type FetchPeaks = (path: string, points: number) => Promise<WaveformData | null>;

/** Enough for the music's timeline at any zoom. */
export const FINE_PEAKS = 262_144;
/** Enough for a whole song across a window. */
export const COARSE_PEAKS = 32_768;

const MOST_KEPT = 8;
const kept = new Map<string, SongPeaks>();
const flights = createSingleFlight<SongPeaks | null>();

export const songPeaksKey = ({ path, selectionRevision = 0 }: SongFile, points: number): string =>
  JSON.stringify([path, selectionRevision, points]);

export const cachedSongPeaks = (song: SongFile, points = FINE_PEAKS): SongPeaks | null =>
  (song.path && kept.get(songPeaksKey(song, points))) || null;

/** Null when the file holds no sound; rejects when it cannot be read. */
export const loadSongPeaks = async (
  song: SongFile,
  fetch: FetchPeaks,
  points = FINE_PEAKS,
): Promise<SongPeaks | null> => {
  const key = songPeaksKey(song, points);
  return (
    kept.get(key) ??
    flights.run(key, async () => {
      const waveform = await fetch(song.path, points);
      if (!waveform?.data) return null;
      const { buffer, byteOffset, byteLength } = waveform.data;
      // Read in place: a copy of so many points would hold up the page.
      const peaks = new Float32Array(buffer, byteOffset, byteLength / 4);
      kept.set(key, peaks);
      const [oldest] = kept.keys();
      if (oldest !== undefined && kept.size > MOST_KEPT) kept.delete(oldest);
      return peaks;
    })
  );
};

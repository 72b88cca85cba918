import type { Bytes } from '../../../common/bridge/media.ts';
import { createSingleFlight } from '../../../common/single-flight.ts';
import { desktopBridge } from '../../bridge.ts';
import { createWorkerDesk } from '../../shared/worker-desk.ts';
import { clipVersion } from '../file-address.ts';
import type { SongBytes } from './blob-worker.ts';
import BlobWorker from './blob-worker.ts?worker&inline';
import { type SongFile, songFileKey } from './model/song-file.ts';

/** Whole song files, as players need them. */

const MOST_KEPT = 2;
export const SONG_BLOB_CACHE_BYTES = 32 * 1024 * 1024;

const TYPES: Record<string, string> = {
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  m4a: 'audio/mp4',
  mp4: 'audio/mp4',
  aac: 'audio/aac',
  flac: 'audio/flac',
  ogg: 'audio/ogg',
  aiff: 'audio/aiff',
  aif: 'audio/aiff',
};

const makeBlob = createWorkerDesk<SongBytes, Blob>(() => new BlobWorker(), 'Song unavailable');

interface KeptSong {
  blob: Blob;
  /** Of its file: songs are exported anew to where they lay. */
  version: string | null;
}

/** The one used last stands at the end. */
const kept = new Map<string, KeptSong>();
const flights = createSingleFlight<Blob>();

const typeOf = (path: string): string => TYPES[path.split('.').at(-1)?.toLowerCase() ?? ''] ?? '';

const keep = (key: string, song: KeptSong): void => {
  kept.delete(key);
  if (song.blob.size > SONG_BLOB_CACHE_BYTES) return;
  kept.set(key, song);
  let bytes = 0;
  for (const { blob } of kept.values()) bytes += blob.size;
  for (const [oldest, { blob }] of kept) {
    if (kept.size <= MOST_KEPT && bytes <= SONG_BLOB_CACHE_BYTES) return;
    kept.delete(oldest);
    bytes -= blob.size;
  }
};

/** What was kept cannot be played: the file is read anew next time. */
export const forgetSongBlob = (song: SongFile): void => {
  kept.delete(songFileKey(song));
};

/** Rejects when the file cannot be read or is empty. */
export const loadSongBlob = async (
  song: SongFile,
  read: (path: string) => Promise<Bytes | null>,
): Promise<Blob> => {
  const key = songFileKey(song);
  const version = await clipVersion(desktopBridge(), song.path);
  const known = kept.get(key);
  // One that is away still plays.
  if (known && (version === null || version === known.version)) {
    keep(key, known);
    return known.blob;
  }
  return flights.run(key, async () => {
    const bytes = await read(song.path);
    if (!bytes?.length) throw new Error('Song unavailable');
    const blob = await makeBlob({ bytes, type: typeOf(song.path) }, [bytes.buffer]);
    keep(key, { blob, version });
    return blob;
  });
};

import type { StoreApi } from 'zustand/vanilla';
import type { MusicBed, Song, SongAnalysis } from '../../../common/films/songs.ts';

export interface MusicState {
  bed: 'idle' | 'building' | 'done' | 'error';
  analysisError: string;
}

/** The film's songs, what the service heard in them, and the one file they are mixed into. */
export interface Music {
  state: StoreApi<MusicState>;
  /** The sections, the cut map and the analyses follow. */
  changeSongs(songs: Song[], options?: { resetAnalysis?: boolean }): void;
  /** Null when it failed or something newer began; callers at the same time share one run. */
  analyse(): Promise<Record<string, SongAnalysis> | null>;
  cancelAnalysis(): void;
  /** The current bed, or a new one; null when songs changed meanwhile. Rejects when it fails. */
  buildBed(): Promise<MusicBed | null>;
  /** Follows the songs until the returned function is called. */
  follow(): () => void;
}

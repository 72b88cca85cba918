import type { Song } from '../films/songs.ts';
import type { DraftProgress } from '../progress/film-progress.ts';
import { pushed, request } from './define.ts';

/** Where a song falls silent. */
export interface SongEndingFacts {
  /** Seconds at its end. */
  trailingSilence: number;
  silenceRanges: { start: number; end: number }[];
}

export interface MusicBedResult {
  ok: boolean;
  path?: string;
  /** Seconds. */
  duration?: number;
  error?: string;
}

export const renderChannels = {
  'veloran-build-draft': request<(input: unknown) => unknown>({ isComing: true }),
  'build-veloran-timeline-preview': request<(input: unknown) => unknown>({ isComing: true }),
  'build-veloran-music-bed': request<(songs: Song[]) => MusicBedResult>({
    isComing: true,
  }).packing((songs) => ({ songs })),
  'song-ending-analysis': request<
    (songPath: string, duration: number) => SongEndingFacts
  >().packing((songPath, duration) => ({ songPath, duration })),
  'render-from-spec': request<(input: unknown) => unknown>({ isComing: true }),
};

export const renderEvents = {
  'render-progress': pushed<{ pct: number }>(),
  'veloran-timeline-preview-progress': pushed<{ completed: number; total: number }>(),
  'veloran-draft-progress': pushed<DraftProgress>(),
};

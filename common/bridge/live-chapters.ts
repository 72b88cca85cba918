import type { LiveChapterResult } from '../films/live-chapter.ts';
import { pushed, request } from './define.ts';
import type { Failure } from './failure.ts';

export interface LiveChapterRequest {
  /** The chapter's identity on its page. */
  key: string;
  /** 1 to 100 videos, in the order of the chapter. */
  files: string[];
  /** Files of sound recorders, 5 at most. */
  recorders?: string[];
  /** The prepared chapter to render; without one it is prepared. */
  prepared?: LiveChapterResult | null;
}

export const liveChapterChannels = {
  'live-chapter-prepare': request<
    (input: LiveChapterRequest) => ({ ok: true } & LiveChapterResult) | Failure
  >({ rule: 'main' }),
  'live-chapter-cancel': request<(key: string) => void>({ rule: 'main' }),
  'live-chapter-discard-export': request<(path: string) => boolean>({ rule: 'main' }),
};

export const liveChapterEvents = {
  /** 0 to 100. */
  'live-chapter-progress': pushed<{ key: string; pct: number }>(),
};

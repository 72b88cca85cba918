import { progress, pushed, request } from './define.ts';

export const fullMovieChannels = {
  'run-zaze': request<
    (opts: Record<string, unknown>, onProgress?: (progress: unknown) => void) => unknown
  >().reporting('zaze-progress', (_newId, opts, onProgress) => ({
    send: opts,
    hear: (event: unknown) => onProgress?.(event),
  })),
  'zaze-state': request<() => unknown>(),
  'zaze-cancel': request<() => boolean>(),
  'zaze-build-xml': request<(input: unknown) => unknown>(),
  'zaze-render-hd': request<(input: unknown) => unknown>(),
  'zaze-hd-status': request<() => unknown>(),
  'zaze-render-hd-cancel': request<() => { ok: true }>(),
  'zaze-cache-proxy': request<(input: unknown) => unknown>(),
  'zaze-watch': request<(input: unknown) => unknown>(),
  'ceremony-recorders-prepare': request<(input: unknown) => unknown>({
    rule: 'main',
  }),
  'live-chapter-prepare': request<(input: unknown) => unknown>({
    rule: 'main',
  }),
  'live-chapter-cancel': request<(key: string) => void>({
    rule: 'main',
  }),
  'live-chapter-discard-export': request<(path: string) => boolean>({
    rule: 'main',
  }),
  'full-movie-open-in-editor': request<(input: unknown) => unknown>(),
  'full-movie-export': request<(input: unknown) => unknown>(),
  'full-movie-export-cancel': request<() => { ok: true }>(),
};

export const fullMovieEvents = {
  'zaze-state': pushed<unknown>(),
  'zaze-progress': progress<{ pct: number; stage: string }>(),
  'zaze-hd-progress': pushed<unknown>(),
  'live-chapter-progress': pushed<{ key: string; pct: number }>(),
  'full-movie-export-progress': pushed<{ pct: number }>(),
};

import { progress, request } from './define.ts';

export const studioChannels = {
  'open-studio': request<(payload?: unknown) => { ok: true }>(),
  'close-studio': request<() => { ok: true }>(),
  'studio-save-edit': request<
    (projectId: string, data: unknown) => { ok: true } | { ok: false; error: string }
  >().packing((projectId, data) => ({ projectId, data })),
  'studio-load-edit': request<(projectId: string) => unknown>().packing((projectId) => ({
    projectId,
  })),
  'studio-export-video': request<
    (opts: Record<string, unknown>, onProgress?: (pct: number) => void) => unknown
  >({ isComing: true }).reporting('studio-export-progress', (_newId, opts, onProgress) => ({
    send: opts,
    hear: (event: { pct: number }) => {
      if (typeof event.pct === 'number') onProgress?.(event.pct);
    },
  })),
  'studio-export-cancel': request<() => { ok: true }>(),
};

export const studioEvents = {
  'studio-export-progress': progress<{ pct: number }>(),
};

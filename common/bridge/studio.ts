import { progress, request } from './define.ts';
import type { Failure } from './failure.ts';

/** What the Studio opens with: a local film's folder, a cloud film's clip list, or neither. */
export interface StudioPayload {
  projectId?: string | null;
  projectName?: string;
  /** The film's clip list is its `selected_clips.json`. */
  outputDir?: string;
  /** Where a finished cloud job keeps its clip list. */
  selectedClipsUrl?: string;
  /** For development: what the page leaves out. */
  debug?: { noPoster?: boolean; noWave?: boolean; noVideo?: boolean };
}

export const studioChannels = {
  'open-studio': request<(payload?: StudioPayload) => { ok: true }>(),
  'close-studio': request<() => { ok: true }>(),
  'studio-save-edit': request<
    (projectId: string, data: unknown) => { ok: true } | Failure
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

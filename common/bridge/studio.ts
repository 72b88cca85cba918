import type { EditorSongLane } from '../films/editor-clips.ts';
import type { SelectedClipRow } from '../films/selected-clips.ts';
import { progress, pushed, request, sync } from './define.ts';
import type { Failure } from './failure.ts';

/** What the Studio opens with: a local film's folder, a cloud film's clip list, or neither. */
export interface StudioPayload {
  projectId?: string | null;
  projectName?: string;
  /** The film's cloud job: each film of a project has an edit of its own. */
  jobId?: string | null;
  /** When that job was begun, in milliseconds since 1970. */
  madeAt?: number;
  /** The film's own, where its project may have others by now. */
  songs?: EditorSongLane[];
  /** The film's clip list is its `selected_clips.json`. */
  outputDir?: string;
  /** Where a finished cloud job keeps its clip list. */
  selectedClipsUrl?: string;
  /** For development: what the page leaves out. */
  debug?: { noPoster?: boolean; noWave?: boolean; noVideo?: boolean };
}

/** A song under the film; all times in seconds. */
export interface StudioExportSong extends EditorSongLane {
  /** How long it is heard; to the film's end if absent. */
  durSec?: number;
  /** 1 if absent. */
  gain?: number;
}

export type FilmQuality = '4k' | '1080p' | '720p';

export interface StudioExportRequest {
  /** In the film's order. */
  clips: SelectedClipRow[];
  songs?: StudioExportSong[];
  /** 1080p if absent. */
  quality?: FilmQuality;
  /** The project's footage, whether or not it is in the film. */
  footage?: string[];
  /** The project's name. */
  suggestedName?: string;
  /** For development: the film's path, without asking for it. */
  outPath?: string;
}

export type StudioExportResult =
  | { ok: true; path: string }
  | { ok: false; cancelled: true }
  | { ok: false; cancelled?: false; error: string };

type SaveReply = { ok: true } | Failure;

const packEdit = (projectId: string, data: unknown) => ({ projectId, data });

/** An edit as it lies on the disk. */
export interface KeptEdit {
  /** What it is loaded by. */
  id: string;
  /** In milliseconds since 1970. */
  savedAt: number;
}

/** Where files of a project lay, and where they lie now. */
export interface MovedFiles {
  projectId: string;
  moved: [from: string, to: string][];
}

export const studioChannels = {
  'open-studio': request<(payload?: StudioPayload) => { ok: true }>(),
  'close-studio': request<() => { ok: true }>(),
  'studio-save-edit': request<(projectId: string, data: unknown) => SaveReply>().packing(packEdit),
  /** The same, for a page that is being left. */
  'studio-save-edit-sync':
    sync<(projectId: string, data: unknown) => SaveReply>().packing(packEdit),
  'studio-load-edit': request<(projectId: string) => unknown>().packing((projectId) => ({
    projectId,
  })),
  /** The edits of all films of a project. */
  'studio-list-edits': request<(projectId: string) => KeptEdit[]>().packing((projectId) => ({
    projectId,
  })),
  /** Its edits follow, and the Studio that has one of them open. */
  'studio-move-files': request<(files: MovedFiles) => { ok: true }>(),
  'studio-export-video': request<
    (film: StudioExportRequest, onProgress?: (pct: number) => void) => StudioExportResult
  >().reporting('studio-export-progress', (_newId, film, onProgress) => ({
    send: film,
    hear: (event: { pct: number }) => {
      if (typeof event.pct === 'number') onProgress?.(event.pct);
    },
  })),
  'studio-export-cancel': request<() => { ok: true }>(),
};

export const studioEvents = {
  'studio-files-moved': pushed<MovedFiles>(),
  'studio-export-progress': progress<{ pct: number }>(),
};

import type { BuiltDocumentary } from '../films/documentary.ts';
import type { EditorClip, EditorSongLane } from '../films/editor-clips.ts';
import type { SongEnding } from '../films/song-contract.ts';
import { request } from './define.ts';
import type { Failure } from './failure.ts';

/** Films as timelines for editing applications. */

/** Why a timeline waits in the file manager for its import by hand. */
export type ManualImportReason =
  | 'premiere-not-found'
  | 'fcp-not-found'
  | 'resolve-not-found'
  /** DaVinci Resolve is there without its scripting library. */
  | 'no-scripting'
  /** How the import by its scripting interface ended. */
  | 'NOCONNECT'
  | 'NOPROJECT'
  | 'NOIMPORT'
  | 'TIMEOUT'
  | 'UNKNOWN'
  | 'SPAWNFAIL';

export type EditorOpenResult =
  /** The editor was started with the file. */
  | { ok: true; opened: true; file: string; app?: string }
  /** The file waits in the file manager. */
  | { ok: true; opened?: false; manual?: true; file: string; reason?: ManualImportReason }
  | Failure;

/** A mark on the timeline. */
export interface ReviewMarker {
  /** Seconds of the film; 0 if absent. */
  sec?: number;
  /** "Review" if absent. */
  name?: string;
  note?: string;
}

/** A film for an editor. */
export interface EditorExportRequest {
  clips: EditorClip[];
  songs?: EditorSongLane[];
  songEnding?: SongEnding | null;
  /** The project's name, or the title under which the film is delivered. */
  name?: string;
  /** What the film is called; "Highlights" if absent. */
  label?: string;
  /** Built from all of the film's sources, its documentary included. */
  editableFilm?: boolean;
  documentary?: BuiltDocumentary | null;
}

export interface OpenInEditorRequest extends EditorExportRequest {
  round?: number;
  /** In any case; "fcpxml" if absent. */
  format?: string;
  /** Premiere Pro if absent. */
  editor?: 'premiere' | 'davinci' | 'fcp';
}

export interface OpenInResolveRequest extends EditorExportRequest {
  /** Places of the marked clips. */
  flagged?: number[];
  markers?: ReviewMarker[];
}

export interface CeremonyResolveRequest {
  xmlPath: string;
  /** Places of the clips to look at again. */
  reviewedIndexes?: number[];
  reviewMarkers?: ReviewMarker[];
  /** The chapter's name; the ceremony's if absent. */
  label?: string;
}

export interface ExportTimelineRequest {
  /** A clip list in this folder comes before `clips`. */
  outputDir: string;
  clips?: { path: string; duration?: number }[];
  outputName?: string;
  /** In any case; "fcpxml" if absent. */
  format?: string;
}

export interface SaveTimelineRequest {
  clips: EditorClip[];
  songs?: EditorSongLane[];
  /** The project's footage, whether or not it is in the film. */
  footage?: string[];
  format?: string;
  suggestedName?: string;
}

export type SaveTimelineResult =
  | { ok: true; path: string }
  | { ok: false; cancelled: true }
  | { ok: false; cancelled?: false; error: string };

export const timelineChannels = {
  /** Answers the file's path. */
  'export-timeline-xml': request<(input: ExportTimelineRequest) => string>(),
  'export-xml-from-clips': request<(input: SaveTimelineRequest) => SaveTimelineResult>(),
  'open-timeline-in-editor': request<(input: OpenInEditorRequest) => EditorOpenResult>(),
  'open-timeline-in-resolve': request<(input: OpenInResolveRequest) => EditorOpenResult>(),
  'open-timeline-in-fcp': request<(input: EditorExportRequest) => EditorOpenResult>(),
  /** Whether an application took the ceremony's timeline. */
  'zaze-open-premiere': request<(xmlPath: string) => boolean>(),
  'zaze-open-resolve': request<(input: CeremonyResolveRequest) => EditorOpenResult>(),
  'zaze-open-fcp': request<(fcpxmlPath: string) => EditorOpenResult>(),
  /** For development only. */
  'local-corrections': request<(input: unknown) => unknown>({ isUncalled: true }),
};

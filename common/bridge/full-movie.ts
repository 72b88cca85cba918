import type { TIMELINE_KIND } from '../films/chapter-kinds.ts';
import type { EditorClip, EditorSongLane } from '../films/editor-clips.ts';
import type { LiveChapterResult } from '../films/live-chapter.ts';
import type { SongEnding } from '../films/song-contract.ts';
import type { AudioLane, VideoSlice } from '../films/timeline-slices.ts';
import type { JsonRecord } from '../record.ts';
import { progress, pushed, request } from './define.ts';
import type { FilmCopyResult } from './deliveries.ts';
import type { Failure } from './failure.ts';
import type { EditorOpenResult, ReviewMarker } from './timelines.ts';

/** The run of this computer's ceremony engine. */
export interface ZazeRunState {
  status: 'idle' | 'processing' | 'done' | 'error' | 'cancelled';
  projectId: string | null;
  pct: number;
  stage: string;
  /** What the engine left behind; its film is `video`, its timeline `xml`. */
  result: JsonRecord | null;
  error: string | null;
  outputDir: string | null;
  /** Milliseconds since the epoch. */
  startedAt: number | null;
  finishedAt: number | null;
}

export interface CeremonyCamera {
  id?: string;
  name?: string;
  /** "primary", "angle" or "wide". */
  role?: string;
  files?: string[];
}

export interface ZazeRunRequest {
  projectId?: string | null;
  cameras?: CeremonyCamera[];
  /** Of two cameras, where `cameras` names none. */
  mainFiles?: string[];
  backupFiles?: string[];
  /** The recorder's file. */
  audioFile?: string;
  /** Cameras whose own sound is heard in its place. */
  cameraAudioFiles?: string[];
  ambienceFiles?: string[];
}

export interface ZazeProgress {
  pct: number;
  stage: string;
}

export interface ZazeRunResult {
  /** Null when the engine did not end by itself. */
  code: number | null;
  outputDir: string;
  result: JsonRecord | null;
  error: string | null;
}

/** The ceremony film that this computer renders from the original files. */
export interface ZazeHdStatus {
  active: boolean;
  pct: number;
  jobId: string | null;
  outPath: string | null;
}

/** News of the ceremony film that this computer renders. */
export interface ZazeHdProgress {
  jobId?: string;
  phase?: 'video' | 'audio' | 'done' | 'cancelled';
  pct?: number;
  /** Once it is done. */
  outPath?: string;
}

export interface CeremonyCutRequest {
  /** The service's `MulticamCutList` and `MulticamSyncMap`, as they were downloaded. */
  edl: unknown;
  sync: unknown;
  /** The cameras' and the recorder's files. */
  localFiles: string[];
  /** From a source's name at the service to its path. */
  aliases?: Record<string, string>;
  /** The project's name. */
  title?: string;
  /** What the film is called; else after its kind. */
  label?: string;
}

export interface CeremonyHdRequest extends CeremonyCutRequest {
  jobId?: string;
  kind?: string;
}

export interface CeremonyTimelineRequest extends CeremonyCutRequest {
  /** By which its page hears of it and cancels it. */
  key?: string;
  outputDir?: string;
}

/** News of a timeline that takes long: the sound of a ceremony is listened to first. */
export interface TimelineProgress {
  key?: string;
  /** 0 to 100. */
  pct: number;
}

export interface CeremonyTimeline {
  ok: true;
  /** For Premiere Pro and DaVinci Resolve. */
  xmlPath: string;
  /** For Final Cut Pro; null when it could not be made. */
  fcpXmlPath: string | null;
  /** Places of the clips to look at again. */
  reviewedIndexes: number[];
  reviewMarkers: ReviewMarker[];
  videoSlices: VideoSlice[];
  audioLanes: AudioLane[];
  fps: number;
}

export type CeremonyHdResult =
  { ok: true; outPath: string } | { ok: false; code: 'cancelled' } | Failure;

/** A finished chapter, as an editor's timeline is made of it. */
export type TimelineChapter =
  | ({ kind: typeof TIMELINE_KIND.live; name: string } & LiveChapterResult)
  | {
      kind: 'montage';
      name: string;
      clips: EditorClip[];
      songs?: EditorSongLane[];
      songEnding?: SongEnding | null;
    }
  /** The ceremony too. */
  | ({ kind: typeof TIMELINE_KIND.multicam; name: string } & Pick<
      CeremonyHdRequest,
      'edl' | 'sync' | 'localFiles' | 'aliases'
    >);

export interface FullMovieEditorRequest {
  /** By which its page hears of it and cancels it. */
  key?: string;
  editor: 'premiere' | 'resolve' | 'fcp';
  /** In the order of the film. */
  chapters: TimelineChapter[];
  /** The project's name. */
  suggestedName?: string;
}

export interface FilmSegment {
  sourceStart: number;
  duration: number;
  /** Seconds that it has in common with the one before, whose take it goes on with. */
  shared?: number;
}

/** A piece of the whole film. */
export interface ChapterFilm {
  name: string;
  path: string;
  /** Its parts to use, in seconds; all of it without them. */
  segments?: FilmSegment[] | null;
  /** Seconds into the film from which on it is black, while its song ends. */
  pictureEnd?: number;
}

export interface FullMovieExportRequest {
  /** In the order of the film. */
  films: ChapterFilm[];
  /** The film becomes this project's. */
  projectId?: string;
  /** All recordings and songs of its chapters. */
  sources: string[];
  /** What of them is in the film: of others it would be another film. */
  madeOf?: string[];
  /** Chapters still need their films: only asks where the whole one will go. */
  isEarly?: boolean;
  /** The answer to an early question; without one it is asked now. */
  file?: string;
  /** Without its ending. */
  suggestedName?: string;
}

export const fullMovieChannels = {
  'run-zaze': request<
    (opts: ZazeRunRequest, onProgress?: (progress: ZazeProgress) => void) => ZazeRunResult
  >({ isUncalled: true }).reporting('zaze-progress', (_newId, opts, onProgress) => ({
    send: opts,
    hear: (event: ZazeProgress) => onProgress?.(event),
  })),
  'zaze-state': request<() => ZazeRunState>(),
  'zaze-cancel': request<() => boolean>(),
  'zaze-build-xml': request<
    (
      input: CeremonyTimelineRequest,
      onProgress?: (progress: TimelineProgress) => void,
    ) => CeremonyTimeline | Failure
  >().reporting('full-movie-timeline-progress', (_newId, input, onProgress) => ({
    send: input,
    hear: (event: TimelineProgress) => event.key === input.key && onProgress?.(event),
  })),
  'zaze-render-hd': request<(input: CeremonyHdRequest) => CeremonyHdResult>(),
  'zaze-hd-status': request<() => ZazeHdStatus>(),
  'zaze-render-hd-cancel': request<() => { ok: true }>(),
  /** Keeps a finished cut on this computer, where it plays without a stop. */
  'zaze-cache-proxy':
    request<
      (input: {
        url?: string;
        jobId?: string;
      }) => { ok: true; path: string } | { ok: false; error?: string }
    >(),
  /** Plays a film in a window of its own. */
  'zaze-watch': request<(input: { url: string; title?: string }) => { ok: true }>(),
  'full-movie-open-in-editor': request<
    (
      input: FullMovieEditorRequest,
      onProgress?: (progress: TimelineProgress) => void,
    ) => EditorOpenResult
  >().reporting('full-movie-timeline-progress', (_newId, input, onProgress) => ({
    send: input,
    hear: (event: TimelineProgress) => event.key === input.key && onProgress?.(event),
  })),
  /** Of a ceremony or of a whole film. */
  'full-movie-timeline-cancel': request<(key: string) => void>(),
  /** Answers where a chapter's film stays until it is released, whatever its user does with it. */
  'full-movie-hold-film': request<(film: string) => string>(),
  'full-movie-release-films': request<(films: string[]) => void>(),
  'full-movie-export': request<(input: FullMovieExportRequest) => FilmCopyResult>(),
  /** Movies may be exported beside each other; without its id the last one is meant. */
  'full-movie-export-cancel': request<(projectId?: string) => { ok: true }>(),
};

export const fullMovieEvents = {
  'zaze-state': pushed<ZazeRunState>(),
  'zaze-progress': progress<ZazeProgress>(),
  'full-movie-timeline-progress': progress<TimelineProgress>(),
  'zaze-hd-progress': pushed<ZazeHdProgress>(),
  /** 0 to 100. */
  'full-movie-export-progress': pushed<{ pct: number; projectId?: string }>(),
};

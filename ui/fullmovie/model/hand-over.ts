import type { EditorClip, EditorSongLane } from '../../../common/films/editor-clips.ts';
import type { DraftRound } from '../../../common/films/rounds.ts';
import type { SourceFile } from '../../../common/media/source.ts';
import type { FullMovieChapter } from '../../../common/projects/full-movie-project.ts';

/** What a chapter's panel gives to the screen that holds it. */
export interface ChapterApi {
  /** The chapter has all it needs to run. */
  ready: boolean;
  /** Why it isn't, where its user has begun it. */
  missing?: string | null;
  run(): void | Promise<void>;
  /** What its film was made of has changed since: it can be made again. */
  isOutdated?: boolean;
  /** Resolves false when the chapter cannot run yet. */
  preflight?(): Promise<boolean>;
}

/** How far a running chapter is. */
export interface ChapterProgress {
  pct: number;
  stage: string;
  uploadProgress?: number | null;
}

export const isSameProgress = (
  one: ChapterProgress | null | undefined,
  other: ChapterProgress | null | undefined,
): boolean =>
  one?.pct === other?.pct &&
  one?.stage === other?.stage &&
  one?.uploadProgress === other?.uploadProgress;

export type ChapterEditor = 'premiere' | 'resolve' | 'fcp';

/** The film of a montage chapter, as the whole movie takes it. */
export interface MontageTimeline {
  clips: EditorClip[];
  songs: EditorSongLane[];
  songEnding?: DraftRound['songEnding'];
  /** Null while there is no film file. */
  moviePath: string | null;
  /** Seconds. */
  duration: number;
  round: number | null;
}

export interface FilmWork {
  signal: AbortSignal;
  /** Hears whole percents. */
  onProgress(pct: number): void;
}

/** A film in full quality: it is there, or can be made of these files. */
export type FullFilm =
  { path: string } | { sources: string[]; make(work: FilmWork): Promise<string> };

/** A chapter as the monitor plays it. */
export interface ChapterMonitorEntry {
  id: string;
  name: string;
  /** Absent while there is nothing to play. */
  videoUrl?: string | null;
  /** Whole recordings, one after another; the first is the `videoUrl`. */
  sourceUrls?: string[];
  sourceFiles?: SourceFile[];
  /** Seconds. */
  sourceDurations?: number[];
  duration?: number;
  /** Stands under the name until the chapter has its film. */
  meta?: string;
  pending?: boolean;
  /** Makes the film of a chapter that has none. */
  onPreparePreview?(): Promise<{ ok: boolean; path?: string; error?: string }>;
  /** For the whole movie: the chapter's film as it is now, whatever becomes of the chapter meanwhile. */
  findFullFilm?(): Promise<FullFilm>;
  onOpenEditor?(editor: ChapterEditor): void;
  onExport?(): void;
  exportLabel?: string;
  onCancelExport?(): void;
}

/** What a chapter's panel tells the screen; the functions stay the same for the chapter's life. */
export interface ChapterReports {
  onApi(api: ChapterApi | null): void;
  onRunning(isRunning: boolean): void;
  onProgress(progress: ChapterProgress | null): void;
  onMonitor(entry: ChapterMonitorEntry | null): void;
  /** The chapter's own part, whole, to be saved with the movie. */
  onChange(part: Partial<Pick<FullMovieChapter, 'flow' | 'multicam' | 'live'>>): void;
}

import type { GenerateState, StoredFlow } from '../films/flow.ts';
import type { FootageFile } from '../films/footage.ts';
import type { LiveChapterResult } from '../films/live-chapter.ts';
import type { Review } from '../films/review.ts';
import type { Section } from '../films/sections.ts';
import type { Song } from '../films/songs.ts';
import type { SourceFile, SourceNotes } from '../media/source.ts';
import type { ProjectFile } from './project-file.ts';
import type { StoredMovie } from './stored-movie.ts';

/** What a cut from several cameras is made of. */
export interface CutInputs {
  cameras: Pick<MulticamCamera, 'id' | 'role' | 'files'>[];
  recorderFiles: string[];
  cameraAudioCamId: string | null;
  ambienceCam: string | null;
  /** Its files as they were then; older cuts do not tell it. */
  sources?: SourceFile[];
}

/** How far a chapter's film is, as it is stored. */
export interface StoredRunState {
  status?: string;
  pct?: number;
  stage?: string;
  error?: string | null;
  /** Milliseconds since the epoch. */
  startedAt?: number | null;
  finishedAt?: number | null;
  /** Of a cut that is being made, or was to be. */
  madeFrom?: CutInputs | null;
}

/** A finished film of a chapter, on this computer or at the service. */
export interface ChapterResult {
  cloud?: boolean;
  jobId?: string;
  video?: string | null;
  xml?: string | null;
  /** Seconds; 0 where only the film itself tells. */
  duration?: number;
  segments?: number;
  reviewCount?: number;
  reviewRanges?: ReviewRange[];
  /** How much longer the cameras ran than the recorder. */
  audioTailSeconds?: number;
  /** Cuts of older versions do not tell it. */
  madeFrom?: CutInputs | null;
}

/** A stretch of a cut to look at again, in its seconds. */
export interface ReviewRange {
  start: number;
  end: number;
  reason?: string;
}

/** The sources' files by their names in the cloud, for each cloud job that was cut from them. */
export type UploadedFiles = Record<string, Record<string, string>>;

/** `zaze`: the movie's own ceremony; `party`: what older projects call a Multicam chapter. */
export type ChapterEngine = null | 'live' | 'multicam' | 'party' | 'zaze';

export type CameraRole = 'primary' | 'wide' | 'angle';

/** One camera of a film that changes between several. */
export interface MulticamCamera {
  id: string;
  name: string;
  role: CameraRole;
  /** Source paths, in the order they were added. */
  files: string[];
  /** What is known of its files, their section tags among it. */
  footage?: FootageFile[];
  sections?: Section[];
}

export interface LivePart {
  files?: string[];
  footage?: FootageFile[];
  submittedFiles?: FootageFile[] | null;
  sections?: Section[];
  excludedFiles?: string[];
  /** The sound recorders' files, in their order. */
  recorders?: string[];
  /** What older projects know of them. */
  recorder?: string | null;
  sharedOfferedPaths?: string[];
  result?: LiveChapterResult | null;
}

export interface MulticamPart {
  cameras?: MulticamCamera[];
  sharedOfferedPaths?: string[];
  result?: ChapterResult | null;
  /** The result in full quality, on this computer. */
  hdOutPath?: string | null;
  cloudId?: string | null;
  cloudJobId?: string | null;
  projectId?: string;
  runState?: StoredRunState | null;
  /** The sound recorder's file, or the one that several were joined into. */
  audioFile?: string | null;
  recorderFiles?: string[];
  ambienceCam?: string | null;
  uploadedFiles?: UploadedFiles;
  weddingDate?: string | null;
}

/** A chapter as the whole code speaks of it; on the disk it is a `StoredChapter`. */
export interface FullMovieChapter {
  id: string;
  name?: string;
  /** Absent or null: a montage cut to music. */
  engine?: ChapterEngine;
  /** The user chose how it is made: a new name changes nothing of it. */
  explicitMode?: boolean;
  /** Added, and how it is made is not chosen yet. */
  modePending?: boolean;
  flow?: StoredFlow | null;
  /** What older projects call the flow. */
  intro?: StoredFlow | null;
  /** Of a Live chapter. */
  live?: LivePart | null;
  /** Of a Multicam chapter. */
  multicam?: MulticamPart | null;
  /** What older projects call the Multicam part. */
  party?: MulticamPart | null;
  sharedOfferedPaths?: string[];
}

/** All of a full movie that is saved; the ceremony cut from several cameras is its own. On the disk: `StoredMovie`. */
export interface FullMovieState {
  chapters?: FullMovieChapter[];
  /** The wedding's footage, as the chapters share it. */
  projectLibrary?: { files: FootageFile[]; sections: Section[] };
  /** What the cameras' and recorders' files are known by. */
  sources?: SourceNotes;
  cameras?: MulticamCamera[];
  /** What older projects call the files of the first and the second camera. */
  mainFiles?: string[];
  backupFiles?: string[];
  /** The sound recorders' files, in their order. */
  recorderFiles?: string[];
  /** The camera whose own sound stands in for a recorder. */
  cameraAudioCamId?: string | null;
  /** The camera that gives the sound of the room. */
  ambienceCam?: string | null;
  uploadedFiles?: UploadedFiles;
  runTarget?: 'cloud';
  /** The ceremony's last film in full quality. */
  hdOutPath?: string | null;
  sharedHighlightsId?: string | null;
  cloudJobId?: string | null;
  result?: ChapterResult | null;
  runState?: StoredRunState | null;
  review?: Review | null;
  files?: FootageFile[] | null;
  songs?: Partial<Song>[] | null;
  generateState?: GenerateState | null;
  /** The sound recorder's file. */
  audioFile?: string | null;
  viewedChapterId?: string | null;
  openInSetup?: boolean;
}

export interface FullMovieProject extends ProjectFile {
  type: 'zaze';
  zaze: StoredMovie;
  /** Rebuilt from its cloud jobs and not saved since. */
  recovery?: true;
}

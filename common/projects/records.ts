import type { GenerateState, StoredFlow } from '../films/flow.ts';
import type { FootageFile } from '../films/footage.ts';
import type { StoredDupScan } from '../films/footage-scan.ts';
import type { Review } from '../films/review.ts';
import type { Section } from '../films/sections.ts';
import type { Song } from '../films/songs.ts';

/**
 * The records of a wedding's projects. Members of older and newer versions are carried along: whoever
 * changes a record spreads the one it got.
 */

/** Whatever holds footage: a flow, a chapter's part, a library. */
export interface FlowLike {
  files?: FootageFile[] | null;
  /** The list as a cloud job got it; it counts before `files`. */
  submittedFiles?: FootageFile[] | null;
  sections?: Section[] | null;
  /** Offered from the library before: not offered again once the user removed them. */
  sharedOfferedPaths?: string[] | null;
  dupScan?: StoredDupScan | null;
}

interface ProjectFacts {
  id: string;
  name?: string;
  /** The user chose the name: it no longer follows the wedding's date. */
  renamed?: boolean;
  savedAt?: number;
  createdAt?: number;
  filesCount?: number;
}

/** A highlights project in its owner's store. */
export interface ProjectRecord extends ProjectFacts {
  hasBoard?: boolean;
  flow: StoredFlow;
  /** Carried as it was stored. */
  boardLayout?: unknown;
  /** The footage pool's own section list. */
  poolSections?: Section[] | null;
  ownerId?: string;
}

/** What the list of projects tells of one. */
export interface ProjectIndexEntry extends ProjectFacts {
  hasBoard: boolean;
  cloudJobId: string | null;
  projectId: string;
  /** The path that its picture is made of. */
  firstClip: string | null;
  /** The film of its last round. */
  lastMovie: string | null;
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
}

/** A finished film of a chapter, on this computer or at the service. */
export interface ChapterResult {
  cloud?: boolean;
  jobId?: string;
  video?: string | null;
  xml?: string | null;
}

export type ChapterEngine = null | 'uncut' | 'multicam' | 'party' | 'zaze';

export interface CameraGroup {
  id: string;
  name: string;
  role: 'primary' | 'wide' | 'angle';
  files: string[];
}

export interface UncutPart {
  files?: string[];
  footage?: FootageFile[];
  submittedFiles?: FootageFile[] | null;
  sections?: Section[];
  excludedFiles?: string[];
  sharedOfferedPaths?: string[];
  result?: ChapterResult | null;
}

export interface LivePart {
  cameras?: CameraGroup[];
  sharedOfferedPaths?: string[];
  result?: ChapterResult | null;
  cloudId?: string | null;
  cloudJobId?: string | null;
  projectId?: string;
  runState?: StoredRunState | null;
  /** The sound recorder's file. */
  audioFile?: string | null;
  weddingDate?: string | null;
}

export interface FullMovieChapter {
  id: string;
  name?: string;
  /** Absent or null: a montage cut to music. */
  engine?: ChapterEngine;
  flow?: StoredFlow | null;
  /** What older projects call the flow. */
  intro?: StoredFlow | null;
  uncut?: UncutPart | null;
  live?: LivePart | null;
  sharedOfferedPaths?: string[];
}

export interface FullMovieState {
  chapters?: FullMovieChapter[];
  cameras?: CameraGroup[];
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

/** What a media-pool film is made of; times in seconds. */
export interface MediaPoolFilm {
  mpClips: {
    name: string;
    path: string;
    size?: number;
    /** In its cloud job, where no two clips share one. */
    cloudName?: string;
  }[];
  mpSections: Record<string, string[]>;
  /** Paths by section, in the order of the film. */
  sections: Record<string, string[]>;
  sectionOrder: string[];
  sectionMeta: Record<string, unknown>;
  songPath: string | null;
  song1Enabled: boolean;
  songTrimStart: number;
  /** Null: to the song's end. */
  songTrimEnd: number | null;
  song1Duration: number | null;
  song1StartTime: number;
  song1FadeIn: number;
  song1FadeOut: number;
  song2Path: string | null;
  song2Enabled: boolean;
  song2TrimStart: number;
  song2TrimEnd: number | null;
  song2Duration: number | null;
  song2StartTime: number;
  song2FadeIn: number;
  song2FadeOut: number;
  crossfadeDuration: number;
}

/** A project with a file of its own: a media-pool film, a reel or a full movie. */
export interface LegacyProject extends Partial<MediaPoolFilm> {
  id?: string;
  ownerId?: string;
  name?: string;
  /** Absent for a media-pool film. */
  type?: 'reel' | 'zaze';
  status?: string;
  createdAt?: number | string;
  savedAt?: number | string;
  /** The last rendered film. */
  outputPath?: string | null;
  xmlPath?: string | null;
  cloudJobId?: string | null;
  weddingDate?: string | null;
  /** Of a highlights film, whose flow need not be loaded for the list. */
  filesCount?: number;
  flow?: StoredFlow;
  zaze?: FullMovieState;
  /** A full movie that was rebuilt from its cloud jobs and not saved since. */
  recovery?: true;
}

export interface FullMovieProject extends LegacyProject {
  id: string;
  type: 'zaze';
  zaze: FullMovieState;
}

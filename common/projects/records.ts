/**
 * The records of a wedding's projects, as far as more than one screen or the back-end reads them.
 * Members that only one screen knows are carried along unchanged.
 */

export interface FootageFile {
  /** The entry's identity. */
  path: string;
  name: string;
  duration?: number;
  size?: number;
  lastModified?: number;
  /** The section the file belongs to. */
  tag?: string | null;
  /** The user, or a submission, decided on the tag, perhaps to have none. */
  tagTouched?: boolean;
  taggedAt?: number;
  submittedAt?: number;
  /** Marked seconds of a long clip. */
  moments?: unknown[];
  /** The tag in the flow that the file was copied from. */
  sourceTag?: string | null;
  cloudName?: string;
  /** The tag was proposed by the footage scan. */
  qualityReviewKey?: boolean;
  cameraId?: string;
  cameraName?: string;
  [member: string]: unknown;
}

export interface SectionStyle {
  color?: string;
  colorCustomized?: boolean;
  label?: string;
  name?: string;
  sectionUpdatedAt?: number;
}

export interface Section extends SectionStyle {
  id: string;
  /** Seconds of the song. */
  start?: number;
  end?: number;
  [member: string]: unknown;
}

/** Whatever holds footage: a flow, a chapter's part, a library. */
export interface FlowLike {
  files?: FootageFile[] | null;
  /** The list as a cloud job got it; it counts before `files`. */
  submittedFiles?: FootageFile[] | null;
  sections?: Section[] | null;
  /** Offered from the library before: not offered again once the user removed them. */
  sharedOfferedPaths?: string[] | null;
  dupScan?: unknown;
}

export interface FlowSong {
  path?: string;
  name?: string;
  [member: string]: unknown;
}

/** The state of a highlights film from its songs to its board. */
export interface FlowState extends FlowLike {
  projectId?: string;
  cloudJobId?: string | null;
  songs?: FlowSong[] | null;
  /** There once the board exists. */
  review?: unknown;
  /** Rendered rounds. */
  drafts?: unknown[] | null;
  weddingDate?: string | null;
  /** The full movie that shares this flow's footage. */
  sharedMovieId?: string | null;
  /** The highlights project that shares this flow's footage. */
  highlightProjectId?: string | null;
  /** Only the flow of a full movie's chapter has it. */
  chapterStorageId?: string;
  sharedModeRevision?: number;
  [member: string]: unknown;
}

/** A highlights project in its owner's store. */
export interface ProjectRecord {
  id: string;
  name?: string;
  savedAt?: number;
  createdAt?: number;
  filesCount?: number;
  hasBoard?: boolean;
  flow: FlowState;
  boardLayout?: unknown;
  poolSections?: unknown;
  ownerId?: string;
  [member: string]: unknown;
}

export interface ProjectIndexEntry {
  id: string;
  name?: string;
  savedAt?: number;
  createdAt?: number;
  filesCount?: number;
  hasBoard: boolean;
  cloudJobId: string | null;
  projectId: string;
}

export type ChapterEngine = null | 'uncut' | 'multicam' | 'party' | 'zaze';

export interface CameraGroup {
  id: string;
  name: string;
  role: 'primary' | 'wide' | 'angle';
  files: string[];
  [member: string]: unknown;
}

export interface UncutPart {
  files?: string[];
  footage?: FootageFile[];
  submittedFiles?: FootageFile[] | null;
  sections?: Section[];
  excludedFiles?: string[];
  sharedOfferedPaths?: string[];
  result?: unknown;
  [member: string]: unknown;
}

export interface LivePart {
  cameras?: CameraGroup[];
  sharedOfferedPaths?: string[];
  result?: unknown;
  cloudId?: string | null;
  cloudJobId?: string | null;
  [member: string]: unknown;
}

export interface FullMovieChapter {
  id: string;
  name?: string;
  /** Absent or null: a montage cut to music. */
  engine?: ChapterEngine;
  flow?: FlowState | null;
  /** What older projects call the flow. */
  intro?: FlowState | null;
  uncut?: UncutPart | null;
  live?: LivePart | null;
  sharedOfferedPaths?: string[];
  [member: string]: unknown;
}

export interface FullMovieState {
  chapters?: FullMovieChapter[];
  cameras?: CameraGroup[];
  sharedHighlightsId?: string | null;
  cloudJobId?: string | null;
  result?: unknown;
  runState?: unknown;
  [member: string]: unknown;
}

/** A project with a file of its own: a media-pool film, a reel or a full movie. */
export interface LegacyProject {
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
  mpClips?: { name: string; path: string; size?: number; [member: string]: unknown }[];
  mpSections?: Record<string, string[]>;
  songPath?: string | null;
  song2Path?: string | null;
  flow?: FlowState;
  zaze?: FullMovieState;
  [member: string]: unknown;
}

export interface FullMovieProject extends LegacyProject {
  id: string;
  type: 'zaze';
  zaze: FullMovieState;
  /** Rebuilt from its cloud jobs and not saved since. */
  recovery?: true;
}

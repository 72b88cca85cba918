import type { ColorGrade } from '../picture/color-grade.ts';
import type { ReplacementCycle } from './board-edits.ts';

/** The film of speeches that goes before a highlight film; all times in seconds. */

export type SoundType = 'Vows' | 'Speeches' | 'Interviews';

export interface TimeSpan {
  start: number;
  end: number;
}

export interface TranscriptWord extends TimeSpan {
  text: string;
  speaker?: string;
  characters?: TimeSpan[];
  sourceIndex?: number;
}

/** A stretch of a camera's clip that a sound recorder covers; seconds of the camera. */
export interface RecorderMatch extends TimeSpan {
  /** Seconds of the recorder where the camera's clip begins. */
  offset: number;
  /** The recorder plays at 1 + drift. */
  drift?: number;
  recorder: string;
}

/** A camera's file whose speeches are heard from a recorder. */
export interface PreparedRecorder {
  /** The sound bed: as long as the camera's file, and on its clock. */
  path: string;
  originalPath: string;
  name: string;
  duration: number;
  matches: RecorderMatch[];
}

export interface RecorderSync {
  /** The camera's file. */
  originalPath: string;
  matches: RecorderMatch[];
}

export interface SpeechClip {
  id?: string;
  path: string;
  name?: string;
  /** A recorder's sound in place of the camera's. */
  audioPath?: string;
  /** How that sound was made; beside it in a file of its own where it is absent here. */
  recorderSync?: RecorderSync;
  start?: number;
  end?: number;
  text: string;
  /** What is played of it. */
  ranges: TimeSpan[];
  words?: TranscriptWord[];
  wordIndices?: number[];
  /** Of scripts made by earlier versions. */
  textUnits?: unknown;
}

export interface DocumentaryPlan {
  music?: string | null;
  recorders?: string[];
  types?: SoundType[];
  clips: SpeechClip[];
}

export interface CoverShot {
  file: string;
  start: number;
  dur: number;
  speed?: number;
  sourceStart?: number;
  sourceEnd?: number;
  sectionId?: string;
  rotation?: number | null;
  color?: ColorGrade;
}

export type DocumentaryItem =
  | { kind: 'speech'; id: string; clip: SpeechClip; original: SpeechClip }
  | {
      kind: 'broll';
      id: string;
      shot: CoverShot;
      /** The shots that it was clicked through on the board, and how far. */
      swapOptions?: CoverShot[];
      swapCycle?: ReplacementCycle;
    };

export interface SpeechOverlay extends CoverShot {
  speechId?: string;
  speechIndex?: number;
  /** Seconds into the speech. */
  offset?: number;
  at?: number;
}

export interface DocumentaryEdit {
  version: 1;
  sourcePlan: DocumentaryPlan;
  music?: string | null;
  types: SoundType[];
  recorders: string[];
  items: DocumentaryItem[];
  overlays: SpeechOverlay[];
}

/** Shots under music; after clip -1 they come before all speech. */
export interface Breath {
  afterClip: number;
  shots: CoverShot[];
}

/** As it was rendered with a round. */
export interface BuiltDocumentary {
  path?: string;
  duration: number;
  plan?: DocumentaryPlan;
  edit?: DocumentaryEdit | null;
  breaths?: Breath[];
  overlays?: SpeechOverlay[];
}

/** A cut of the film that may be shown between and over the speeches; named by its place in the list. */
export interface BrollCandidate extends CoverShot {
  speed: number;
}

/** What the service chooses the pictures from. */
export interface BrollPreparation {
  types: SoundType[];
  clips: {
    /** Of the plan's files, in the order they first come. */
    source: number;
    sourceRanges: TimeSpan[];
    text: string;
    duration: number;
  }[];
  candidates: { duration: number; section: string }[];
  /** Ten candidates to a sheet, as JPEG in base64. */
  images: string[];
}

/** What became of one wish of the user. */
export interface PreferenceReport {
  request: string;
  kind: string;
  status: 'applied' | 'unavailable' | 'not_applicable';
}

/** The service's choice; candidates by their place in the list. */
export interface BrollSelection {
  breaths: { afterClip: number; shots: { candidate: number; duration: number }[] }[];
  overlays: { clip: number; candidate: number; offset: number; duration: number }[];
  preference_results?: PreferenceReport[];
}

/** What a round's documentary is built from. */
export interface DocumentaryBuildRequest {
  plan?: DocumentaryPlan;
  candidates?: BrollCandidate[];
  /** Absent where the user placed the pictures. */
  selection?: BrollSelection;
  manualSelection?: { breaths: Breath[]; overlays: SpeechOverlay[] };
  edit?: DocumentaryEdit | null;
  /** The round is made without it. */
  soundUnavailable?: boolean;
}

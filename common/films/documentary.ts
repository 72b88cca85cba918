import type { ColorGrade } from '../picture/color-grade.ts';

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
  | { kind: 'broll'; id: string; shot: CoverShot };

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

/** As it was rendered with a round. */
export interface BuiltDocumentary {
  path?: string;
  duration: number;
  plan?: DocumentaryPlan;
  edit?: DocumentaryEdit | null;
  breaths?: { afterClip: number; shots: CoverShot[] }[];
  overlays?: SpeechOverlay[];
}

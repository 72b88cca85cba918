import type { SpeechClip } from './documentary.ts';

/** A film's speech as it is chosen: what its script editor keeps. */

export type ScriptClip = SpeechClip & { id: string };

export type ClipEdit = Pick<
  ScriptClip,
  'text' | 'start' | 'end' | 'ranges' | 'wordIndices' | 'textUnits'
>;

/** Where a file's card lies on the transcript; all in pixels. */
export interface TranscriptCardPosition {
  x: number;
  y: number;
  width?: number;
  height?: number;
  /** The file was removed from the transcript. */
  hidden?: boolean;
}

export type CardPositions = Readonly<Record<string, TranscriptCardPosition>>;

/** All of it is brought back by an undo. */
export interface ScriptState {
  /** Ids of what goes into the film. */
  selected: string[];
  /** Clips that the service did not propose. */
  returned: ScriptClip[];
  /** How clips were shortened, by their ids. */
  edits: Record<string, ClipEdit>;
  /** Ids of clips that went back to the transcript. */
  dismissed: string[];
  order: string[];
  sampleOrder: string[];
  /** Paths of files. */
  transcriptOrder: string[];
  transcriptPositions: CardPositions;
}

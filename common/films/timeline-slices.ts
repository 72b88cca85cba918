import type { ExportMedia } from './export-media.ts';

/** A film as its pieces of original footage and sound lie on a timeline; times in seconds. */

interface Piece {
  /** Absolute path of the source. */
  file: string;
  tlStart: number;
  tlEnd: number;
  /** Source time at `tlStart`. */
  srcIn: number;
  /** Source seconds played in one second of the timeline; 1 if absent. */
  speed?: number;
  /** The name that the editor gives the chapter's colour. */
  label?: string;
  chapter?: string;
  sourceAudioMuted?: boolean;
  /** Absent where nobody has read the file. */
  exportMedia?: ExportMedia;
}

export interface VideoSlice extends Piece {
  /** Degrees that the editor turns the picture clockwise. */
  rotation?: number | null;
  /** The user marked the shot. */
  flagged?: boolean;
  /** A moment of a ceremony to look at again. */
  reviewed?: boolean;
  /** 0 if absent; the higher one is seen. */
  videoTrack?: 0 | 1;
  kind?: 'speech' | 'broll';
  /** False: the camera's sound is not on the timeline. */
  includeSourceAudio?: boolean;
  /**
   * Of a recording in the same take as the one before it: the seconds that both filmed. Absent where
   * another moment begins.
   */
  shared?: number;
}

/** In the order of their tracks. */
export const ROLES = ['dialogue', 'recorder', 'live', 'source', 'music'] as const;

export type TrackRole = (typeof ROLES)[number];

/** A level that changes in straight lines between its points. */
export type GainEnvelope = {
  /** Seconds from the lane's start. */
  time: number;
  /** A factor: 0 is silent, 1 leaves the sound as it is. */
  gain: number;
}[];

export interface AudioLane extends Piece {
  name?: string;
  kind?: 'live' | 'source' | 'music';
  /** 0 if absent. */
  gainDb?: number;
  /** On top of `gainDb`. */
  gainEnvelope?: GainEnvelope;
  trackRole?: TrackRole;
  /** As Final Cut Pro names roles. */
  audioRole?: string;
  /** The picture track of its chapter. */
  audioGroup?: 0 | 1;
  /** On the timeline, but silent. */
  muted?: boolean;
}

import type { ProjectFile } from './project-file.ts';

export interface ReelPickerClip {
  /** "rc" and a number. */
  id: string;
  path: string;
  name: string;
  /** Seconds; null until they are read, and where they cannot be. */
  duration: number | null;
  /** The size by which it is known; older reels learn it. */
  bytes?: number;
  /** A long clip shows its parts. */
  expanded: boolean;
}

export interface ReelSnapshot {
  clips: ReelPickerClip[];
  /** In the reel's order: a clip's id, with "@" and a second for a part of a long one. */
  picked: string[];
  /** Seconds. */
  length: number;
  songPath: string | null;
  /** The second of the song with which the reel begins. */
  songStart: number;
}

export interface ReelProject extends ProjectFile {
  type: 'reel';
  reel?: ReelSnapshot;
}

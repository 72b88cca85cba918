import type { ColorGrade } from '../picture/color-grade.ts';
import type { BoardEdits } from './board-edits.ts';
import type { BuiltDocumentary } from './documentary.ts';
import type { LiveMoment } from './review.ts';
import type { SlotKind, SongEnding } from './song-contract.ts';

/** One cut of a rendered film. */
export interface RoundPick {
  /** The source's path on this computer. */
  file: string;
  /** How large that was when the film was made of it. */
  bytes?: number;
  /** The source's name in the cloud job. */
  name?: string;
  /** The shot's name on the board. */
  boardKey?: string;
  primaryRank?: number;
  selectionRank?: number;
  sectionId?: string;
  slotIndex?: number;
  slotStart?: number;
  slotEnd?: number;
  slotKind?: SlotKind;
  /** Seconds of the source. */
  start: number;
  /** Seconds of the film, whole frames. */
  dur: number;
  speed?: number;
  /** The speed where the user set it. */
  manualSpeed?: number;
  /** Seconds of source that the cut may use. */
  sourceDur?: number;
  color?: ColorGrade;
  rotation?: number | null;
  rotationKey?: string | null;
  timelineStart?: number;
  liveAudio?: LiveMoment | null;
}

export interface RevisionResult {
  id: string | number;
  request: string;
  status: string;
  reason?: string;
}

/** One rendered version of a film. */
export interface DraftRound {
  round: number;
  /** ISO time. */
  createdAt: string;
  picks: RoundPick[];
  /** The edits that made it. */
  boardWorkspace?: BoardEdits;
  /** Seconds. */
  total: number;
  documentary?: BuiltDocumentary | null;
  songEnding?: SongEnding | null;
  moviePath: string;
  corrections?: { revisionId: string; results: RevisionResult[]; notes: string } | null;
  songPath?: string;
  raw?: string;
  /** Places of the picks that are marked for export. */
  flags?: number[];
  /** False when the film's file is gone. */
  movieAvailable?: boolean;
  /** Known by its film alone: nothing of it can be edited. */
  mediaOnly?: boolean;
}

/** A round as a film's file holds it; older versions may have left out anything. */
export interface StoredRound
  extends Omit<Partial<DraftRound>, 'picks' | 'boardWorkspace' | 'documentary'> {
  /** With pointers to parts that it has in common with other rounds. */
  picks?: object;
  boardWorkspace?: object;
  documentary?: object | null;
  /** The parts that no round before it has. */
  parts?: unknown[];
}

import type { ColorGrade } from '../picture/color-grade.ts';
import type { DocumentaryEdit } from './documentary.ts';
import type { FilmSpeech } from './made-of.ts';
import type { BoardRow, StorageClip } from './review.ts';
import type { Section } from './sections.ts';
import type { ContractSlot, SongContract, SongEnding } from './song-contract.ts';
import type { Song } from './songs.ts';

/** The board's clips that are not in the film. */
export interface StorageSession {
  view?: 'clips' | 'files';
  /** In the order in which they are shown. */
  batch: StorageClip[];
  picked: StorageClip[];
  /** What the last extraction found. */
  offered: StorageClip[];
  /** Filled from the review once; never again. */
  readyOptions?: boolean;
  sourcePaths: string[];
  /** Clip ids by section, those included that are elsewhere now. */
  returnOrder?: Record<string, string[]>;
  /** The section that each clip goes back to. */
  returnSections?: Record<string, string>;
}

export interface ReservedShot {
  row: BoardRow;
  forPrimary: number | null;
}

/** How far a shot has been clicked through its alternatives. */
export interface ReplacementCycle {
  order: string[];
  shelfIds: string[];
}

/** A shot that a shorter section sent to Storage, and the place it had. */
export interface ResizeReturn {
  id: string;
  start: number;
  end: number;
}

export interface FixedSectionMap {
  slots: ContractSlot[];
  songEnding: SongEnding | null;
}

/** What the user changed of the proposed film; shots go by their names. */
export interface BoardEdits {
  order?: string[];
  /** To be replaced by the next film. */
  excluded?: string[];
  added?: string[];
  addedRows?: Record<string, BoardRow>;
  removed?: string[];
  removedRows?: Record<string, BoardRow>;
  /** Never chosen again. */
  rejected?: string[];
  /** Shots in another section than their own. */
  moved?: Record<string, string>;
  /** The rank that is shown in place of a proposed one. */
  substitutions?: Record<string, number>;
  reserveShelves?: Record<string, ReservedShot[]>;
  brollClips?: StorageClip[];
  brollSession?: StorageSession;
  replacementCycles?: Record<string, ReplacementCycle>;
  shotSpeeds?: Record<string, number>;
  shotRotations?: Record<string, number>;
  shotColors?: Record<string, ColorGrade>;
  documentaryEdit?: DocumentaryEdit | null;
  /** The cut map that the board fills; counts before the review's. */
  roundSlots?: ContractSlot[];
  roundSections?: Section[];
  roundContract?: SongContract;
  /** The songs that the cut map was laid for; they come back with it. */
  roundSongs?: Song[];
  /** What the next film of these edits opens with; it comes back with them, too. */
  roundSpeech?: FilmSpeech;
  /** The edits of each rendered film, by its path; they hold no workspaces themselves. */
  roundWorkspaces?: Record<string, BoardEdits>;
  activeRoundPath?: string;
  resizeFromSlots?: ContractSlot[];
  resizeBaseSlots?: ContractSlot[];
  resizeRestored?: Record<string, string>;
  resizeReturns?: Record<string, { head: ResizeReturn[]; tail: ResizeReturn[] }>;
  fixedSectionMap?: FixedSectionMap;
  /**
   * The edits from the time of other music, before they got the cuts of today's. They are put back
   * when the round is left: until something is changed by hand, it was only looked at.
   */
  beforeFitting?: BoardEdits;
  /** Songs or sections were changed: cuts that have no shot now get one by themselves. */
  hasNewCuts?: boolean;
}

export const NO_BOARD_EDITS: Readonly<BoardEdits> = { order: [], excluded: [], added: [] };

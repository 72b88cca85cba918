import type { PreferenceReport } from './documentary.ts';
import type { ContractSlot, SlotKind, SongContract } from './song-contract.ts';
import type { BeatTime } from './songs.ts';

/** The service's proposal for a film: the result of a finished highlights job. */
export interface Review {
  /** The proposal's shots and their alternatives. */
  selections?: BoardRow[];
  /** Older names of `selections`. */
  picks?: BoardRow[];
  selected?: BoardRow[];
  rejected?: BoardRow[];
  tovix_edit?: {
    /** Ranks of the film's shots in their order; empty: all rows in theirs. */
    order?: number[];
    /** A shot's alternatives by its rank, the best first. */
    replacements?: Record<string, number[]>;
    annotations?: ShotAnnotation[] | Record<string, ShotAnnotation>;
    /** What became of the user's wishes, told by each part of the service for itself. */
    preference_reports?: PreferenceReport[][];
  };
  sources?: ReviewSource[];
  /** Degrees by file name; they count before those of `sources`. */
  rotations?: Record<string, number>;
  /** [second, score] by path or cloud file name. */
  score_curves?: Record<string, [number, number][]>;
  selector?: { window_seconds?: number; moment_policy?: string };
  storage_candidates?: StorageCandidate[];
  song_contract?: SongContract;
  /** Older places of the contract's slots. */
  slots?: ContractSlot[];
  timeline?: { slots?: ContractSlot[] };
  schema?: string;
}

export interface ShotAnnotation {
  i?: number;
  section_rank?: number;
  rank?: number;
  key?: string;
  story_beat?: string;
  storyBeat?: string;
  section_open?: boolean;
  sectionOpen?: boolean;
}

export interface ReviewSource {
  file?: string;
  path?: string;
  relative_path?: string;
  /** Of the file as it was submitted. */
  size?: number;
  lastModified?: number;
  section_id?: string;
  rotation?: number | null;
}

/** A stretch of source that fits one kind of slot. */
export interface StorageRange {
  kind: SlotKind;
  duration: number;
  speed: number;
  start: number;
  end: number;
}

export interface StorageCandidate {
  /** The file's name in the cloud job. */
  file: string;
  start: number;
  end: number;
  section_id?: string;
  moment_start?: number;
  storage_ranges?: StorageRange[];
  source_fps?: number;
  in_camera_slow?: boolean;
}

/** A moment whose own sound is heard in the film; seconds of the source. */
export interface LiveMoment {
  event_at?: number;
  event_end?: number;
  safe_start?: number;
  safe_end?: number;
  source_in?: number;
  source_out?: number;
  source_duration?: number;
  label?: string;
}

/** The stretch of source that a shot plays, whatever its moment says. */
export interface EditWindow {
  version: number;
  start: number;
  end: number;
  speed?: number;
  /** The shot may slide within these. */
  candidate_start?: number;
  candidate_end?: number;
}

/** One shot of the review, or one that the board made. */
export interface BoardRow {
  key?: string;
  /** The source's name in the cloud job. */
  file?: string;
  name?: string;
  path?: string;
  section_id?: string;
  /** The shot's identity in the review; shots that the board made have negative ones. */
  section_rank?: number;
  /** The moment, in seconds of the source. */
  start?: number;
  end?: number;
  start_in_file?: number;
  score?: number;
  top_score?: number;
  stability?: number;
  broll?: boolean;
  is_detail?: boolean;
  slot_kind?: SlotKind;
  /** Older names of `slot_kind`. */
  slotKind?: SlotKind;
  kind?: SlotKind;
  weight?: SlotKind | number;
  source_fps?: number;
  in_camera_slow?: boolean;
  live_audio?: LiveMoment | null;
  storageClip?: StorageClip;
  storage_ranges?: StorageRange[];
  edit_window?: EditWindow;
  /** Degrees. */
  rotation?: number | null;
  /** Where the shot's speed, rotation and colour are stored. */
  rotationKey?: string;
  section_slot_index?: number;
  segment_start?: BeatTime;
  in?: number;
  segment?: { start?: number; end?: number };
}

/** A piece of source footage on the board; the same piece wherever it lies. */
export interface StorageClip {
  /** Path of the project's file. */
  file: string;
  name: string;
  start_in_file: number;
  duration: number;
  speed?: number;
  score?: number;
  /** Of the whole file. */
  sourceDuration?: number;
  /** A cut may be taken from anywhere in here. */
  rangeStart?: number;
  rangeEnd?: number;
  rotation?: number | null;
  rotationKey?: string;
  sectionId?: string;
  storage_ranges?: StorageRange[];
  source_fps?: number;
  in_camera_slow?: boolean;
  /** What is known of it as a shot, for when it is one again. */
  stability?: number;
  broll?: boolean;
  is_detail?: boolean;
  live_audio?: LiveMoment | null;
  edit_window?: EditWindow;
}

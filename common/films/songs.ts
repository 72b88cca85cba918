import type { FileStamp } from '../bridge/media.ts';

/** A song as the film plays it; all times in seconds. */
export interface Song {
  path: string;
  name: string;
  /** 0 until the file was read. */
  duration: number;
  trimStart: number;
  /** 0 lets it play to its end. */
  trimEnd: number;
  /** Where it begins in the film. */
  startTime: number;
  fadeIn: number;
  fadeOut: number;
  /** 0 to 1. */
  volume?: number;
  /** Grows each time a file is chosen for this place, so that the same file is read anew. */
  selectionRevision?: number;
  /** The file as it was read: another song may be written over it. */
  file?: FileStamp;
}

/** A moment of a song; older analyses wrap it. */
export type BeatTime = number | { time?: number; start?: number; timestamp?: number };

export interface SongSegment {
  start: number;
  end: number;
  label: string;
}

/** What the service heard in one song file, in the file's own time. */
export interface SongAnalysis {
  bpm?: number;
  beats?: BeatTime[];
  downbeats?: BeatTime[];
  segments?: { start: number; end: number; label?: string }[];
  /** Provisional: the real one is still to come. */
  placeholder?: boolean;
  /** Only the map of several songs has these. */
  multi_song?: boolean;
  music_regions?: { source?: number; start: number; end: number; bpm?: number }[];
}

export interface MusicRegion {
  /** The song's place in the list. */
  source: number;
  start: number;
  end: number;
  bpm: number;
}

/** The beats of all songs together, in film time. */
export interface BeatMap {
  bpm: number;
  beats: number[];
  downbeats: number[];
  segments: SongSegment[];
  /** More than one song takes part. */
  multi_song: boolean;
  /** Which song rules when. */
  music_regions: MusicRegion[];
  duration?: number;
}

/** The songs mixed into one file; stands for them wherever a film needs a single song. */
export interface MusicBed extends Song {
  /** Of the songs it was mixed from. */
  signature: string;
}

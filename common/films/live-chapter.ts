import type { Stretch } from '../sound/heard-first.ts';
import type { AudioLane, VideoSlice } from './timeline-slices.ts';

/** A chapter that keeps whole recordings, with sound recorders synced under them; times in seconds. */

export interface ProbeRecord {
  path: string;
  /** Its size; older records do not have it. */
  bytes?: number;
  duration: number;
  hasVideo: boolean;
  hasAudio: boolean;
  /** A page can play the file as it is. */
  sourcePlayable: boolean;
  /** Milliseconds since the epoch, where its camera wrote it down: when it began the file, or ended it. */
  filmedAt?: number;
}

/** How a clip lies on a recorder's clock. */
export interface LiveAlignment {
  /** Seconds of the recorder where the clip begins. */
  offset: number;
  /** Seconds that the recorder gains in each of the clip. */
  drift: number;
}

export interface HeardRecorder extends ProbeRecord {
  /** Where it holds no sound, as after its battery was empty. */
  silences?: Stretch[];
}

export interface LiveRecorder extends LiveAlignment {
  recorder: HeardRecorder;
}

export interface PreparedFile extends ProbeRecord {
  /** On its best recorder; null when none was found. */
  alignment?: LiveAlignment | null;
  recorder?: ProbeRecord;
  /** All that are heard under it. */
  recorderMatches?: LiveRecorder[];
  syncProfile?: { score: number; matches: number; recorder: string };
}

/** What became of a clip's sound: one for each recorder under it, or one that says why there is none. */
export interface LiveSyncRow extends Partial<LiveAlignment> {
  file: string;
  status: 'synced' | 'camera-audio' | 'silent';
  score?: number;
  matches?: number;
  /** Its path. */
  recorder?: string;
  reason?: string;
}

export interface LiveChapterResult {
  video: VideoSlice[];
  audio: AudioLane[];
  duration: number;
  /** Empty when no recorder was asked for. */
  sync: LiveSyncRow[];
  syncWarning: string | null;
  preparedFiles: PreparedFile[];
  /** All that were listened to, also those that ran under no clip; older chapters do not tell. */
  recorders?: ProbeRecord[];
  /** A recorder could be read. */
  hasRecorder: boolean;
  /** No recorder was asked for. */
  sourceLinked: boolean;
  /** The chapter's folder. */
  outputDir: string;
  /** Once it was rendered. */
  moviePath?: string;
}

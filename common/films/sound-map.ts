import type { PreparedRecorder, RecorderSync, TranscriptWord } from './documentary.ts';

/** What is heard in the footage: who spoke when, and where the guests clapped, cheered or laughed. */

export interface Utterance {
  /** Seconds of the source. */
  start: number;
  end: number;
  speaker?: string;
  text: string;
}

export interface SoundEvent {
  start: number;
  end: number;
  label: 'applause' | 'cheering' | 'laughter';
  text: string;
}

/** A source as it was when it was scanned. */
export interface SourceStamp {
  path: string;
  fingerprint: string;
}

export interface HeardFile extends SourceStamp {
  name?: string;
  /** Seconds. */
  duration?: number;
  events?: SoundEvent[];
  utterances?: Utterance[];
}

/** With every word, and with the recorder that is heard in place of the camera. */
export interface SpokenFile extends HeardFile {
  words?: TranscriptWord[];
  audioPath?: string;
  recorderSync?: RecorderSync;
}

export interface SoundMap {
  schema: 'tovix_audio_map_v1';
  /** Of the set of sources. */
  signature: string;
  language?: string;
  /** Some of the sound could not be read. */
  partial?: boolean;
  files: HeardFile[];
  /** All sources of the scan, silent ones included. */
  sourceFiles?: SourceStamp[];
  /** The scan in which the same files were heard at other places. */
  movedFrom?: { signature: string; paths: [from: string, to: string][] };
}

export type StoredSoundMap = SoundMap & { _mapPath: string };

/** The sources whose speech is heard from a recorder. */
export interface RecorderTranscripts {
  /** Of the recorders' sound beds. */
  _transcript?: StoredSoundMap;
  _origins?: PreparedRecorder[];
  files: SpokenFile[];
}

/** What a script is written from. */
export interface SpokenMap extends Omit<SoundMap, 'files'> {
  files: SpokenFile[];
  _mapPath?: string;
  /** How the words were timed, where they were timed anew. */
  _documentaryTiming?: string;
  _documentaryWords?: number;
  _documentaryReplacement?: RecorderTranscripts;
}

export interface AudioScanState {
  status: 'idle' | 'preparing' | 'done' | 'failed';
  /** Of the flow's footage when the scan was started. */
  signature: string;
  /** Only in memory: the back-end keeps the map, and `mapPath` says where. */
  map?: StoredSoundMap | null;
  mapPath?: string;
  error: string;
  /** Milliseconds since the epoch. */
  startedAt?: number;
  completedAt?: number | null;
  autoRetries?: number;
  retryable?: boolean;
}

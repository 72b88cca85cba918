import type { PreparedRecorder, RecorderMatch } from '../films/documentary.ts';
import type { SourceFile } from '../media/source.ts';
import { request } from './define.ts';
import type { Failure } from './failure.ts';

/** Sound recorders that ran beside the cameras. */

export interface CeremonyRecordersRequest {
  /** By which its page cancels it. */
  key?: string;
  /** The cameras' files. */
  files: string[];
  /** 1 to 5 files of recorders. */
  recorders: string[];
}

export interface RecorderReport {
  path: string;
  /** 'away': the file is not there, and nothing is known of what it would say. */
  status: 'unreadable-recorder' | 'no-reference-audio' | 'synced' | 'camera-audio' | 'away';
  matches?: RecorderMatch[];
  reason?: string;
}

export interface RecorderBedsRequest {
  files: { path: string; name: string }[];
  recorders: string[];
  /** What is noted of them all: what lies in the place of one counts as away. */
  known?: SourceFile[];
}

export interface RecorderBeds {
  prepared: PreparedRecorder[];
  report: RecorderReport[];
}

export const recorderChannels = {
  /** Answers one track for all of a ceremony's recorders. */
  'ceremony-recorders-prepare': request<
    (input: CeremonyRecordersRequest) => { ok: true; audioFile: string } | Failure
  >({ rule: 'main' }),
  'ceremony-recorders-cancel': request<(key: string) => void>({ rule: 'main' }),
  'documentary-recorders-prepare': request<(input: RecorderBedsRequest) => RecorderBeds>(),
};

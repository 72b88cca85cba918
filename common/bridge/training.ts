import { request } from './define.ts';
import type { Failure } from './failure.ts';

/** Where two seconds of a shot begin, in seconds of its source. */
export interface TrainingShot {
  file: string;
  start: number;
}

export interface ShotFeedbackPairRequest {
  projectName: string;
  /** The board's cloud job, or "local". */
  boardIdentity: string;
  sectionName?: string;
  sectionId?: string;
  /** Names the rejected shot. */
  feedbackKey: string;
  /** For the maintainer's account alone. */
  keepLocalCopy: boolean;
  /** False: the user took the mark back. */
  enabled: boolean;
  bad?: TrainingShot | null;
  good?: TrainingShot | null;
}

export type ShotFeedbackPairResult =
  | { ok: true; removed?: never; root: string; bad: string; good: string; pairId: string }
  | { ok: true; removed: true; root: string; pairId: string }
  | (Failure & { pairId: string });

/** A pair that the service keeps; sizes in bytes. */
export interface TrainingBackupPair {
  projectName?: string;
  sectionName?: string;
  pairId?: string;
  badUrl?: string;
  badSize?: number;
  goodUrl?: string;
  goodSize?: number;
}

export interface TrainingBackupResult {
  ok: true;
  root: string;
  downloaded: number;
  skipped: number;
}

export const trainingChannels = {
  'save-shot-feedback-pair': request<(pair: ShotFeedbackPairRequest) => ShotFeedbackPairResult>(),
  'sync-training-backup': request<(pairs: TrainingBackupPair[]) => TrainingBackupResult>().packing(
    (pairs) => ({ pairs }),
  ),
  /** Opens a picture, given as a data URL, in the system's viewer. */
  'open-correction-image': request<(image: { data: string }) => void>(),
};

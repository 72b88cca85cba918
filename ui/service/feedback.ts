/*
 * Wraps the feedback, usage and training-pair endpoints in small functions that hand everything to
 * request and return its promise, so failures reach the caller.
 */
import type { TrainingBackupPair } from '../../common/bridge/training.ts';
import { request } from './request.ts';

/** What the board tells the service about its films; the records are the board's own. */

export const saveVeloranBoardFeedback = (jobId: string, feedback: unknown): Promise<unknown> =>
  request(`/jobs/${jobId}/board-feedback`, { method: 'POST', body: feedback });

export const saveVeloranBoardUsage = (jobId: string, usage: unknown): Promise<unknown> =>
  request(`/jobs/${jobId}/board-usage`, { method: 'POST', body: usage });

/**
 * Both ids are encoded, so a slash or question mark in one stays within its path segment.
 */
export const revokeShotFeedbackPair = (
  jobId: string,
  pairId: string,
  signal?: AbortSignal,
): Promise<unknown> =>
  request(`/jobs/${encodeURIComponent(jobId)}/training-pairs/${encodeURIComponent(pairId)}`, {
    method: 'DELETE',
    signal,
  });

/**
 * The pairs member may be absent, so callers need a fallback.
 */
export const listTrainingBackupPairs = (): Promise<{ pairs?: TrainingBackupPair[] }> =>
  request('/jobs/training-backup/pairs');

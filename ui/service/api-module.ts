/*
 * Gathers functions from the project modules and from this folder into one frozen object, so that
 * a page can reach accounts, sessions, uploads, songs, jobs and feedback through a single import.
 * Calls go straight to the imported functions, and whatever state they use stays in their own
 * modules. Job calls come from two places: createJob and refreshJobUploadSlot from the projects
 * folder, the rest from jobs.ts here. Because the object is frozen, a member cannot be added or
 * replaced at run time.
 */
import { createJob, refreshJobUploadSlot } from '../projects/jobs.ts';
import { uploadFileToPresignedUrl } from '../projects/presigned-upload.ts';
import { uploadAndQueueReel } from '../projects/reel-upload.ts';
import { uploadShotFeedbackPair } from '../projects/shot-feedback-pair.ts';
import {
  analyzeSongCloud,
  contractFromAnalysis,
  recontractVeloran,
} from '../projects/song-analysis.ts';
import { describeUploadError } from '../projects/upload-errors.ts';
import { uploadAndQueueVeloran } from '../projects/veloran-upload.ts';
import { uploadAndQueueWedding } from '../projects/wedding-upload.ts';
import {
  acceptAuthResult,
  forgotPassword,
  getVerificationStatus,
  login,
  register,
  resendVerification,
} from './account.ts';
import {
  listTrainingBackupPairs,
  revokeShotFeedbackPair,
  saveVeloranBoardFeedback,
  saveVeloranBoardUsage,
} from './feedback.ts';
import {
  cancelCloudJob,
  deleteCloudJob,
  getJob,
  listJobs,
  renameCloudJob,
  submitJob,
} from './jobs.ts';
import { getApiBase, request } from './request.ts';
import {
  getAccessToken,
  getEmail,
  getUserId,
  hydrateAuth,
  isAuthenticated,
  logout,
} from './session.ts';
import { probeBps } from './upload-speed.ts';
import { cancelSongAnalysisCloud, composeVeloran } from './veloran.ts';

/** Everything that pages ask of the service, under one roof. It only collects. */
export const apiModule = Object.freeze({
  acceptAuthResult,
  analyzeSongCloud,
  cancelCloudJob,
  cancelSongAnalysisCloud,
  composeVeloran,
  contractFromAnalysis,
  createJob,
  deleteCloudJob,
  describeUploadError,
  forgotPassword,
  getAccessToken,
  getApiBase,
  getEmail,
  getJob,
  getUserId,
  getVerificationStatus,
  hydrateAuth,
  isAuthenticated,
  listJobs,
  listTrainingBackupPairs,
  login,
  logout,
  probeBps,
  recontractVeloran,
  refreshJobUploadSlot,
  register,
  renameCloudJob,
  request,
  resendVerification,
  revokeShotFeedbackPair,
  saveVeloranBoardFeedback,
  saveVeloranBoardUsage,
  submitJob,
  uploadAndQueueReel,
  uploadAndQueueVeloran,
  uploadAndQueueWedding,
  uploadFileToPresignedUrl,
  uploadShotFeedbackPair,
});

/**
 * Derived from the object itself, so a function added or removed above changes this type too, and
 * its signature cannot drift from the implementation.
 */
export type ApiModule = typeof apiModule;

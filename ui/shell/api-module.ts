import { createJob, refreshJobUploadSlot } from '../projects/uploads/job-files.ts';
import { uploadFileToPresignedUrl } from '../projects/uploads/presigned-upload.ts';
import { uploadAndQueueReel } from '../projects/uploads/reel-upload.ts';
import { uploadShotFeedbackPair } from '../projects/uploads/shot-feedback-pair.ts';
import { analyzeSongCloud } from '../projects/uploads/song-analysis.ts';
import { contractFromAnalysis, recontractVeloran } from '../projects/uploads/song-contracts.ts';
import { describeUploadError } from '../projects/uploads/upload-errors.ts';
import { uploadAndQueueVeloran } from '../projects/uploads/veloran-upload.ts';
import { uploadAndQueueWedding } from '../projects/uploads/wedding-upload.ts';
import {
  acceptAuthResult,
  forgotPassword,
  getVerificationStatus,
  login,
  register,
  resendVerification,
} from '../service/account.ts';
import {
  listTrainingBackupPairs,
  revokeShotFeedbackPair,
  saveVeloranBoardFeedback,
  saveVeloranBoardUsage,
} from '../service/feedback.ts';
import {
  cancelCloudJob,
  deleteCloudJob,
  getJob,
  listJobs,
  renameCloudJob,
  submitJob,
} from '../service/jobs.ts';
import { getApiBase, request } from '../service/request.ts';
import {
  getAccessToken,
  getEmail,
  getUserId,
  hydrateAuth,
  isAuthenticated,
  logout,
} from '../service/session.ts';
import { probeBps } from '../service/upload-speed.ts';
import { cancelSongAnalysisCloud, composeVeloran } from '../service/veloran.ts';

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

export type ApiModule = typeof apiModule;

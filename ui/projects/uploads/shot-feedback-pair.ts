import { request } from '../../service/request.ts';
import { uploadFileToPresignedUrl } from './presigned-upload.ts';
import { throwIfAborted } from './upload-errors.ts';

export interface ShotFeedbackPair {
  jobId: string;
  pairId: string;
  /** The shot as it was, and as the user wants it. */
  badPath: string;
  goodPath: string;
  metadata: unknown;
  signal?: AbortSignal;
}

/** Sends both versions of a shot, for the service to learn from. */
export const uploadShotFeedbackPair = async (pair: ShotFeedbackPair): Promise<unknown> => {
  const { jobId, pairId, badPath, goodPath, metadata, signal } = pair;
  const base = `/jobs/${encodeURIComponent(jobId)}/training-pairs/${encodeURIComponent(pairId)}`;
  const options = { method: 'POST', body: metadata, signal };
  const { uploads } = await request<{ uploads: Record<'bad' | 'good', { url: string }> }>(
    `${base}/uploads`,
    options,
  );
  await Promise.all([
    uploadFileToPresignedUrl(uploads.bad.url, badPath, 'video/mp4', null, signal),
    uploadFileToPresignedUrl(uploads.good.url, goodPath, 'video/mp4', null, signal),
  ]);
  throwIfAborted(signal);
  return request(`${base}/complete`, options);
};

import type { UploadReceipt } from '../../../common/bridge/uploads.ts';
import { type Cancellation, createSingleFlight } from '../../../common/single-flight.ts';
import { desktopBridge } from '../../bridge.ts';
import type { JobSettings } from '../../service/job-settings.ts';
import { type CloudJob, submitJob } from '../../service/jobs.ts';
import { request } from '../../service/request.ts';
import { requestWhileHeard } from '../../service/request-while-heard.ts';
import { getEmail } from '../../service/session.ts';
import { SILENCE_LIMIT_MS } from '../../service/time-limit.ts';
import { ATTEMPTS, inAttempts } from './attempts.ts';
import { callPatiently, isAnswer } from './patient-call.ts';
import { type OnUploadProgress, uploadFileToPresignedUrl } from './presigned-upload.ts';
import { describeUploadError, isAbort, throwIfAborted, uploadError } from './upload-errors.ts';

/** Making a cloud job, bringing it one file after the other, and handing it over. */

export interface JobFile {
  name: string;
  size: number;
  contentType?: string;
}

export interface UploadSlot {
  url: string;
  /** The service already holds these bytes. */
  uploaded?: boolean;
  receiptKey?: string;
}

/** On a slow line the plan of a film, or its pictures, takes its time. */
const CREATION_LIMIT_MS = 120_000;

/** Sends what a job is made of; told in the user's words when the line fails. */
export const sendParts = async <Answer>(
  path: string,
  body: unknown,
  signal?: Cancellation | null,
): Promise<Answer> => {
  try {
    return await inAttempts(
      () => requestWhileHeard<Answer>(path, { method: 'POST', body }, CREATION_LIMIT_MS),
      // What was never answered may have arrived: another job would be made.
      (error, count) => count === ATTEMPTS || isAnswer(error) || isAbort(error),
      signal,
    );
  } catch (error) {
    throwIfAborted(signal);
    if (isAnswer(error)) throw error;
    const code = 'network_error';
    throw uploadError(describeUploadError({ code }), code);
  }
};

interface NewJob {
  name: string;
  files: JobFile[];
  settings?: JobSettings;
}

export const createJob = (
  { name, files, settings = {} }: NewJob,
  signal?: Cancellation | null,
): Promise<CloudJob> =>
  sendParts(
    '/jobs',
    {
      name,
      files: files.map(({ name, size, contentType }) => ({
        filename: name,
        size,
        content_type: contentType || 'video/mp4',
      })),
      settings,
    },
    signal,
  );

const readReceipt = async (filePath?: string): Promise<UploadReceipt | null> => {
  if (!filePath) return null;
  try {
    return (await desktopBridge()?.readUploadReceipt(filePath)) ?? null;
  } catch {
    return null;
  }
};

const LOOK_EVERY_MS = 100;

/**
 * A call that ends when no answer comes or nobody wants it any more: a page has few connections to
 * the service, and calls that wait there would hold up even the one that cancels their job.
 */
const whileWanted = async <Answer>(
  wanted: Cancellation | null | undefined,
  ask: (signal: AbortSignal) => Promise<Answer>,
): Promise<Answer> => {
  const call = new AbortController();
  const end = Date.now() + SILENCE_LIMIT_MS;
  const timer = setInterval(() => {
    if (wanted?.aborted || Date.now() > end) call.abort();
  }, LOOK_EVERY_MS);
  try {
    return await ask(call.signal);
  } finally {
    clearInterval(timer);
  }
};

/** Asks where to put a file, and whether the bytes of an earlier upload of it will do. */
export const refreshJobUploadSlot = async (
  jobId: string,
  filename: string,
  contentType = 'application/octet-stream',
  filePath?: string,
  wanted?: Cancellation | null,
): Promise<UploadSlot> => {
  const receipt = await readReceipt(filePath);
  const address = `/jobs/${encodeURIComponent(jobId)}/upload-slot`;
  const body = {
    filename,
    content_type: contentType,
    ...(receipt?.jobId && { reuse_job_id: receipt.jobId, reuse_filename: receipt.filename }),
  };
  const slot = await callPatiently(
    () =>
      whileWanted(wanted, (signal) =>
        request<UploadSlot>(address, { method: 'POST', body, signal }),
      ),
    wanted,
  );
  return { ...slot, receiptKey: receipt?.key };
};

/** Remembers where the bytes are, so that the next job need not bring them again. */
export const saveReceiptAfterUpload = async (
  slot: UploadSlot,
  file: string,
  jobId: string,
  filename: string,
): Promise<void> => {
  if (!slot.receiptKey) return;
  try {
    await desktopBridge()?.saveUploadReceipt({ file, key: slot.receiptKey, jobId, filename });
  } catch {}
};

const uploads = createSingleFlight<
  { jobId: string; filename: string },
  Parameters<OnUploadProgress>
>();

/** Makes sure that the service holds one file of a job, sharing what is on its way already. */
export const uploadJobFile = async (
  jobId: string,
  filename: string,
  contentType: string,
  filePath: string,
  onProgress?: OnUploadProgress | null,
  signal?: Cancellation | null,
): Promise<void> => {
  const bring = async (report?: OnUploadProgress | null, ownSignal?: Cancellation | null) => {
    const slot = await refreshJobUploadSlot(jobId, filename, contentType, filePath, ownSignal);
    if (!slot.uploaded)
      await uploadFileToPresignedUrl(slot.url, filePath, contentType, report, ownSignal);
    await saveReceiptAfterUpload(slot, filePath, jobId, filename);
    return { jobId, filename };
  };

  const receipt = await readReceipt(filePath);
  const email = getEmail();
  const key = receipt?.key && email ? `${email}:${receipt.key}:${contentType}` : null;
  throwIfAborted(signal);
  const brought = await uploads.run(key, bring, onProgress, signal);
  throwIfAborted(signal);
  if (brought.jobId === jobId && brought.filename === filename) return;
  // They came for another job: ask the service to take them from there.
  await bring(onProgress, signal);
};

/** Once all its files are there, or are given up. */
export const handOverJob = (
  jobId: string,
  skippedSources?: string[],
  signal?: Cancellation | null,
): Promise<unknown> => callPatiently(() => submitJob(jobId, skippedSources), signal);

import type { UploadProgressEvent, UploadResult } from '../../../common/bridge/uploads.ts';
import type { Cancellation } from '../../../common/single-flight.ts';
import { desktopBridge } from '../../bridge.ts';
import { pause } from '../../shared/pause.ts';
import { throwIfAborted, uploadError } from './upload-errors.ts';

/** One file to one address of the object store; the back-end reads and sends it. */

export type UploadProgressRecord = UploadProgressEvent & { attempt: number };
export type OnUploadProgress = (pct: number, progress: UploadProgressRecord) => void;

const ATTEMPTS = 6;

/** Trying again would end the same way. */
export const NO_RETRY_UPLOAD_CODES: ReadonlySet<string> = new Set([
  'no_bridge',
  'source_unreadable',
  'read_error',
]);

export const uploadFileToPresignedUrl = async (
  url: string,
  filePath: string,
  contentType = 'video/mp4',
  onProgress?: OnUploadProgress | null,
  signal?: Cancellation | null,
): Promise<UploadResult> => {
  const bridge = desktopBridge();
  if (!bridge) throw uploadError('Upload bridge unavailable', 'no_bridge');
  for (let attempt = 1; ; attempt++) {
    throwIfAborted(signal);
    const result = await bridge.uploadToPresignedUrl({ url, filePath, contentType }, (progress) =>
      onProgress?.(progress.pct, { ...progress, attempt }),
    );
    // Also when the caller has cancelled: what has arrived need not be sent again.
    if (result.ok) return result;
    throwIfAborted(signal);
    const error = uploadError(result.error || 'upload failed', result.code || 'unknown');
    if (attempt === ATTEMPTS || NO_RETRY_UPLOAD_CODES.has(error.code)) throw error;
    await pause(Math.min(10_000, 2_000 * attempt));
  }
};

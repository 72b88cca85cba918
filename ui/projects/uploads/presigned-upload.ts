import type { UploadProgressEvent, UploadResult } from '../../../common/bridge/uploads.ts';
import { errorCode } from '../../../common/coded-error.ts';
import type { Cancellation } from '../../../common/single-flight.ts';
import { desktopBridge } from '../../bridge.ts';
import { ATTEMPTS, inAttempts } from './attempts.ts';
import { uploadError } from './upload-errors.ts';

/** One file to one address of the object store; the back-end reads and sends it. */

export type UploadProgressRecord = UploadProgressEvent & { attempt: number };
export type OnUploadProgress = (pct: number, progress: UploadProgressRecord) => void;

/** Trying again would end the same way. */
const NO_RETRY_UPLOAD_CODES: ReadonlySet<string> = new Set([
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
  return inAttempts(
    async (attempt) => {
      const result = await bridge.uploadToPresignedUrl({ url, filePath, contentType }, (progress) =>
        onProgress?.(progress.pct, { ...progress, attempt }),
      );
      // Also when the caller has cancelled: what has arrived need not be sent again.
      if (result.ok) return result;
      throw uploadError(result.error || 'upload failed', result.code || 'unknown');
    },
    (error, count) => count === ATTEMPTS || NO_RETRY_UPLOAD_CODES.has(errorCode(error) ?? ''),
    signal,
  );
};

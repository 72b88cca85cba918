import type { UploadErrorCode } from '../../../common/bridge/uploads.ts';
import { codedError, errorCode } from '../../../common/coded-error.ts';
import type { Cancellation } from '../../../common/single-flight.ts';

/** How an upload ends when it does not succeed, and what the user reads then. */

/** What the upload flows reject with; a cancelled one is told by `isAbort`. */
export interface UploadFailure extends Error {
  /** Absent when the film or the service refused before anything went up. */
  code?: UploadErrorCode;
  /** The clip that could not be prepared. */
  sourceFilename?: string;
}

export const uploadError = (message: string, code: UploadErrorCode) => codedError(message, code);

export const isAbort = (error: unknown): boolean =>
  (error as { name?: unknown } | null | undefined)?.name === 'AbortError';

export const throwIfAborted = (signal?: Cancellation | null): void => {
  if (!signal?.aborted) return;
  throw Object.assign(uploadError('Upload cancelled', 'aborted'), { name: 'AbortError' });
};

/** What the service is told about a job that its upload gave up. */
export const failureCode = (error: unknown): string =>
  errorCode(error) || (error as { name?: string } | null | undefined)?.name || 'unknown';

const SENTENCES = new Map<string | undefined, string>([
  ['source_unreadable', 'Unable to read the source files'],
  ['files_missing', 'Unable to read the source files'],
  ['read_error', 'Unable to read the source files'],
  [
    'upload_stalled',
    'Internet connection is too slow or unstable — upload stopped. Try again on a stronger network.',
  ],
  ['network_offline', 'No internet connection detected. Reconnect and try again.'],
  ['network_dropped', 'Network dropped during upload. Please try again.'],
  ['network_error', 'Network dropped during upload. Please try again.'],
  ['upload_timeout', 'Upload took too long. Please try again with a stronger connection.'],
  ['disk_full', 'There is not enough free disk space to prepare the footage.'],
  ['no_bridge', 'Internal error: upload bridge unavailable. Please restart the app.'],
]);

export const describeUploadError = (error: unknown): string => {
  const { message, sourceFilename } = (error ?? {}) as Partial<UploadFailure>;
  const code = errorCode(error);
  if (sourceFilename && code !== 'disk_full')
    return `Could not prepare ${sourceFilename}. Check the file and try again.`;
  if (code === 's3_rejected') return `Server rejected upload: ${message ?? ''}`;
  return SENTENCES.get(code) ?? (message || 'Upload failed');
};

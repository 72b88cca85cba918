import { DISK_FULL } from '../../common/bridge/deliveries.ts';
import { errorCode, errorMessage } from '../../common/coded-error.ts';
import { MediaToolError, ranOutOfSpace } from './media-tool-error.ts';

/** What a user reads of work that failed: the words of FFmpeg and of the system, paths among them, help nobody. */
export const failureText = (error: unknown, otherwise: string): string => {
  const isOfTool = error instanceof MediaToolError;
  const isFull = isOfTool ? ranOutOfSpace(error.errors) : errorCode(error) === 'ENOSPC';
  if (isFull) return DISK_FULL;
  const isOfSystem = error instanceof Error && 'syscall' in error;
  return (!isOfTool && !isOfSystem && errorMessage(error)) || otherwise;
};

import type { RunStatus } from '../../projects/runs/run-status.ts';
import type { Activity } from './activity.tsx';

/** What a product tells of its run. */
export interface RunReport {
  status: RunStatus;
  /** 0 to 100. */
  uploadProgress?: number | null;
  /** Nobody knows how far the work is. */
  indeterminateActivity?: boolean;
  /** Only uploads tell how far they are; other work shows no bar. */
  uploadOnlyActivity?: boolean;
  /** Of the footage. */
  scanStatus?: string | null;
}

const words: Partial<Record<RunStatus, string>> = {
  processing: 'Processing',
  done: 'Done',
  error: 'Error',
};

/** Where there is nothing to say beside the status itself. */
export const NO_ACTIVITY = '—';

/** What the window says of it; a revision on the board counts before the product's own run. */
export const describeRun = (
  report: RunReport,
  isRevising: boolean,
): { status: RunStatus; activity: Activity } => {
  const { uploadProgress, indeterminateActivity, uploadOnlyActivity } = report;
  const isScanning = report.scanStatus === 'preparing' || report.scanStatus === 'waiting';
  const status = isRevising || isScanning ? 'processing' : report.status;
  const isWorking = status === 'processing';
  const isUploading = !isRevising && isWorking && Number.isFinite(uploadProgress ?? Number.NaN);
  const percent = Math.min(100, Math.max(0, Math.round(uploadProgress ?? 0)));
  const isMoving =
    !uploadOnlyActivity && isWorking && (isRevising || indeterminateActivity || isScanning);

  const word = (): string => {
    if (uploadOnlyActivity) return isUploading ? 'Uploading' : NO_ACTIVITY;
    if (isRevising) return 'Processing';
    if (isUploading) return 'Uploading';
    return isScanning ? 'Analyzing' : (words[status] ?? NO_ACTIVITY);
  };
  const known = isUploading ? percent : undefined;
  return {
    status,
    activity: { word: word(), percent: isMoving ? null : known },
  };
};

/*
 * Turns the report of a film into the words that its page shows: a title for the phase, a line of
 * advice below it, and a progress text for uploads and renders. The words follow from the report
 * alone, except that the advice also asks isServiceHere. PREPARING is a signal as well as a text:
 * the page compares the progress text with it and then leaves its bar without a value.
 */
import { isServiceHere } from '../../service/service-here.ts';
import { formatBytes } from '../../shared/format.ts';

/** What the page of a running or stopped film says. */

export interface RunReport {
  running: boolean;
  pct: number;
  /** "upload", "processing", "render", or the service's own work. */
  phase: string;
  stage?: string;
  error?: string;
  uploadedBytes?: number;
  totalBytes?: number;
  fileIndex?: number;
  filesTotal?: number;
}

const FILM_READY = 'Film ready';
/** Before anything can be counted. */
export const PREPARING = 'Preparing the first files';

/** A film is never shown as complete before it says so itself. */
export const renderPercent = ({ pct, stage }: Pick<RunReport, 'pct' | 'stage'>): number =>
  Math.max(0, Math.min(stage === FILM_READY ? 100 : 99, Math.floor(pct || 0)));

export const progressText = (report: RunReport): string => {
  const { phase, stage, fileIndex = 0, filesTotal = 0, uploadedBytes = 0, totalBytes = 0 } = report;
  if (phase === 'render') return `${renderPercent(report)}% · ${stage || 'Building the film'}`;
  // Rounded, where a render is floored: 99.7 reads 100% here but 99% there.
  const pct = `${Math.round(report.pct || 0)}%`;
  // Files win over bytes when both are known.
  if (filesTotal > 0) return `${pct} · ${Math.max(0, fileIndex)} of ${filesTotal} files uploaded`;
  if (totalBytes > 0) return `${pct} · ${formatBytes(uploadedBytes)} prepared`;
  return PREPARING;
};

const RUNNING_TITLES: Record<string, string> = {
  upload: 'Uploading your footage',
  processing: 'Processing',
  render: 'Almost there…',
};

export const runningTitle = (phase: string): string =>
  RUNNING_TITLES[phase] ?? 'AI is analyzing your footage';

export const runningLine = ({ phase, error }: RunReport, documentary = false): string => {
  if (phase === 'render') return '';
  // An error takes the place of the advice in each phase but render, whose line stays empty.
  if (error) return error;
  if (phase === 'upload') return 'Keep Tovix open until the upload is complete.';
  if (isServiceHere()) return 'Keep Tovix open until your film is ready.';
  return documentary
    ? 'Keep Tovix open. We’ll email you when your film is ready.'
    : 'You can close Tovix. We’ll email you when it’s ready.';
};

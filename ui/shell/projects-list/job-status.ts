/*
 * Turns the status of a cloud job into the words and the dot colour that its row shows.
 */
import type { CloudJob } from '../../service/jobs.ts';

const AMBER = '#f59e0b';
const GREY = '#9ca3af';

const known: Record<string, { text: string; color: string }> = {
  awaiting_upload: { text: 'Uploading…', color: AMBER },
  queued: { text: 'Queued', color: AMBER },
  processing: { text: 'Processing', color: AMBER },
  done: { text: 'Ready', color: '#22c55e' },
  error: { text: 'Failed', color: '#ef4444' },
  cancelled: { text: 'Cancelled', color: GREY },
};

export const cloudJobStatusText = ({
  status,
  uploadsComplete,
}: Pick<CloudJob, 'status' | 'uploadsComplete'>): string => {
  const { text, color } = known[status] ?? { text: status || 'Unknown' };
  // Amber marks the states under way: with uploads unfinished, 'queued' reads 'Uploading…', while
  // 'done' keeps 'Ready' and an unlisted status keeps its own text.
  return color === AMBER && uploadsComplete !== true ? 'Uploading…' : text;
};

export const cloudJobStatusColor = (status: string): string => known[status]?.color ?? GREY;

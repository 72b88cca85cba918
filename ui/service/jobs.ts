import type { ReviewRange } from '../../common/projects/full-movie-project.ts';
import type { JobSettings } from './job-settings.ts';
import type { AuditInfo } from './request.ts';
import { requestWhileHeard } from './request-while-heard.ts';

/** The calls that read, submit, rename and end cloud jobs. */

export type CloudJobStatus =
  | 'awaiting_upload'
  | 'uploading'
  | 'queued'
  | 'processing'
  | 'running'
  | 'done'
  | 'error'
  | 'cancelled';

export interface CloudJob {
  jobId: string;
  name: string;
  status: CloudJobStatus;
  /** ISO text, or milliseconds since 1970. */
  createdAt: string | number;
  settings: JobSettings;
  /** A place for each file of the creation call, in its order. */
  uploads: { filename: string }[];
  uploadsComplete: boolean;
  /** 0 to 100. */
  progress?: number;
  stage?: string;
  errorMessage?: string;
  resultUrl?: string;
  selectedClipsUrl?: string;
  renderSpecUrl?: string;
  edlUrl?: string;
  syncUrl?: string;
  timelineUrl?: string;
  /** Moments of a cut from several cameras that the service is unsure of. */
  reviewCount?: number;
  reviewRanges?: ReviewRange[];
}

export const listJobs = (): Promise<CloudJob[]> => requestWhileHeard('/jobs');

export const getJob = (jobId: string): Promise<CloudJob> => requestWhileHeard(`/jobs/${jobId}`);

export const submitJob = (jobId: string, skippedSources: string[] = []): Promise<unknown> =>
  requestWhileHeard(`/jobs/${jobId}/submit`, {
    method: 'POST',
    body: skippedSources.length > 0 ? { skippedSources } : undefined,
  });

export const renameCloudJob = (jobId: string, name: string): Promise<unknown> =>
  requestWhileHeard(`/jobs/${jobId}`, { method: 'PATCH', body: { name } });

export const deleteCloudJob = (jobId: string, audit: AuditInfo = {}): Promise<unknown> =>
  requestWhileHeard(`/jobs/${jobId}`, { method: 'DELETE', audit });

/** Never rejects: callers are on their way out and go on whatever the service says. */
export const cancelCloudJob = async (jobId: string, audit: AuditInfo = {}): Promise<unknown> => {
  try {
    const keepalive = audit.origin === 'window_unload';
    return await requestWhileHeard(`/jobs/${jobId}/cancel`, { method: 'POST', audit, keepalive });
  } catch (error) {
    console.warn('cancelCloudJob failed', error);
    return null;
  }
};

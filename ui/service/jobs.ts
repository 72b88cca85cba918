import type { ReviewRange } from '../../common/projects/full-movie-project.ts';
import type { JobSettings } from './job-settings.ts';
import { type AuditInfo, request } from './request.ts';
import { SILENCE_LIMIT_MS, whileHeard } from './time-limit.ts';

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

export const listJobs = (): Promise<CloudJob[]> =>
  whileHeard(SILENCE_LIMIT_MS, (line) => request('/jobs', line));

export const getJob = (jobId: string): Promise<CloudJob> =>
  whileHeard(SILENCE_LIMIT_MS, (line) => request(`/jobs/${jobId}`, line));

export const submitJob = (jobId: string, skippedSources: string[] = []): Promise<unknown> =>
  whileHeard(SILENCE_LIMIT_MS, (line) =>
    request(`/jobs/${jobId}/submit`, {
      method: 'POST',
      body: skippedSources.length > 0 ? { skippedSources } : undefined,
      ...line,
    }),
  );

export const renameCloudJob = (jobId: string, name: string): Promise<unknown> =>
  whileHeard(SILENCE_LIMIT_MS, (line) =>
    request(`/jobs/${jobId}`, { method: 'PATCH', body: { name }, ...line }),
  );

export const deleteCloudJob = (jobId: string, audit: AuditInfo = {}): Promise<unknown> =>
  whileHeard(SILENCE_LIMIT_MS, (line) =>
    request(`/jobs/${jobId}`, { method: 'DELETE', audit, ...line }),
  );

/** Never rejects: callers are on their way out and go on whatever the service says. */
export const cancelCloudJob = async (jobId: string, audit: AuditInfo = {}): Promise<unknown> => {
  try {
    const keepalive = audit.origin === 'window_unload';
    return await whileHeard(SILENCE_LIMIT_MS, (line) =>
      request(`/jobs/${jobId}/cancel`, { method: 'POST', audit, keepalive, ...line }),
    );
  } catch (error) {
    console.warn('cancelCloudJob failed', error);
    return null;
  }
};

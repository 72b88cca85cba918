import type { StudioPayload } from '../common/bridge/studio.ts';
import { isRecord } from '../common/record.ts';

/** What the window was opened with, from its address; what cannot be read counts as nothing. */
export const parseStudioPayload = (fragment: string): StudioPayload => {
  try {
    const payload: unknown = JSON.parse(decodeURIComponent(fragment.replace(/^#/, '')));
    return isRecord(payload) ? payload : {};
  } catch {
    return {};
  }
};

/** Each film of a project is edited by itself; one without a job is its project's only one. */
export const editIdOf = ({ projectId, jobId }: StudioPayload): string | null =>
  projectId && jobId ? `${projectId}.${jobId}` : projectId || null;

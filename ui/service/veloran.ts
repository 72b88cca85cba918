import { request } from './request.ts';

export const composeVeloran = <T = unknown>(composition: unknown): Promise<T> =>
  request('/veloran/compose', { method: 'POST', body: composition });

/** Never rejects: nobody waits for an analysis that is given up. */
export const cancelSongAnalysisCloud = async (analysisId?: string | null): Promise<unknown> => {
  if (!analysisId) return null;
  try {
    return await request(`/veloran/song-analysis/${encodeURIComponent(analysisId)}/cancel`, {
      method: 'POST',
    });
  } catch {
    return null;
  }
};

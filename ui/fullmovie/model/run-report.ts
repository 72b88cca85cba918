import type { ChapterReport } from './chapter-status.ts';
import type { MovieRecord } from './movie-record.ts';

/** How the movie is getting on, as one run: what uploads comes first. */
export interface MovieRun {
  status: 'idle' | 'processing' | 'done' | 'error';
  uploadProgress: number | null;
}

export const movieRun = (
  { chapters, ceremony }: MovieRecord,
  reports: Record<string, ChapterReport | undefined>,
): MovieRun => {
  const running = chapters.flatMap(({ id }) => {
    const report = reports[id];
    return report?.isRunning ? [report] : [];
  });
  const uploads = running.map(({ progress }) => progress?.uploadProgress ?? Number.NaN);
  const uploadProgress = uploads.find(Number.isFinite) ?? null;
  if (running.length > 0 || ceremony.phase === 'running')
    return { status: 'processing', uploadProgress };
  return { status: ceremony.phase === 'setup' ? 'idle' : ceremony.phase, uploadProgress: null };
};

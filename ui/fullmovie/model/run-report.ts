import { type ChapterReport, chapterStatusPill, isInFilm, reportOf } from './chapter-status.ts';
import type { MovieRecord } from './movie-record.ts';

/** The uploads of all chapters as one: it goes on to its end, whichever begins or ends meanwhile. */
export const createUploadTotal = () => {
  const sent = new Map<string, number>();
  let shown = 0;
  return (reports: Record<string, ChapterReport | undefined>): number | null => {
    const uploading = new Map(
      Object.entries(reports).flatMap(([id, report]): [string, number][] => {
        const pct = report?.isRunning ? report.progress?.uploadProgress : null;
        return typeof pct === 'number' && Number.isFinite(pct) ? [[id, pct]] : [];
      }),
    );
    if (uploading.size === 0) {
      sent.clear();
      shown = 0;
      return null;
    }
    for (const id of sent.keys()) sent.set(id, 100);
    for (const [id, pct] of uploading) sent.set(id, pct);
    const total = [...sent.values()].reduce((sum, pct) => sum + pct, 0);
    shown = Math.max(shown, total / sent.size);
    return shown;
  };
};

/** How the movie is getting on, as one run: done is what all of its chapters are. */
export const movieStatus = (
  { chapters, ceremony }: MovieRecord,
  reports: Record<string, ChapterReport | undefined>,
): 'idle' | 'processing' | 'done' | 'error' => {
  const tones = chapters
    .filter((chapter) => isInFilm(chapter, ceremony))
    .map((chapter) => chapterStatusPill(chapter, reportOf(reports, chapter), ceremony).tone);
  if (tones.includes('busy')) return 'processing';
  if (tones.includes('fail')) return 'error';
  return tones.length > 0 && tones.every((tone) => tone === 'done') ? 'done' : 'idle';
};

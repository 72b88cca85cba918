import type { FullMovieChapter } from '../../../common/projects/full-movie-project.ts';
import { type ChapterReport, chapterStatusPill, reportOf } from './chapter-status.ts';
import type { ChapterMonitorEntry } from './hand-over.ts';
import type { Ceremony } from './movie-record.ts';

const shownName = ({ engine, name }: FullMovieChapter): string => {
  // A stored one may be null.
  const own = name ?? '';
  return engine === 'zaze' ? own.replace(/\s+multicam$/i, '') : own;
};

/** Every chapter as the monitor has it: its film, or how far it is from one. */
export const monitorEntries = (
  chapters: FullMovieChapter[],
  reports: Record<string, ChapterReport | undefined>,
  ceremony: Ceremony,
): ChapterMonitorEntry[] =>
  chapters.map((chapter) => {
    const report = reportOf(reports, chapter);
    const { id } = chapter;
    const name = shownName(chapter);
    if (report.monitor) return { ...report.monitor, id, name };
    return { id, name, pending: true, meta: chapterStatusPill(chapter, report, ceremony).text };
  });

/** Of the chapters that can be played now, the last one that could not be before. */
export const newlyPlayable = (
  entries: ChapterMonitorEntry[],
  known: ReadonlySet<string>,
): string | undefined => playableIds(entries).findLast((id) => !known.has(id));

export const playableIds = (entries: ChapterMonitorEntry[]): string[] =>
  entries.filter(({ pending, videoUrl }) => !pending && videoUrl).map(({ id }) => id);

import type { FullMovieChapter } from '../../../common/projects/full-movie-project.ts';
import { cutOfChapter } from './chapter-cut.ts';
import type { ChapterReport } from './chapter-status.ts';
import { chapterMode } from './chapters.ts';
import type { Ceremony, MovieRecord } from './movie-record.ts';

/** Which films the movie is made of: the last good one of each chapter, in the movie's order. */

export interface ChapterWithFilm {
  chapter: FullMovieChapter;
  /** A chapter that was made anew has another one; the same film keeps its own, wherever it lies. */
  filmId: string;
}

/** The cut of the ceremony, or of a Multicam chapter. */
export const cutOf = (chapter: FullMovieChapter, ceremony: Ceremony): Ceremony =>
  chapter.engine === 'zaze' ? ceremony : cutOfChapter(chapter);

const cutFilmId = ({ result, cloudJobId }: Ceremony): string | null => {
  if (!result) return null;
  return (result.cloud ? (result.jobId ?? cloudJobId) : result.video) ?? null;
};

/** Null: the chapter has no film yet. */
export const filmIdOf = (
  chapter: FullMovieChapter,
  { timeline }: Pick<ChapterReport, 'timeline'>,
  ceremony: Ceremony,
): string | null => {
  const { live, flow, modePending } = chapter;
  if (modePending) return null;
  switch (chapterMode(chapter)) {
    case 'live': {
      const { result, submittedFiles } = live ?? {};
      if (!result?.video?.length) return null;
      return `${submittedFiles?.[0]?.submittedAt ?? ''} ${result.duration}`;
    }
    case 'montage':
      return timeline?.clips.length ? `${flow?.cloudJobId ?? ''} ${timeline.round ?? ''}` : null;
    default:
      return cutFilmId(cutOf(chapter, ceremony));
  }
};

export const chapterFilms = (
  { chapters, ceremony }: Pick<MovieRecord, 'chapters' | 'ceremony'>,
  reports: Record<string, ChapterReport | undefined>,
): ChapterWithFilm[] =>
  chapters.flatMap((chapter) => {
    const report = reports[chapter.id] ?? {};
    // Its setup is open and says something else: it is to be made anew.
    if (report.api?.isOutdated) return [];
    const filmId = filmIdOf(chapter, report, ceremony);
    return filmId === null ? [] : [{ chapter, filmId }];
  });

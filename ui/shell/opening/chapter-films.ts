import type { FullMovieChapter } from '../../../common/projects/full-movie-project.ts';
import type { ProjectRecord } from '../../../common/projects/highlights-project.ts';
import { fullMovieOf } from '../../../common/projects/legacy-project.ts';
import { earlierFilmName } from '../../fullmovie/earlier-films.ts';
import { keptMovie } from '../../fullmovie/kept-movies.ts';
import { montageOf } from '../../projects/jobs/chapters.ts';
import type { ChapterRef } from '../../projects/jobs/job-kinds.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import { getUserId } from '../../service/session.ts';
import { findProject } from './open-project.ts';

/** The films of a full movie's chapters, and those that they had before. */

/** As they are now: the list of projects may be behind. */
export const chaptersOfMovie = async (id: string): Promise<FullMovieChapter[]> => {
  const kept = keptMovie({ storage: tovixProjectStorage, getUserId }, id);
  if (kept) return kept.record.getState().chapters;
  const project = await findProject(id);
  return (project && fullMovieOf(project)?.chapters) ?? [];
};

/** What a film that a chapter once had is called, and made of again where nobody has kept it. */
export const projectOfChapter = (
  movieId: string,
  { id, name = '' }: ChapterRef,
  chapters: FullMovieChapter[],
): ProjectRecord => {
  const chapter = chapters.find((own) => own.id === id);
  const { files = [], made, weddingDate } = (chapter && montageOf(chapter)) ?? {};
  const clips = [...(made?.files ?? []), ...(files ?? [])];
  const formerChapter = { name: chapter?.name ?? name, movieId };
  return {
    id: movieId,
    name: earlierFilmName(formerChapter, weddingDate),
    renamed: true,
    flow: {
      files: [...new Map(clips.map((clip) => [clip.path, clip])).values()],
      formerChapter,
    },
  };
};

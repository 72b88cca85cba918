import { addToast, WAY_BACK_MS } from '../kit/toasts.tsx';
import { isInFilm } from './model/chapter-status.ts';
import type { Movie } from './movie.ts';

/** Takes a chapter out of the movie, without a question; what was put into it can be brought back. */
export const removeChapter = (movie: Movie, id: string): void => {
  const { chapters, ceremony } = movie.record.getState();
  const place = chapters.findIndex((chapter) => chapter.id === id);
  const chapter = chapters[place];
  if (!chapter) return;
  movie.record.setState({ viewedChapterId: null });
  // Brought back, a chapter that was named last would ask for its name once more.
  movie.screen.setState({ namingId: null });
  movie.changeChapters((list) => list.filter((own) => own.id !== id));
  if (!isInFilm(chapter, ceremony)) return;
  const bringBack = () => {
    movie.changeChapters((list) =>
      list.some((own) => own.id === id) ? list : list.toSpliced(place, 0, chapter),
    );
  };
  addToast({
    message: `${chapter.name} was removed.`,
    isPlain: true,
    action: { label: 'Undo', onClick: bringBack },
    durationMs: WAY_BACK_MS,
  });
};

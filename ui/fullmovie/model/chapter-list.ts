import type {
  ChapterEngine,
  FullMovieChapter,
} from '../../../common/projects/full-movie-project.ts';
import { mapSame } from '../../shared/keep-identity.ts';
import { chapterForName, chapterHasInputs } from './chapters.ts';

/** What a user does with the list of chapters. */

type Chapters = FullMovieChapter[];

export const changeChapter = (
  chapters: Chapters,
  id: string,
  change: (chapter: FullMovieChapter) => FullMovieChapter,
): Chapters => mapSame(chapters, (chapter) => (chapter.id === id ? change(chapter) : chapter));

export const newChapter = (): FullMovieChapter => ({
  id: `ch_${crypto.randomUUID()}`,
  name: 'New chapter',
  engine: null,
  explicitMode: true,
  modePending: true,
});

/** The type is the user's own choice from now on. */
export const chooseEngine = (engine: ChapterEngine) => (chapter: FullMovieChapter) => {
  const { modePending, ...chosen } = chapter;
  return { ...chosen, engine, explicitMode: true };
};

/** An empty chapter becomes the default one that its new name means, unless that is there already. */
export const renameChapter = (chapters: Chapters, id: string, name: string): Chapters =>
  changeChapter(chapters, id, (chapter) => {
    const meant = chapterForName(name);
    const becomesDefault =
      meant &&
      !chapter.explicitMode &&
      !chapters.some((other) => other.id === meant.id) &&
      chapter.engine !== 'zaze' &&
      !chapterHasInputs(chapter);
    return becomesDefault ? { ...meant } : { ...chapter, name };
  });

/** Chapters that the new order does not name keep theirs, behind the others. */
export const orderChapters = (chapters: Chapters, ids: string[]): Chapters => {
  const named = ids.flatMap((id) => chapters.find((chapter) => chapter.id === id) ?? []);
  return [...named, ...chapters.filter((chapter) => !named.includes(chapter))];
};

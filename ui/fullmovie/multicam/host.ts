import type { SourceFile } from '../../../common/media/source.ts';
import type { ChapterOfMovie } from '../../service/job-settings.ts';
import { type DerivedStore, deriveStore } from '../../shared/derive-store.ts';
import { memoLast } from '../../shared/memo-last.ts';
import { cutOfChapter, withCut } from '../model/chapter-cut.ts';
import { changeChapter } from '../model/chapter-list.ts';
import type { Ceremony } from '../model/movie-record.ts';
import type { Movie } from '../movie.ts';
import type { SaveExtra } from '../saving.ts';
import { noteAdded, sourcesIn } from '../sources.ts';
import { type TellOwner, tellOwnerOf } from '../tell-owner.ts';

/** Where a cut from several cameras is kept, and how it is called: the ceremony's, or a chapter's. */
export interface CutHost {
  cut: DerivedStore<Ceremony>;
  change(changes: Partial<Ceremony>): void;
  /** Brings the movie to the disk; what is said of the project beside it holds for the ceremony. */
  save(extra?: SaveExtra): Promise<boolean>;
  reports: ReturnType<Movie['reportsOf']>;
  /** Files with what the movie notes of them. */
  sources(paths: string[]): SourceFile[];
  /** Before its user's files are added: they may have the paths of others. */
  noteAdded(paths: string[]): Promise<void>;
  /** For an export that begins now. */
  tellOwner(): TellOwner;
  chapter(): ChapterOfMovie;
  /** As the monitor calls it. */
  title(): string;
  kind: 'ceremony' | 'party';
  /** The movie's own ceremony, which knows more ways to its sound and its film. */
  isCeremony: boolean;
}

const ofMovie = (movie: Movie): Pick<CutHost, 'sources' | 'noteAdded' | 'tellOwner'> => ({
  sources: (paths) => sourcesIn(movie.record.getState(), paths),
  noteAdded: (paths) => noteAdded(movie.record, paths),
  tellOwner: () => tellOwnerOf(movie),
});

export const ceremonyHost = (movie: Movie, chapterId: string): CutHost => {
  const read = () => movie.record.getState().ceremony;
  return {
    cut: deriveStore([movie.record], read),
    change: movie.changeCeremony,
    save: movie.save,
    reports: movie.reportsOf(chapterId),
    ...ofMovie(movie),
    chapter: () => ({ id: 'ceremony', name: 'Ceremony', parentProjectId: movie.projectId }),
    title: () => {
      const { chapters } = movie.record.getState();
      const { name = 'Ceremony' } = chapters.find(({ id }) => id === chapterId) ?? {};
      return name.replace(/\s*multicam$/i, '');
    },
    kind: 'ceremony',
    isCeremony: true,
  };
};

export const chapterHost = (movie: Movie, chapterId: string): CutHost => {
  const find = () => movie.record.getState().chapters.find(({ id }) => id === chapterId);
  const cutOf = memoLast(cutOfChapter);
  let last = find() ?? { id: chapterId };
  const read = () => {
    last = find() ?? last;
    return cutOf(last);
  };
  const title = () => find()?.name ?? '';
  return {
    cut: deriveStore([movie.record], read),
    change: (changes) =>
      movie.changeChapters((chapters) =>
        changeChapter(chapters, chapterId, (chapter) => withCut(chapter, changes)),
      ),
    save: () => movie.save(),
    reports: movie.reportsOf(chapterId),
    ...ofMovie(movie),
    chapter: () => ({ id: chapterId, name: title(), parentProjectId: movie.projectId }),
    title,
    kind: last.engine === 'multicam' ? 'ceremony' : 'party',
    isCeremony: false,
  };
};

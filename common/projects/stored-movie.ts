import type {
  ChapterEngine,
  FullMovieChapter,
  FullMovieState,
  LivePart,
  MulticamPart,
} from './full-movie-project.ts';

/**
 * The disk keeps the names that the first versions gave a chapter's parts: there `live` is the cut
 * from several cameras. All code speaks of the movie as `readMovie` gives it.
 */

export interface StoredChapter extends Omit<FullMovieChapter, 'engine' | 'live' | 'multicam'> {
  engine?: Exclude<ChapterEngine, 'live'> | 'uncut';
  uncut?: LivePart | null;
  live?: MulticamPart | null;
}

export interface StoredMovie extends Omit<FullMovieState, 'chapters'> {
  chapters?: StoredChapter[];
}

const STORED = new Map([
  ['live', 'uncut'],
  ['multicam', 'live'],
]);
const READ = new Map([...STORED].map(([name, stored]) => [stored, name]));

/** Members keep their order: a movie that nobody changed is stored as it was. */
const renamed = (chapter: object, names: Map<string, string>): object =>
  Object.fromEntries(
    Object.entries(chapter).map(([name, value]) => [names.get(name) ?? name, value]),
  );

/** The very same answer for the same record: only chapters that changed are written again. */
const once = <From extends object, To extends object>(translate: (record: From) => To) => {
  const known = new WeakMap<From, To>();
  return (record: From): To => {
    const translated = known.get(record) ?? translate(record);
    known.set(record, translated);
    return translated;
  };
};

const readChapter = (stored: StoredChapter): FullMovieChapter => {
  const chapter = renamed(stored, READ) as FullMovieChapter;
  if (stored.engine === 'uncut') chapter.engine = 'live';
  return chapter;
};

const writeChapter = once((chapter: FullMovieChapter): StoredChapter => {
  const stored = renamed(chapter, STORED) as StoredChapter;
  if (chapter.engine === 'live') stored.engine = 'uncut';
  return stored;
});

const writeChapters = once((chapters: FullMovieChapter[]) => chapters.map(writeChapter));

export const readMovie = once((stored: StoredMovie): FullMovieState => {
  const { chapters, ...movie } = stored;
  return chapters ? { ...stored, chapters: chapters.map(readChapter) } : movie;
});

export const writeMovie = (movie: FullMovieState): StoredMovie => {
  const { chapters, ...stored } = movie;
  return chapters ? { ...movie, chapters: writeChapters(chapters) } : stored;
};

import type { StoreApi } from 'zustand/vanilla';
import type { FootageFile } from '../../common/films/footage.ts';
import { mapTexts } from '../../common/map-texts.ts';
import type { FullMovieChapter, MulticamCamera } from '../../common/projects/full-movie-project.ts';
import { findFilesBeside } from '../film/files-beside.ts';
import { foundSince, movesOf, noteMoved } from '../projects/library/moved-footage.ts';
import { baseName } from '../shared/base-name.ts';
import { mapSame } from '../shared/keep-identity.ts';
import { createRuns } from '../shared/latest-run.ts';
import { findDoubles, joinDoubles } from './doubled-clips.ts';
import { withFootage } from './live/footage-rules.ts';
import type { MovieRecord } from './model/movie-record.ts';
import { followWedding, weddingFootage } from './wedding-footage.ts';

/**
 * Where the recordings of a movie's cameras and recorders lie, once one film of the wedding has found
 * its folder elsewhere. Montages are films of their own and follow by themselves.
 */

type Moved = ReadonlyMap<string, string>;

const asFile = (path: string): FootageFile => ({ path, name: baseName(path) });

const filmedBy = ({ files, footage = [] }: MulticamCamera): FootageFile[] => {
  const known = new Map(footage.map((file) => [file.path, file]));
  return files.map((path) => known.get(path) ?? asFile(path));
};

const recordingsOf = ({ chapters, ceremony }: MovieRecord): FootageFile[] => [
  ...[ceremony, ...chapters.map(({ live }) => live)].flatMap((cut) => [
    ...(cut?.cameras ?? []).flatMap(filmedBy),
    ...(cut?.recorderFiles ?? []).map(asFile),
  ]),
  ...chapters.flatMap(({ live, uncut }) => [
    // What was taken out of the cameras stays out.
    ...(live?.sharedOfferedPaths ?? []).map(asFile),
    ...(uncut?.footage ?? []),
    ...(uncut?.recorders ?? []).map(asFile),
  ]),
];

/** A finished film is as good as before: all that it calls by path follows. */
const follow = <Part>(part: Part, moved: Moved): Part =>
  mapTexts(part, (text) => moved.get(text) ?? text);

const withMoved = (movie: MovieRecord, moved: Moved): MovieRecord => ({
  ...movie,
  ceremony: follow(movie.ceremony, moved),
  chapters: mapSame(movie.chapters, (chapter) => {
    const live = follow(chapter.live, moved);
    const uncut = follow(chapter.uncut, moved);
    if (live === chapter.live && uncut === chapter.uncut) return chapter;
    const footage = uncut?.footage && noteMoved(uncut.footage, moved);
    return { ...chapter, live, uncut: footage ? { ...uncut, footage } : uncut };
  }),
});

/** Takes over what a film has found; asked before footage is shared, which would come a second time. */
export const takeFound = (record: StoreApi<MovieRecord>): void => {
  const movie = record.getState();
  const moved = foundSince(recordingsOf(movie), weddingFootage(movie).files);
  if (moved.size > 0) record.setState(withMoved(movie, moved));
};

const withoutDoubles = (
  { live, uncut, ...chapter }: FullMovieChapter,
  doubles: Moved,
): FullMovieChapter => {
  const cameras = live?.cameras ?? [];
  const taken = new Set(cameras.flatMap(({ files }) => files.map((path) => doubles.get(path))));
  const own = cameras.map((camera) => ({
    ...camera,
    files: camera.files.filter((path) => !taken.has(path)),
  }));
  // A camera that came with the doubles goes with them.
  const left = own.filter(({ id, files }) => files.length > 0 || !id.startsWith('shared_'));
  return {
    ...chapter,
    ...(live && { live: { ...live, ...(taken.size > 0 && { cameras: left }) } }),
    ...(uncut && {
      uncut: { ...uncut, ...(uncut.footage && withFootage(joinDoubles(uncut.footage, doubles))) },
    }),
  };
};

/** Once, when the movie opens. */
const joinDoubled = async (record: StoreApi<MovieRecord>): Promise<void> => {
  const doubles = await findDoubles(weddingFootage(record.getState()).files);
  if (doubles.size === 0) return;
  const join = (chapter: FullMovieChapter) => withoutDoubles(chapter, doubles);
  record.setState((movie) => withMoved({ ...movie, chapters: movie.chapters.map(join) }, doubles));
};

/** The same for what lay beside it, until the returned function is called. */
export const followMovedFiles = (record: StoreApi<MovieRecord>): (() => void) => {
  const runs = createRuns();
  const take = async (): Promise<void> => {
    takeFound(record);
    const still = runs.begin();
    const paths = recordingsOf(record.getState()).map(({ path }) => path);
    const moves = movesOf(weddingFootage(record.getState()).files);
    if (moves.size === 0) return;
    const beside = await findFilesBeside(paths, moves);
    if (still() && beside.size > 0) record.setState((movie) => withMoved(movie, beside));
  };
  // The movie is seen before all its footage is looked through.
  const timer = setTimeout(() => {
    void take();
    void joinDoubled(record);
  });
  const stop = followWedding(record, () => void take());
  return () => {
    clearTimeout(timer);
    stop();
    runs.drop();
  };
};

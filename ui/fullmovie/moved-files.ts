import type { StoreApi } from 'zustand/vanilla';
import { mapTexts } from '../../common/map-texts.ts';
import type { LivePart, MulticamPart } from '../../common/projects/full-movie-project.ts';
import { findFilesBeside } from '../film/files-beside.ts';
import { movedFor, relinked, tellRelinked } from '../media/relinked.ts';
import { foundSince, movesOf, noteMoved } from '../projects/library/moved-footage.ts';
import { mapSame } from '../shared/keep-identity.ts';
import { createRuns } from '../shared/latest-run.ts';
import { findDoubles, joinDoubles } from './doubled-clips.ts';
import { withFootage, withMovedFiles } from './live/footage-rules.ts';
import { sourceFilesOf } from './model/chapter-status.ts';
import type { MovieRecord } from './model/movie-record.ts';
import { recordingsOf, sourcesIn } from './sources.ts';
import { followWedding, weddingFootage } from './wedding-footage.ts';

/**
 * Where the recordings of a movie's cameras and recorders lie, once one film of the wedding has found
 * its folder elsewhere. Montages are films of their own and follow by themselves.
 */

type Moved = ReadonlyMap<string, string>;

/** A finished film is as good as before: all that it calls by path follows. */
const follow = <Part>(part: Part, moved: Moved): Part =>
  mapTexts(part, (text) => moved.get(text) ?? text);

type Cut = Pick<MulticamPart, 'cameras' | 'recorderFiles'>;

/**
 * Where a recording lay and where it lies may both be in a cut: it was shared, or added again by its
 * user. It stays where it was first.
 */
const withoutDoubles = <Part extends Cut | null | undefined>(cut: Part, moved: Moved): Part => {
  const { cameras = [], recorderFiles = [] } = cut ?? {};
  const recorded = [...cameras.flatMap(({ files }) => files), ...recorderFiles];
  const doubles = new Set(recorded.flatMap((path) => moved.get(path) ?? []));
  if (!recorded.some((path) => doubles.has(path))) return cut;
  const withoutThem = (files: string[]) => files.filter((path) => !doubles.has(path));
  const own = cameras.map((camera) => ({
    ...camera,
    files: withoutThem(camera.files),
    footage: camera.footage?.filter(({ path }) => !doubles.has(path)),
  }));
  // A camera that came with the doubles goes with them.
  const left = own.filter(({ id, files }) => files.length > 0 || !id.startsWith('shared_'));
  return { ...cut, cameras: left, recorderFiles: withoutThem(recorderFiles) };
};

const withMovedFootage = (live: LivePart, moved: Moved): LivePart => {
  const followed = withMovedFiles(live, moved);
  if (followed === live) return live;
  const { footage } = live;
  return {
    ...followed,
    ...(footage && withFootage(noteMoved(joinDoubles(footage, moved), moved))),
    ...(followed.recorders && { recorders: [...new Set(followed.recorders)] }),
  };
};

const withMoved = (movie: MovieRecord, moved: Moved): MovieRecord => ({
  ...movie,
  sources: follow(movie.sources, moved),
  ceremony: follow(withoutDoubles(movie.ceremony, moved), moved),
  chapters: mapSame(movie.chapters, (chapter) => {
    const multicam = follow(withoutDoubles(chapter.multicam, moved), moved);
    const live = chapter.live && withMovedFootage(chapter.live, moved);
    const isSame = multicam === chapter.multicam && live === chapter.live;
    return isSame ? chapter : { ...chapter, multicam, live };
  }),
});

/** Takes over what a film has found; asked before footage is shared, which would come a second time. */
export const takeFound = (record: StoreApi<MovieRecord>): void => {
  const movie = record.getState();
  const moved = foundSince(recordingsOf(movie), weddingFootage(movie).files);
  if (moved.size > 0) record.setState(withMoved(movie, moved));
};

/** Once, when the movie opens. */
const joinDoubled = async (record: StoreApi<MovieRecord>): Promise<void> => {
  const doubles = await findDoubles(weddingFootage(record.getState()).files);
  if (doubles.size === 0) return;
  record.setState((movie) => withMoved(movie, doubles));
};

/**
 * Whoever looks for the files of one chapter has found the folder of all. What was told before is not told
 * again: montages tell their movie later that they followed.
 */
const relinkBeside = async (record: StoreApi<MovieRecord>, moved: Moved): Promise<void> => {
  const { chapters, ceremony } = record.getState();
  const paths = chapters.flatMap((chapter) => sourceFilesOf(chapter, ceremony));
  const files = sourcesIn(record.getState(), paths);
  tellRelinked(await findFilesBeside(files, moved), files);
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
    const beside = await findFilesBeside(sourcesIn(record.getState(), paths), moves);
    if (still() && beside.size > 0) record.setState((movie) => withMoved(movie, beside));
  };
  // The movie is seen before all its footage is looked through.
  const timer = setTimeout(() => {
    void take();
    void joinDoubled(record);
  });
  const stop = followWedding(record, () => void take());
  const told = new Map<string, string>();
  const stopRelinking = relinked.subscribe((news) => {
    const movie = record.getState();
    const moved = movedFor(sourcesIn(movie, [...news.moved.keys()]), news);
    record.setState((movie) => withMoved(movie, moved));
    for (const [from, to] of moved) {
      // A folder may come back to where it was.
      told.delete(to);
      told.set(from, to);
    }
    void relinkBeside(record, told);
  });
  return () => {
    stopRelinking();
    clearTimeout(timer);
    stop();
    runs.drop();
  };
};

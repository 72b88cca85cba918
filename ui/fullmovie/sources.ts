import type { StoreApi } from 'zustand/vanilla';
import type { FootageFile } from '../../common/films/footage.ts';
import { notedFiles, type SourceFile, songSource, withNotes } from '../../common/media/source.ts';
import type { FullMovieChapter, MulticamCamera } from '../../common/projects/full-movie-project.ts';
import { watchFiles, whereAre, withSizes } from '../media/offline-files.ts';
import { baseName } from '../shared/base-name.ts';
import { mapSame } from '../shared/keep-identity.ts';
import { sourceFilesOf } from './model/chapter-status.ts';
import type { MovieRecord } from './model/movie-record.ts';
import { weddingFootage } from './wedding-footage.ts';

/** The recordings of a movie's cameras and recorders, which it calls by their paths alone. */

const asFile = (path: string): FootageFile => ({ path, name: baseName(path) });

const filmedBy = ({ files, footage = [] }: MulticamCamera): FootageFile[] => {
  const known = new Map(footage.map((file) => [file.path, file]));
  return files.map((path) => known.get(path) ?? asFile(path));
};

export const recordingsOf = ({ chapters, ceremony }: MovieRecord): FootageFile[] => [
  ...[ceremony, ...chapters.map(({ multicam }) => multicam)].flatMap((cut) => [
    ...(cut?.cameras ?? []).flatMap(filmedBy),
    ...(cut?.recorderFiles ?? []).map(asFile),
    // A finished cut has them, whatever was taken out of its setup since.
    ...Object.values(cut?.uploadedFiles ?? {}).flatMap((sent) => Object.values(sent).map(asFile)),
  ]),
  ...chapters.flatMap(({ multicam, live }) => [
    // What was taken out of the cameras stays out.
    ...(multicam?.sharedOfferedPaths ?? []).map(asFile),
    ...(live?.footage ?? []),
    ...(live?.recorders ?? []).map(asFile),
  ]),
];

/** Files of a movie, with what is noted of them wherever it is. */
export const sourcesIn = (movie: MovieRecord, paths: readonly string[]): SourceFile[] => {
  const songs = movie.chapters.flatMap(({ flow }) => flow?.songs ?? []).map(songSource);
  // The library may have a clip as a film was asked for with it, when its size was not known yet.
  const clips = movie.chapters.map(({ flow }) => flow?.files ?? []);
  return withNotes(paths, ...clips, weddingFootage(movie).files, notedFiles(movie.sources), songs);
};

/**
 * What its user adds is what lies there now. Another card's file may have been known by that path: it was
 * taken out, and its note was left.
 */
export const noteAdded = async (record: StoreApi<MovieRecord>, paths: string[]): Promise<void> => {
  const { chapters, ceremony } = record.getState();
  const films = chapters.map((chapter) => sourceFilesOf(chapter, ceremony));
  const used = new Set(films.flat());
  const added = paths.filter((path) => !used.has(path));
  const found = await whereAre(added.map((path) => ({ path }))).catch(() => []);
  // Of a file that is still being copied the size is learned later.
  const notes = added.map((path, place) => [path, { bytes: found?.[place]?.bytes }] as const);
  if (notes.length > 0)
    record.setState(({ sources }) => ({ sources: { ...sources, ...Object.fromEntries(notes) } }));
};

/**
 * Notes what the recordings are known by, and hears of others in their places, which no page shows then,
 * until the returned function is called.
 */
export const followSources = (record: StoreApi<MovieRecord>): (() => void) => {
  const now = (): SourceFile[] => {
    const movie = record.getState();
    const paths = new Set(recordingsOf(movie).map(({ path }) => path));
    return sourcesIn(movie, [...paths]);
  };
  return watchFiles(now, (asked, found) => {
    const files = now();
    const learned = withSizes(files, asked, found);
    if (learned === files) return;
    // What was taken out may come back as another card's.
    const sources = learned.flatMap(({ path, bytes }) =>
      bytes ? [[path, { bytes }] as const] : [],
    );
    const withLiveSizes = (chapter: FullMovieChapter): FullMovieChapter => {
      const { live } = chapter;
      const footage = live?.footage && withSizes(live.footage, asked, found);
      return footage === live?.footage ? chapter : { ...chapter, live: { ...live, footage } };
    };
    record.setState(({ chapters }) => ({
      sources: Object.fromEntries(sources),
      chapters: mapSame(chapters, withLiveSizes),
    }));
  }).stop;
};

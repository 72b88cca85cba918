import type { MulticamCamera } from '../../common/projects/full-movie-project.ts';
import {
  type FootageLibrary,
  libraryFromChapters,
  mergeFootageLibrary,
} from '../projects/library/footage-library.ts';
import { memoLast } from '../shared/memo-last.ts';
import type { MovieRecord } from './model/movie-record.ts';

const merged = memoLast(
  (
    library: MovieRecord['library'],
    chapters: MovieRecord['chapters'],
    cameras: MulticamCamera[],
  ): FootageLibrary => mergeFootageLibrary([library, libraryFromChapters(chapters, cameras)]),
);

/** All footage of the wedding, whichever chapter has it. */
export const weddingFootage = ({ library, chapters, ceremony }: MovieRecord): FootageLibrary =>
  merged(library, chapters, ceremony.cameras);

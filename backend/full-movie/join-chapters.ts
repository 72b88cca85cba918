import type { ChapterFilm } from '../../common/bridge/full-movie.ts';
import { FILM_FPS } from '../../common/films/frame-rate.ts';
import { publishFile } from '../files/publish.ts';
import { runOnOriginals } from '../renders/run-on-originals.ts';
import { buildMovieFilter, movieInputs } from '../timelines/full-movie/full-movie-filter.ts';
import { type JoinBlock, planJoins } from '../timelines/full-movie/full-movie-joins.ts';
import { preparePremiereTiming } from '../timelines/sources/premiere-timing.ts';
import { indexFirst } from '../tools/index-first.ts';

/** The chapters' films as one, with the joins that their timeline has. */

/** By so much a film may be shorter than its parts say, since it ends with a whole frame. */
const TOLERANCE = 0.08;
const CHANGED = 'A chapter changed. Export that chapter again before joining the full movie.';

const ENCODER =
  process.platform === 'darwin'
    ? ['-c:v', 'h264_videotoolbox', '-b:v', '18M', '-profile:v', 'high']
    : ['-c:v', 'libx264', '-preset', 'medium', '-crf', '18'];

const partsOf = (
  { segments }: ChapterFilm,
  length: number,
): { sourceStart: number; duration: number }[] => {
  const duration = Math.round(length * FILM_FPS) / FILM_FPS;
  const parts = segments?.length ? segments : [{ sourceStart: 0, duration }];
  const isThere = parts.every(
    (part) =>
      part.sourceStart >= 0 &&
      part.duration > 0 &&
      part.sourceStart + part.duration <= duration + TOLERANCE,
  );
  if (!isThere) throw new Error(CHANGED);
  return parts;
};

export interface JoinWork {
  target: string;
  signal: AbortSignal;
  /** Hears the rising part that is done. */
  onProgress: (fraction: number) => void;
}

/** Writes the whole film; a film that is there already is replaced once the new one is whole. */
export const joinChapters = async (
  films: ChapterFilm[],
  { target, signal, onProgress }: JoinWork,
): Promise<void> => {
  const read = await preparePremiereTiming(films.map(({ path }) => ({ file: path })));
  const blocks = films.flatMap((film, chapterIndex): JoinBlock[] =>
    partsOf(film, read[chapterIndex]?.exportMedia.duration ?? 0).map((part) => ({
      ...part,
      chapterIndex,
      pictureEnd: film.pictureEnd,
    })),
  );
  const plan = planJoins(blocks);
  const sources = read.map(({ file, exportMedia }) => ({
    path: file,
    hasAudio: exportMedia.hasAudio,
  }));
  const seconds = plan.at(-1)?.end ?? 0;
  await publishFile(target, (work) =>
    runOnOriginals({
      inputs: movieInputs(sources),
      output: [
        ...['-filter_complex', buildMovieFilter(plan, sources), '-map', '[v]', '-map', '[a]'],
        ...[...ENCODER, '-c:a', 'aac', '-b:a', '192k', ...indexFirst(seconds, FILM_FPS), work],
      ],
      ...{ signal, onProgress, seconds },
    }),
  );
};

import type { ChapterFilm } from '../../common/bridge/full-movie.ts';
import { FILM_FPS } from '../../common/films/frame-rate.ts';
import { createWorkProgress } from '../../common/progress/work-progress.ts';
import { withWorkFiles, workPath } from '../files/publish.ts';
import { X264 } from '../renders/render-shot.ts';
import { runOnOriginals } from '../renders/run-on-originals.ts';
import { readSource, whileUnchanged } from '../renders/sources.ts';
import {
  buildMovieFilter,
  joinSounds,
  movieInputs,
  moviePictures,
  movieSounds,
  pictureInputs,
  soundInputs,
} from '../timelines/full-movie/full-movie-filter.ts';
import {
  type JoinBlock,
  type JoinSegment,
  planJoins,
  visibleRanges,
} from '../timelines/full-movie/full-movie-joins.ts';
import { preparePremiereTiming } from '../timelines/sources/premiere-timing.ts';
import { indexFirst } from '../tools/index-first.ts';
import { WHOLE_SOUND } from '../tools/sound-track.ts';

/** The chapters' films as one, with the joins that their timeline has. */

/** By so much a film may be shorter than its parts say, since it ends with a whole frame. */
const TOLERANCE = 0.08;
const CHANGED = 'A chapter changed. Export that chapter again before joining the full movie.';

const ENCODER =
  process.platform === 'darwin'
    ? ['-c:v', 'h264_videotoolbox', '-b:v', '18M', '-profile:v', 'high']
    : [...X264, '-preset', 'medium', '-crf', '18'];
const SOUND = ['-c:a', 'aac', '-b:a', '192k'];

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

/**
 * Each film is decoded by itself, which takes memory, and named in the command, for which Windows has
 * room for some thirty.
 */
const FILMS_AT_ONCE = 8;

type Source = Parameters<typeof buildMovieFilter>[1][number];

/** Films that are joined by one run. */
interface Group {
  segments: JoinSegment[];
  seen: ReturnType<typeof visibleRanges>;
  films: Source[];
  seconds: number;
}

const groupsOf = (plan: JoinSegment[], films: Source[]): Group[] => {
  const seen = visibleRanges(plan);
  const count = Math.ceil(films.length / FILMS_AT_ONCE);
  return Array.from({ length: count }, (_, group) => {
    const first = group * FILMS_AT_ONCE;
    const isIn = ({ chapterIndex }: JoinSegment) =>
      chapterIndex >= first && chapterIndex < first + FILMS_AT_ONCE;
    const segments = plan.filter(isIn);
    return {
      segments: segments.map((one) => ({ ...one, chapterIndex: one.chapterIndex - first })),
      seen: seen.filter((_, index) => isIn(plan[index] as JoinSegment)),
      films: films.slice(first, first + FILMS_AT_ONCE),
      seconds: (segments.at(-1)?.end ?? 0) - (segments[0]?.start ?? 0),
    };
  });
};

export interface JoinWork {
  target: string;
  signal: AbortSignal;
  /** Hears the rising part that is done. */
  onProgress: (fraction: number) => void;
}

/** Of the work; the rest encodes the pictures. */
const SOUNDS = 0.05;
const PICTURE_STREAM = ['-bf', '0', '-pix_fmt', 'yuv420p', '-f', 'h264', '-'];
/**
 * Each group begins with the decoder's settings again, where some players show black, and its times
 * begin anew.
 */
const AS_ONE_STREAM = ['-bsf:v', `filter_units=remove_types=7-8,setts=ts=N/${FILM_FPS}/TB`];

/**
 * The sound of a group passes over into the next one's, and is there first: the pictures then go
 * straight into the film. Its drive may have no room for them twice, nor the time.
 */
const joinGroups = async (
  groups: Group[],
  seconds: number,
  { target, signal, onProgress }: JoinWork,
): Promise<void> => {
  const weights = Object.fromEntries(groups.map((group, index) => [index, group.seconds]));
  const update = createWorkProgress(weights, ({ fraction }) => onProgress(SOUNDS * fraction));
  const sounds = groups.map(() => workPath(`${target}.wav`));
  const encode = async (write: (pictures: Buffer) => Promise<void>) => {
    for (const { segments, films, seen } of groups)
      await runOnOriginals({
        inputs: pictureInputs(films),
        output: [
          ...['-filter_complex', moviePictures(segments, films, seen), '-map', '[v]'],
          ...[...ENCODER, ...PICTURE_STREAM],
        ],
        ...{ signal, onOutput: write },
      });
  };
  await withWorkFiles(sounds, async () => {
    for (const [index, { segments, films, seconds }] of groups.entries())
      await runOnOriginals({
        inputs: soundInputs(films),
        output: [
          ...['-filter_complex', movieSounds(segments, films), '-map', '[a]'],
          ...[...WHOLE_SOUND, sounds[index] as string],
        ],
        ...{ signal, seconds },
        onProgress: (fraction) => update(String(index), fraction),
      });
    const chains = sounds.map((_, index) => `[${index + 1}:a]anull[a${index}]`);
    const firsts = groups.flatMap(({ segments }) => segments[0] ?? []);
    const graph = [...chains, ...joinSounds(firsts)].join(';');
    await runOnOriginals({
      inputs: [{ fedPictures: FILM_FPS }, ...sounds.map((file) => ({ file }))],
      feed: encode,
      output: [
        ...['-filter_complex', graph, '-map', '0:v', '-map', '[a]', '-c:v', 'copy'],
        ...[...AS_ONE_STREAM, ...SOUND, ...indexFirst(seconds, FILM_FPS), target],
      ],
      ...{ signal, seconds },
      onProgress: (fraction) => onProgress(SOUNDS + (1 - SOUNDS) * fraction),
    });
  });
};

/** Writes the whole film. */
export const joinChapters = async (
  films: ChapterFilm[],
  { target, ...work }: JoinWork,
): Promise<void> => {
  const read = await preparePremiereTiming(films.map(({ path }) => ({ file: path })));
  const blocks = films.flatMap((film, chapterIndex): JoinBlock[] =>
    partsOf(film, read[chapterIndex]?.exportMedia.duration ?? 0).map((part) => ({
      ...part,
      sourceEnd: part.sourceStart + part.duration,
      chapterIndex,
      pictureEnd: film.pictureEnd,
    })),
  );
  const plan = planJoins(blocks);
  const sources = await Promise.all(
    read.map(async ({ file, exportMedia }) => {
      const { colours, isInterlaced, rate } = await readSource(file);
      return { path: file, hasAudio: exportMedia.hasAudio, colours, isInterlaced, rate };
    }),
  );
  const seconds = plan.at(-1)?.end ?? 0;
  const [only, ...others] = groupsOf(plan, sources);
  if (!only) return;
  if (others.length > 0)
    return whileUnchanged(
      films.map(({ path }) => path),
      () => joinGroups([only, ...others], seconds, { ...work, target }),
    );
  const streams = ['-map', '[v]', '-map', '[a]', ...ENCODER, ...SOUND];
  await runOnOriginals({
    inputs: movieInputs(sources),
    output: [
      ...['-filter_complex', buildMovieFilter(plan, sources)],
      ...[...streams, ...indexFirst(seconds, FILM_FPS), target],
    ],
    ...{ ...work, seconds },
  });
};

import { FILM_FPS } from '../../../common/films/frame-rate.ts';
import { fitInto, playFilters } from '../../renders/shot-filters.ts';
import type { SourceColours } from '../../renders/sources.ts';
import { enterSound, FROM_START } from '../../tools/clip-entry.ts';
import { SIGNED, withoutTeeth } from '../../tools/filters.ts';
import type { MediaInput } from '../../tools/media-input.ts';
import { IN_STEREO } from '../../tools/sound-filters.ts';
import { IN_TIME } from '../../tools/sound-track.ts';
import { type JoinSegment, visibleRanges } from './full-movie-joins.ts';

const CANVAS = { width: 1920, height: 1080 };

/** A film is an input of the render twice: for its picture, and behind all pictures for its sound. */
export interface ChapterFilm {
  path: string;
  hasAudio: boolean;
  /** The coding of its colours; without it they stay as they are. */
  colours?: SourceColours;
  isInterlaced?: boolean;
  /** Pictures a second. */
  rate?: number;
}

/** Seconds of a segment. */
type Range = ReturnType<typeof visibleRanges>[number];

const onFrame = (seconds: number): number => Math.round(seconds * FILM_FPS) / FILM_FPS;

const pictureChain = (
  { chapterIndex, sourceStart = 0, sourceEnd = Infinity }: JoinSegment,
  index: number,
  { start, end, ...film }: Range & Partial<ChapterFilm>,
): string => {
  // Recordings of phones end between two frames: the next would be seen one frame late.
  const from = onFrame(sourceStart + start);
  // The next recording stands right behind: its first frame would flash up where this one ends.
  const last = Math.max(from + 1 / FILM_FPS, onFrame(sourceEnd));
  const sourceSeconds = Math.min(end - start, last - from);
  const [first, ...others] = playFilters({
    ...{ fps: FILM_FPS, speed: 1, entry: { from: 0, lead: from }, sourceSeconds, rate: film.rate },
  });
  return [
    `[${chapterIndex}:v]${withoutTeeth(film.isInterlaced)}${first}`,
    ...others,
    fitInto({ canvas: CANVAS, colours: film.colours }),
    'pad=1920:1080:(ow-iw)/2:(oh-ih)/2',
    'setsar=1',
    // A film's picture may end before its sound: all later chapters would be seen too early.
    'tpad=stop_mode=clone:stop_duration=1',
    `trim=end_frame=${Math.round((end - start) * FILM_FPS)}`,
    `format=yuv420p,${SIGNED}[v${index}]`,
  ].join(',');
};

const soundChain = (
  { chapterIndex, sourceStart = 0, duration }: JoinSegment,
  index: number,
  { films, firstInput }: { films: ChapterFilm[]; firstInput: number },
): string => {
  const length = `atrim=duration=${duration}[a${index}]`;
  if (!films[chapterIndex]?.hasAudio) return `anullsrc=r=48000:cl=stereo,${length}`;
  return [
    `[${firstInput + chapterIndex}:a]atrim=start=${sourceStart}:end=${sourceStart + duration}`,
    `asetpts=PTS-${sourceStart}/TB`,
    `aresample=48000:${IN_TIME}`,
    IN_STEREO,
    'apad',
    length,
  ].join(',');
};

/** All decoders together: each thread holds frames of its own, from the beginning to the end. */
const THREADS = 32;

export const pictureInputs = (films: ChapterFilm[]): MediaInput[] => {
  const threads = String(Math.max(1, Math.floor(THREADS / films.length)));
  return films.map(({ path }) => ({
    file: path,
    options: ['-an', ...FROM_START, '-threads', threads],
  }));
};

export const soundInputs = (films: ChapterFilm[]): MediaInput[] =>
  films.map(({ path }) => ({ file: path, options: enterSound(0) }));

/**
 * The inputs in the order that the filter has them. The sound of a join is read ahead of its picture;
 * from a common input the pictures of those seconds would wait in memory, gigabytes of them.
 */
export const movieInputs = (films: ChapterFilm[]): MediaInput[] => [
  ...pictureInputs(films),
  ...soundInputs(films),
];

/** Lets the sounds [a0], [a1] and so on pass over into each other: [a]. */
export const joinSounds = (sounds: Pick<JoinSegment, 'fadeIn'>[]): string[] => {
  const joins = sounds.slice(1).map(({ fadeIn }, index) => {
    const before = index === 0 ? 'a0' : `joined${index}`;
    const join = fadeIn > 0 ? `acrossfade=d=${fadeIn}:c1=tri:c2=tri` : 'concat=n=2:v=0:a=1';
    return `[${before}][a${index + 1}]${join}[joined${index + 1}]`;
  });
  return [...joins, `[${sounds.length > 1 ? `joined${sounds.length - 1}` : 'a0'}]anull[a]`];
};

/** The pictures of the chapters' films as one: [v]. `seen`: what is seen of each segment. */
export const moviePictures = (
  segments: JoinSegment[],
  films: ChapterFilm[],
  seen: Range[] = visibleRanges(segments),
): string => {
  const pictures = segments.map((_, index) => `[v${index}]`).join('');
  return [
    ...segments.map((segment, index) =>
      pictureChain(segment, index, {
        ...films[segment.chapterIndex],
        ...(seen[index] as Range),
      }),
    ),
    `${pictures}concat=n=${segments.length}:v=1:a=0[v]`,
  ].join(';');
};

/** Their sounds as one: [a]. */
export const movieSounds = (
  segments: JoinSegment[],
  films: ChapterFilm[],
  firstInput = 0,
): string =>
  [
    ...segments.map((segment, index) => soundChain(segment, index, { films, firstInput })),
    ...joinSounds(segments),
  ].join(';');

/** Both, of the inputs of the whole movie. */
export const buildMovieFilter = (segments: JoinSegment[], films: ChapterFilm[]): string =>
  [moviePictures(segments, films), movieSounds(segments, films, films.length)].join(';');

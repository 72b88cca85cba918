import type { ChapterFilm } from '../../common/bridge/full-movie.ts';
import { liveSourceFiles } from '../../common/films/live-source-plan.ts';
import type { SourceFile } from '../../common/media/source.ts';
import type { FullMovieChapter } from '../../common/projects/full-movie-project.ts';
import { desktopBridge } from '../bridge.ts';
import { allFilesOnline, LONGEST_LOOK_MS } from '../media/files-online.ts';
import { inTime } from '../shared/in-time.ts';
import { type ChapterReport, reportOf } from './model/chapter-status.ts';
import { chapterMode } from './model/chapters.ts';
import type { FilmWork, FullFilm } from './model/hand-over.ts';
import type { Movie } from './movie.ts';
import { assertOriginals, FilesAway } from './originals.ts';
import { sourcesIn } from './sources.ts';

/** The films of which the whole movie is made: those that are there, and those to be made first. */

type MissingFilm = Exclude<FullFilm, { path: string }>;

export interface FilmPart {
  name: string;
  films: ChapterFilm[];
  /** Makes its one film, whose path is empty until then. */
  missing?: MissingFilm;
  /** Its film lies under a second name, which goes when the export ends. */
  isHeld?: boolean;
}

type Parts = Pick<Movie, 'reports' | 'record'>;

const sourcesNow = ({ record }: Parts, paths: string[]): SourceFile[] =>
  sourcesIn(record.getState(), paths);

const recordingsOf = async (
  movie: Parts,
  { name = '', live }: FullMovieChapter,
): Promise<ChapterFilm[]> => {
  const files = liveSourceFiles(live?.result);
  const sources = sourcesNow(
    movie,
    files.map(({ path }) => path),
  );
  if (!(await allFilesOnline(sources, desktopBridge()?.checkFilesExist)))
    throw new FilesAway(sources, name);
  return files.map(({ path, duration }, index) => ({
    name: `${name} ${index + 1}`,
    path,
    segments: [{ sourceStart: 0, duration, shared: live?.result?.video?.[index]?.shared }],
  }));
};

/** Keeps films for as long as an export needs them. */
export const createHolding = () => {
  const held: string[] = [];
  return {
    hold: async (film: string): Promise<string> => {
      const own = (await desktopBridge()?.fullMovieHoldFilm(film)) ?? film;
      held.push(own);
      return own;
    },
    release: () => desktopBridge()?.fullMovieReleaseFilms(held),
  };
};

type Holding = ReturnType<typeof createHolding>;

/** A chapter that has just opened tells of its film when its drive has answered. */
const whenTold = async (
  { reports }: Pick<Movie, 'reports'>,
  chapter: FullMovieChapter,
): Promise<ChapterReport> => {
  const find = () => reportOf(reports.getState(), chapter);
  let stop = () => {};
  const told = new Promise<void>((resolve) => {
    stop = reports.subscribe(() => find().monitor && resolve());
  });
  await inTime(told, LONGEST_LOOK_MS);
  stop();
  return find();
};

const partOf = async (
  movie: Parts,
  chapter: FullMovieChapter,
  { hold }: Holding,
): Promise<FilmPart> => {
  const { name = '', live } = chapter;
  const isLive = chapterMode(chapter) === 'live';
  if (isLive && liveSourceFiles(live?.result).length > 0)
    return { name, films: await recordingsOf(movie, chapter) };
  const known = reportOf(movie.reports.getState(), chapter);
  const { monitor, timeline } = known.monitor ? known : await whenTold(movie, chapter);
  const found = await monitor?.findFullFilm?.();
  if (!found) return { name, films: [] };
  const segments = (isLive ? live?.result?.video : undefined)?.map(
    ({ tlStart, tlEnd, shared }) => ({
      ...{ sourceStart: tlStart, duration: tlEnd - tlStart, shared },
    }),
  );
  const film = { name, segments, pictureEnd: timeline?.songEnding?.video_end };
  if ('path' in found) {
    const path = await hold(found.path);
    return { name, films: [{ ...film, path }], isHeld: path !== found.path };
  }
  return { name, films: [{ ...film, path: '' }], missing: found };
};

/** Throws what stands in the way of a film of all these chapters, before anything is made. */
export const findParts = async (
  movie: Parts,
  chapters: FullMovieChapter[],
  holding: Holding,
): Promise<FilmPart[]> => {
  // All at once: what is changed while a drive wakes up is not in this film.
  const parts = await Promise.all(chapters.map((chapter) => partOf(movie, chapter, holding)));
  const without = parts.filter(({ films }) => films.length === 0).map(({ name }) => name);
  if (without.length > 0) throw new Error(`Prepare ${without.join(', ')} first.`);
  if (parts.length === 0) throw new Error('Finish at least one chapter first.');
  await assertOriginals(
    parts.flatMap(({ name, missing }) =>
      sourcesNow(movie, missing?.sources ?? []).map((file) => ({ ...file, name })),
    ),
  );
  return parts;
};

/** What may be away with a drive: films that are there, and what the others are made of. */
export const filesOfParts = (parts: FilmPart[]): string[] =>
  parts.flatMap(({ films, missing, isHeld }) =>
    isHeld ? [] : (missing?.sources ?? films.map(({ path }) => path)),
  );

export const countMissing = (parts: FilmPart[]): number =>
  parts.filter(({ missing }) => missing).length;

/** Makes the films that are missing, one after the other, and answers all. */
export const makeFilms = async (
  parts: FilmPart[],
  { signal, onProgress, hold }: FilmWork & Pick<Holding, 'hold'>,
): Promise<ChapterFilm[]> => {
  const films: ChapterFilm[] = [];
  const count = countMissing(parts);
  let made = 0;
  for (const { films: own, missing } of parts) {
    signal.throwIfAborted();
    if (!missing) {
      films.push(...own);
      continue;
    }
    const tell = (pct: number) => onProgress((100 * made + pct) / count);
    const path = await hold(await missing.make({ signal, onProgress: tell }));
    films.push(...own.map((film) => ({ ...film, path })));
    made += 1;
    tell(0);
  }
  return films;
};

import { createStore, type StoreApi } from 'zustand/vanilla';
import type { LiveChapterResult } from '../../../common/films/live-chapter.ts';
import { liveSourceFiles } from '../../../common/films/live-source-plan.ts';
import { desktopBridge } from '../../bridge.ts';
import { allFilesOnline } from '../../media/files-online.ts';
import { whileAnyAway } from '../../media/while-away.ts';
import type { FilmWork, FullFilm } from '../model/hand-over.ts';
import { DRIVE_AWAY } from '../monitor/chapter-monitor.ts';
import { assertOwnOriginals } from '../originals.ts';
import { sourcesIn } from '../sources.ts';
import { neededFiles, prepareLive, renderLive } from './chapter-work.ts';
import { filmedIn, pathsOf } from './footage-rules.ts';
import type { LiveHost } from './host.ts';

export const MOST_FILES = 100;
export const TOO_MANY_FILES = `Live supports up to ${MOST_FILES} files per chapter. Split the footage into more chapters.`;
const NOT_PREPARED = 'This chapter could not be prepared.';
const DRIVE_BACK = 'The drive is back. Generate the full movie again.';
/** A longer text is a program's own. */
const LONGEST_ERROR = 180;

export interface LiveWork {
  isPreparing: boolean;
  pct: number;
  error: string;
}

export type PlayableFilm =
  /** A temporary film is released after its use. */
  { ok: true; path: string; temporary?: boolean } | { ok: false; error: string };

export interface Preparing {
  state: StoreApi<LiveWork>;
  /** Lays the chapter's files behind each other, with their recorders under them. */
  run(): Promise<void>;
  /** Finds a film of the finished chapter, or renders one. */
  prepareMovie(): Promise<PlayableFilm>;
  /** The film that the chapter was rendered to; null: there is none, or one of others than its own files. */
  findFilm(result: LiveChapterResult): Promise<string | null>;
  /** The chapter's film as it is now, for the whole movie: what is changed since changes nothing of it. */
  findFullFilm(): Promise<FullFilm>;
  cancel(): void;
  /** Tells what went wrong until another try, or until the files that it needs are there again. */
  fail(error: string, files?: string[], onBack?: () => void): void;
}

export const createPreparing = ({ part, change, movie, name }: LiveHost): Preparing => {
  const known = (paths: string[]) => sourcesIn(movie.record.getState(), paths);
  const isOnline = (paths: string[]): Promise<boolean> =>
    allFilesOnline(known(paths), desktopBridge()?.checkFilesExist);

  const findFilm: Preparing['findFilm'] = async ({ moviePath, preparedFiles }) => {
    if (!moviePath || !(await isOnline([moviePath]))) return null;
    const sources = known(preparedFiles.map(({ path }) => path));
    const film = { path: moviePath, madeFor: [], sources };
    return (await desktopBridge()?.isFilmThere(film)) ? moviePath : null;
  };

  const state = createStore<LiveWork>(() => ({ isPreparing: false, pct: 0, error: '' }));
  let work = new AbortController();
  const tell = (pct: number) => state.setState({ pct });

  const fail: Preparing['fail'] = (error, files = [], onBack) => {
    state.setState({ error });
    const isTold = () => state.getState().error === error;
    const takeBack = () => {
      state.setState({ error: '' });
      onBack?.();
    };
    void whileAnyAway({ of: movie.projectId, error, files: known(files), isTold, takeBack });
  };

  /** While the chapter shows how far it is; null: it was cancelled. */
  const show = async <Made>(make: (work: FilmWork) => Promise<Made>): Promise<Made | null> => {
    work = new AbortController();
    const { signal } = work;
    state.setState({ isPreparing: true, pct: 0, error: '' });
    try {
      const made = await make({ signal, onProgress: tell });
      return signal.aborted ? null : made;
    } catch (error) {
      if (signal.aborted) return null;
      throw error;
    } finally {
      state.setState({ isPreparing: false });
    }
  };

  const run = async (): Promise<void> => {
    const before = part.getState();
    const { footage = [], recorders = [] } = before;
    const files = pathsOf(footage.filter(({ tag }) => tag));
    if (state.getState().isPreparing || files.length === 0) return;
    if (files.length > MOST_FILES) return state.setState({ error: TOO_MANY_FILES });
    try {
      const result = await show(async (own) => {
        if (!(await isOnline([...files, ...recorders]))) throw new Error(DRIVE_AWAY);
        own.signal.throwIfAborted();
        return prepareLive({ files, recorders }, own);
      });
      if (!result) return;
      // Footage that came meanwhile would be missing in a film that counts as finished.
      if (filmedIn(part.getState()) !== filmedIn(before))
        throw new Error('The footage has changed meanwhile. Generate the full movie again.');
      const submittedAt = Date.now();
      change({ result, submittedFiles: footage.map((file) => ({ ...file, submittedAt })) });
    } catch (cause) {
      const { message } = cause as Error;
      const isLong = message.length >= LONGEST_ERROR;
      const error = isLong ? `${NOT_PREPARED} Check the source files.` : message;
      // Its user may have been elsewhere while it stopped.
      fail(error, [...files, ...recorders], () => state.setState({ error: DRIVE_BACK }));
    }
  };

  /** Whoever wants the chapter's film next finds it. */
  const keepMovie = (made: LiveChapterResult): void => {
    if (part.getState().result?.outputDir === made.outputDir) change({ result: made });
  };

  const prepareMovie = async (): Promise<PlayableFilm> => {
    const { result } = part.getState();
    if (!result || state.getState().isPreparing)
      return { ok: false, error: 'Please wait for this chapter.' };
    const sources = pathsOf(liveSourceFiles(result));
    const needed = sources.length > 0 ? sources : neededFiles(result);
    if (!(await isOnline(needed))) {
      fail(DRIVE_AWAY, needed);
      return { ok: false, error: DRIVE_AWAY };
    }
    const [only, ...others] = sources;
    if (only && others.length === 0) return { ok: true, path: only };
    const film = only ? null : await findFilm(result);
    if (film) return { ok: true, path: film };
    try {
      const made = await show((own) => renderLive(result, own));
      if (!made) return { ok: false, error: 'Cancelled' };
      if (sources.length === 0) keepMovie(made);
      return { ok: true, path: made.moviePath, temporary: sources.length > 1 };
    } catch (error) {
      const { message } = error as Error;
      fail(message, needed);
      return { ok: false, error: message };
    }
  };

  return {
    state,
    run,
    prepareMovie,
    findFilm,
    fail,
    findFullFilm: async () => {
      const { result } = part.getState();
      if (!result) throw new Error('Please wait for this chapter.');
      const film = await findFilm(result);
      if (film) return { path: film };
      const sources = neededFiles(result);
      const originals = known(sources).map((file) => ({ ...file, name: name() }));
      return {
        sources,
        make: async (own) => {
          // Other chapters may have been made for hours.
          await assertOwnOriginals(originals);
          const made = await renderLive(result, own);
          keepMovie(made);
          return made.moviePath;
        },
      };
    },
    cancel: () => work.abort(),
  };
};

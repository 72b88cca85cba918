import { createStore, type StoreApi } from 'zustand/vanilla';
import type { LiveChapterResult } from '../../../common/films/live-chapter.ts';
import { liveSourceFiles } from '../../../common/films/live-source-plan.ts';
import { desktopBridge } from '../../bridge.ts';
import { allFilesOnline } from '../../media/files-online.ts';
import { createRuns } from '../../shared/latest-run.ts';
import { DRIVE_AWAY } from '../monitor/chapter-monitor.ts';
import { filmedIn } from './footage-rules.ts';
import type { LiveHost } from './host.ts';

export const MOST_FILES = 100;
export const TOO_MANY_FILES = `Live supports up to ${MOST_FILES} files per chapter. Split the footage into more chapters.`;
const NOT_PREPARED = 'This chapter could not be prepared.';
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
  cancel(): void;
  follow(): () => void;
}

const pathsOf = (files: { path: string }[]): string[] => files.map(({ path }) => path);

const isOnline = (paths: string[]): Promise<boolean> =>
  allFilesOnline(paths, desktopBridge()?.checkFilesExist);

export const createPreparing = ({ id, part, change }: LiveHost): Preparing => {
  const key = `live-${id}-${crypto.randomUUID()}`;
  const state = createStore<LiveWork>(() => ({ isPreparing: false, pct: 0, error: '' }));
  const runs = createRuns();

  const ask = async (
    files: string[],
    prepared: LiveChapterResult | null = null,
  ): Promise<LiveChapterResult> => {
    const { recorders = [] } = part.getState();
    const request = { key, files, recorders, ...(prepared && { prepared }) };
    const reply = await desktopBridge()?.prepareLiveChapter(request);
    const failure = prepared ? 'The video could not be prepared.' : NOT_PREPARED;
    if (!reply?.ok) throw new Error(reply?.error || failure);
    const { ok: _ok, ...result } = reply;
    return result;
  };

  const fail = (error: string): PlayableFilm => {
    state.setState({ error });
    return { ok: false, error };
  };

  const run = async (): Promise<void> => {
    const before = part.getState();
    const { footage = [], recorders = [] } = before;
    const tagged = pathsOf(footage.filter(({ tag }) => tag));
    if (state.getState().isPreparing || tagged.length === 0) return;
    if (tagged.length > MOST_FILES) return state.setState({ error: TOO_MANY_FILES });
    const still = runs.begin();
    state.setState({ isPreparing: true, pct: 0, error: '' });
    try {
      if (!(await isOnline([...tagged, ...recorders]))) throw new Error(DRIVE_AWAY);
      if (!still()) return;
      const result = await ask(tagged);
      if (!still()) return;
      // Footage that came meanwhile would be missing in a film that counts as finished.
      if (filmedIn(part.getState()) !== filmedIn(before))
        throw new Error('The footage has changed meanwhile. Generate the full movie again.');
      const submittedAt = Date.now();
      change({ result, submittedFiles: footage.map((file) => ({ ...file, submittedAt })) });
    } catch (error) {
      const { message } = error as Error;
      if (!still() || message === 'Cancelled') return;
      const isLong = message.length >= LONGEST_ERROR;
      state.setState({ error: isLong ? `${NOT_PREPARED} Check the source files.` : message });
    } finally {
      state.setState({ isPreparing: false });
    }
  };

  const render = async (result: LiveChapterResult): Promise<PlayableFilm> => {
    const sources = liveSourceFiles(result);
    const { preparedFiles } = result;
    runs.begin();
    state.setState({ isPreparing: true, pct: 0, error: '' });
    try {
      const made = await ask(pathsOf(preparedFiles.length > 0 ? preparedFiles : sources), result);
      if (!made.moviePath) throw new Error('The video could not be prepared.');
      if (sources.length === 0) change({ result: made });
      return { ok: true, path: made.moviePath, temporary: sources.length > 1 };
    } catch (error) {
      return fail((error as Error).message);
    } finally {
      state.setState({ isPreparing: false });
    }
  };

  return {
    state,
    run,
    prepareMovie: async () => {
      const { result, footage = [] } = part.getState();
      const sources = liveSourceFiles(result);
      const needed = sources.length > 0 ? sources : footage.filter(({ tag }) => tag);
      if (!(await isOnline(pathsOf(needed)))) return fail(DRIVE_AWAY);
      const [only, ...others] = sources;
      if (only && others.length === 0) return { ok: true, path: only.path };
      const { moviePath } = result ?? {};
      if (!only && moviePath && (await isOnline([moviePath]))) return { ok: true, path: moviePath };
      if (!result || state.getState().isPreparing)
        return { ok: false, error: 'Please wait for this chapter.' };
      return render(result);
    },
    cancel: () => {
      runs.drop();
      void desktopBridge()?.cancelLiveChapter(key);
    },
    follow: () => {
      const stop = desktopBridge()?.onLiveChapterProgress((event) => {
        if (event.key === key) state.setState({ pct: event.pct });
      });
      return () => {
        stop?.();
        if (!state.getState().isPreparing) return;
        runs.drop();
        void desktopBridge()?.cancelLiveChapter(key);
      };
    },
  };
};

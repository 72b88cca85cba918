/*
 * Runs the board against a back-end and storage held in memory. One helper replaces the global
 * window with a bridge that records each film asked for and leaves its promise pending until the
 * test finishes it, while the test also decides which files are missing and what progress is told.
 * Another builds the film's store, the first round and the board on top of them, starts the board
 * following and hands back what ends that.
 */
import { vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { DraftBuildRequest, DraftBuildResult } from '../../common/bridge/renders.ts';
import type { FlowState } from '../../common/films/flow.ts';
import type { MusicBed } from '../../common/films/songs.ts';
import type { DraftProgress } from '../../common/progress/film-progress.ts';
import { createBoard } from '../../ui/board/board.ts';
import { createFirstRound } from '../../ui/film/first-round.ts';
import { NO_SPEECH } from '../../ui/film/model/round-speech.ts';
import { createShotFeedbackQueue } from '../../ui/film/queues/shot-feedback-queue.ts';
import { restoreFilm } from '../../ui/film/record.ts';
import type { Keeper } from '../../ui/projects/storage/kept-value.ts';
import { boardSource, smallReview } from './board.ts';

/** A film that the back-end was asked for. */
type AskedFilm = DraftBuildRequest & {
  /** Without a path it fails. */
  finish: (path: string | null, made?: Partial<DraftBuildResult>) => Promise<void>;
};

/**
 * A timer runs after the promise callbacks that are already queued and those they queue in turn,
 * so reactions to a settled promise come first.
 */
export const settle = () => new Promise<void>((resolve) => setTimeout(resolve));

/** A back-end that renders when the test says so. */
export const openRenders = () => {
  const asked: AskedFilm[] = [];
  const gone = new Set<string>();
  // Does nothing until somebody subscribes; a later subscription takes the place of the former, so
  // progress reaches the latest listener alone.
  let listener: (event: DraftProgress) => void = () => {};
  vi.stubGlobal('window', {
    ...{ addEventListener: () => {}, removeEventListener: () => {} },
    dispatchEvent: () => true,
    desktopBridge: {
      // Looked up at each call, so a test can make a file vanish midway by adding its path to the
      // set.
      checkFilesExist: async (paths: string[]) => paths.map((path) => !gone.has(path)),
      onVeloranDraftProgress: (listen: typeof listener) => {
        listener = listen;
        return () => {};
      },
      veloranBuildDraft: (request: DraftBuildRequest) =>
        new Promise<DraftBuildResult>((resolve, reject) => {
          // What the test passes as made is spread last and wins over the two defaults. An empty
          // path fails like null. The returned wait gives the code that awaits the render time to
          // react before the test goes on.
          const finish: AskedFilm['finish'] = (path, made) => {
            const film = { documentary: null, soundUnavailable: false, ...made };
            if (path) resolve({ ok: true, path, ...film });
            else reject(new Error('The disk is full.'));
            return settle();
          };
          // A promise's executor runs at once, so the film is in the list as soon as the bridge
          // method has been called.
          asked.push({ ...request, finish });
        }),
    },
  });
  return {
    asked,
    /** Files that are not there. */
    gone,
    // Progress goes out under the id of the film asked for last, or under an empty id when there
    // is none yet.
    tell: (event: Pick<DraftProgress, 'scope' | 'fraction' | 'stage'>) =>
      listener({ progressId: asked.at(-1)?.progressId ?? '', ...event }),
  };
};

/** Keeps everything for as long as the test lasts. */
export const memoryKeeper = (): Pick<Keeper, 'keep'> => {
  const values = new Map<string, unknown>();
  return {
    // Keeping the same key twice gives two handles on one value, while each keeper has a map of
    // its own.
    keep: <Value>(key: string) => {
      const get = () => (values.get(key) ?? null) as Value | null;
      return {
        get,
        load: async () => get(),
        set: (value) => values.set(key, value),
        begin: () => {},
        flush: () => {},
      };
    },
  };
};

/** The board of the small review, whose first round is still to be made. */
export const openBoard = (
  changes: Partial<FlowState> = {},
  parts: Partial<Parameters<typeof createBoard>[0]> = {},
) => {
  const film = createStore<FlowState>(() => ({
    ...restoreFilm({
      review: smallReview(),
      cloudJobId: 'job_1',
      files: [...boardSource().files.values()],
      songs: [{ path: '/song.mp3' }],
      generateState: 'running',
    }),
    ...changes,
  }));
  const firstRound = createFirstRound(film);
  const rates = { fpsByPath: {}, inCameraSlowByPath: {} };
  // Parts that a test gives replace the defaults for the board alone: the film and first round
  // returned below stay the ones made here.
  const board = createBoard({
    title: () => 'Highlights',
    film,
    firstRound,
    rates: createStore(() => rates),
    bed: { build: async () => ({ path: '/music.wav' }) as MusicBed },
    disk: { getItem: () => null, writeItem: async () => {} },
    keeper: memoryKeeper(),
    shotQueue: createShotFeedbackQueue({ read: () => [], write: () => {} }),
    takeRewrittenSongs: async () => {},
    fitToMusic: async () => null,
    hooks: {
      onPrepareBuild: async () => null,
      asked: () => NO_SPEECH,
      onBuildCompleted: async () => {},
    },
    onAccepted: () => {},
    track: () => {},
    ...parts,
  });
  const close = board.follow();
  const paths = () => film.getState().drafts.map(({ moviePath }) => moviePath);
  return { board, film, firstRound, paths, close };
};

import { createStore, type StoreApi } from 'zustand/vanilla';
import type { FilmCopyResult } from '../../common/bridge/deliveries.ts';
import type { FullMovieExportRequest, TimelineChapter } from '../../common/bridge/full-movie.ts';
import { errorMessage } from '../../common/coded-error.ts';
import { deliveryName } from '../../common/delivery-name.ts';
import { TIMELINE_KIND } from '../../common/films/chapter-kinds.ts';
import type { FullMovieChapter } from '../../common/projects/full-movie-project.ts';
import { sourceFilesOf } from '../../common/projects/source-files.ts';
import { desktopBridge } from '../bridge.ts';
import { addToast } from '../kit/toasts.tsx';
import { LONGEST_LOOK_MS } from '../media/files-online.ts';
import { whileAnyAway, whileAway } from '../media/while-away.ts';
import { revealInFolder } from '../projects/results/reveal.ts';
import { whileSilent } from '../service/request-while-heard.ts';
import { fileManager } from '../shared/file-manager.ts';
import { inTime } from '../shared/in-time.ts';
import { createRuns } from '../shared/latest-run.ts';
import { markExport, unmarkExport } from './export-mark.ts';
import { countMissing, createHolding, filesOfParts, findParts, makeFilms } from './film-parts.ts';
import { chapterFilms, cutOf } from './model/chapter-films.ts';
import { areOpen, isChapterDone, reportOf } from './model/chapter-status.ts';
import { chapterMode } from './model/chapters.ts';
import type { ChapterEditor } from './model/hand-over.ts';
import type { Movie, MovieScreen } from './movie.ts';
import { filesOfCut, filesOfPlan, findCutJob, loadCutPlan, UNHEARD } from './multicam/cut-plan.ts';
import { assertOwnOriginals, FilesAway } from './originals.ts';
import { sourcesIn } from './sources.ts';
import { type TellOwner, tellOwnerOf } from './tell-owner.ts';
import { tellIfTimelineWaits } from './timeline-waits.ts';

interface State {
  phase: 'idle' | 'run' | 'done';
  /** 0 to 100. */
  pct: number;
  outPath: string | null;
  /** The film that is exported has other chapters than the movie has by now. */
  isOlder: boolean;
  isBuildingTimeline: boolean;
  /** 0 to 100: the first timeline of a long ceremony listens to all of its sound. */
  timelinePct: number;
}

/** What becomes of all finished chapters together: one film, or one timeline. */
export interface WholeFilm {
  state: StoreApi<State>;
  /** Shows the film that was exported last, and makes it first where there is none. */
  exportFilm(): Promise<void>;
  cancel(): void;
  openEditor(editor: ChapterEditor): Promise<void>;
  cancelTimeline(): void;
  /** `isSeen`: whether what it tells is on screen. */
  follow(isSeen?: () => boolean): () => void;
}

export const OLDER = 'The export has the chapters as they were when it began.';

export const CANCELLED = 'Export cancelled';

const THE_FILM = 'The full movie';

const DRIVE_BACK = 'The drive is back. Export again.';

const NOT_EXPORTED = 'The export did not finish.';

/** One film that is exported, or may be: it goes on while another movie is open. */
const createExport = (screen: StoreApi<MovieScreen>) => ({
  state: createStore<State>(() => ({
    phase: 'idle',
    pct: 0,
    outPath: null,
    isOlder: false,
    isBuildingTimeline: false,
    timelinePct: 0,
  })),
  /** Whose it is: it goes on while they have signed out, and another account's movies are listed. */
  owner: null as string | null,
  /** Its films, as text. */
  films: '',
  /** Those of the movie, as it is open by now, or as it was left. */
  filmsNow: () => '',
  lastFilms: '',
  runs: createRuns(),
  work: new AbortController(),
  /** The part of the work that comes once all chapters have their films. */
  joining: 1,
  /** Why the last one failed: once a chapter was changed this may be untrue. */
  failure: '',
  /** Of the movie as it was opened last: it may be left, and opened again. */
  screen,
  /** Whether its user sees how it ends. */
  isSeen: () => false,
});

/** Exports of all movies, open or left, by their ids. */
export const movieExports = createStore<
  Record<string, ReturnType<typeof createExport> | undefined>
>(() => ({}));

export const isExporting = (projectId: string): boolean =>
  movieExports.getState()[projectId] !== undefined;

const ask = async (
  request: FullMovieExportRequest,
): Promise<Exclude<FilmCopyResult, { ok: false }>> => {
  const reply = await desktopBridge()?.fullMovieExport(request);
  if (!reply?.ok) throw new Error(reply?.error || NOT_EXPORTED);
  return reply;
};

const originalsOf = (chapter: TimelineChapter): string[] =>
  chapter.kind === TIMELINE_KIND.multicam ? filesOfPlan(chapter) : sourceFilesOf(chapter);

export const createWholeFilm = (movie: Movie): WholeFilm => {
  const { record, reports, screen } = movie;
  const own = movieExports.getState()[movie.projectId] ?? createExport(screen);
  own.screen = screen;
  const { state, runs } = own;
  const timelines = createRuns();
  let timelineKey = '';
  const tell = (pct: number) => state.setState({ pct: Math.floor(pct) });

  const finished = (): FullMovieChapter[] => {
    const { chapters, ceremony } = record.getState();
    return chapters.filter((chapter) =>
      isChapterDone(chapter, reportOf(reports.getState(), chapter), ceremony),
    );
  };

  const whileTold = (message: string, next = '') => ({
    of: movie.projectId,
    isTold: () => own.screen.getState().message === message,
    takeBack: () => own.screen.setState({ message: next }),
  });

  const known = (paths: string[]) => sourcesIn(record.getState(), paths);

  const end = async (): Promise<void> => {
    movieExports.setState({ [movie.projectId]: undefined });
    // An application that was killed answers nothing, and the mark stays for its next start.
    await desktopBridge()?.checkFilesExist([]);
    if (!isExporting(movie.projectId)) unmarkExport(movie.projectId);
  };

  /** Another film has another text: of other chapters, in another order, or of one made anew. */
  const filmsNow = (): string => {
    const films = chapterFilms(record.getState(), reports.getState());
    const now = JSON.stringify(films.map(({ chapter, filmId }) => [chapter.id, filmId]));
    // Chapters that open, or are closed, have no film for a moment.
    const isOpen = !movie.isLeft() && areOpen(record.getState(), reports.getState());
    if (isOpen || !own.lastFilms) own.lastFilms = now;
    return own.lastFilms;
  };
  own.filmsNow = filmsNow;

  /** What the finished chapters show and let hear, always in the same order. */
  const originalsNow = (): string[] => {
    const files = finished().flatMap((chapter) => {
      const mode = chapterMode(chapter);
      if (mode === 'live') return sourceFilesOf(chapter.live?.result);
      if (mode === 'montage') return sourceFilesOf(reportOf(reports.getState(), chapter).timeline);
      return filesOfCut(cutOf(chapter, record.getState().ceremony));
    });
    return [...new Set(files)];
  };

  /** Another wedding's recordings may have been in it, until its user found the right ones. */
  const isThere = async (path: string): Promise<boolean> => {
    const sources = known(originalsNow());
    const look = desktopBridge()?.isFilmThere({ path, madeFor: [movie.projectId], sources });
    return Boolean(await inTime(Promise.resolve(look), LONGEST_LOOK_MS).catch(() => false));
  };

  const nameOfFilm = (): string => {
    const { chapters, ceremony } = record.getState();
    const weddingDate = chapters.find(({ flow }) => flow?.weddingDate)?.flow?.weddingDate;
    const paths = ceremony.cameras.flatMap(({ files }) => files);
    return deliveryName({ weddingDate, paths, label: 'Full movie' });
  };

  /** Null for a cut of which the service has no list any more. */
  const forEditor = async (chapter: FullMovieChapter): Promise<TimelineChapter | null> => {
    const { name = '', live } = chapter;
    const mode = chapterMode(chapter);
    if (mode === 'live')
      return live?.result ? { ...live.result, name, kind: TIMELINE_KIND.live } : null;
    if (mode === 'montage') {
      const { timeline } = reportOf(reports.getState(), chapter);
      if (!timeline) return null;
      const { clips, songs, songEnding } = timeline;
      return { name, kind: 'montage', clips, songs, songEnding };
    }
    const cut = cutOf(chapter, record.getState().ceremony);
    const job = await findCutJob(cut);
    if (!job?.edlUrl || !job.syncUrl) return null;
    const plan = await loadCutPlan(cut, job).catch((cause) => {
      if (errorMessage(cause) === UNHEARD) throw cause;
      throw new Error(`${name}: could not load the cut list`, { cause });
    });
    return { ...plan, name, kind: TIMELINE_KIND.multicam };
  };

  const tellIfUnseen = (tellOwner: TellOwner, failure: string): void => {
    if (!own.isSeen()) tellOwner(THE_FILM, failure);
  };

  return {
    state,
    exportFilm: async () => {
      const { phase, outPath } = state.getState();
      if (phase === 'run') return;
      if (phase === 'done' && outPath) {
        if (await isThere(outPath)) return revealInFolder(outPath);
        if (state.getState().phase === 'run') return;
      }
      const still = runs.begin();
      const tellOwner = tellOwnerOf(movie);
      own.owner = movie.account.getUserId();
      own.work = new AbortController();
      const { signal } = own.work;
      movieExports.setState({ [movie.projectId]: own });
      markExport(movie.projectId);
      own.films = filmsNow();
      screen.setState({ message: '' });
      state.setState({ phase: 'run', pct: 0, outPath: null, isOlder: false });
      // Also while another movie is open.
      const stopHearing = desktopBridge()?.onFullMovieExportProgress(({ pct, projectId }) => {
        if (projectId === movie.projectId && still())
          tell(100 * (1 - own.joining) + own.joining * (Number(pct) || 0));
      });
      const holding = createHolding();
      let needed: string[] = [];
      try {
        const parts = await findParts(movie, finished(), holding);
        if (!still()) return;
        needed = filesOfParts(parts);
        const recordings = parts.flatMap(({ name, films, missing }) =>
          missing ? [] : known(films.map(({ path }) => path)).map((file) => ({ ...file, name })),
        );
        const count = countMissing(parts);
        // To be joined counts as much as to be made.
        own.joining = 1 / (count + 1);
        const names = {
          projectId: movie.projectId,
          sources: sourceFilesOf(record.getState()),
          suggestedName: nameOfFilm(),
          madeOf: originalsNow(),
        };
        // Nobody may be there any more when the last film is made.
        const place = count > 0 ? await ask({ ...names, films: [], isEarly: true }) : null;
        if (!still()) return;
        if (place && !('file' in place)) return state.setState({ phase: 'idle', pct: 0 });
        const films = await makeFilms(parts, {
          ...{ signal, hold: holding.hold },
          onProgress: (pct) => still() && tell((1 - own.joining) * pct),
        });
        if (!still()) return;
        // Recordings go in as they are: while films were made, others may have come to their places.
        await assertOwnOriginals(recordings);
        if (!still()) return;
        const reply = await ask({ ...names, films, file: place?.file });
        if (!still()) return;
        if (!('file' in reply)) return state.setState({ phase: 'idle', pct: 0 });
        const { file } = reply;
        const isCurrent = own.films === own.filmsNow();
        if (isCurrent) state.setState({ phase: 'done', pct: 100, outPath: file });
        else state.setState({ phase: 'idle', pct: 0 });
        if (isCurrent && own.isSeen()) return;
        // Nothing on screen leads to the film: chapters were changed meanwhile, or it is another's.
        tellOwner(THE_FILM, ['is exported.', ...(isCurrent ? [] : [OLDER])].join(' '), {
          action: { label: `Show in ${fileManager()}`, onClick: () => revealInFolder(file) },
        });
      } catch (error) {
        if (!still()) return;
        const message = errorMessage(error) || NOT_EXPORTED;
        state.setState({ phase: 'idle', pct: 0 });
        own.screen.setState({ message });
        own.failure = message;
        if (error instanceof FilesAway) whileAway({ files: error.files, ...whileTold(message) });
        else if (message === UNHEARD) whileSilent(whileTold(message));
        // Its user may have been elsewhere while it stopped.
        else
          void whileAnyAway({
            error: message,
            files: known(needed),
            ...whileTold(message, DRIVE_BACK),
          });
        tellIfUnseen(tellOwner, `was not exported: ${message}`);
      } finally {
        stopHearing?.();
        void holding.release();
        if (still()) void end().catch(() => {});
      }
    },
    cancel: () => {
      runs.drop();
      own.work.abort();
      void end().catch(() => {});
      state.setState({ phase: 'idle', pct: 0 });
      screen.setState({ message: CANCELLED });
      void desktopBridge()?.fullMovieExportCancel(movie.projectId);
    },
    cancelTimeline: () => {
      timelines.drop();
      state.setState({ isBuildingTimeline: false });
      void desktopBridge()?.fullMovieTimelineCancel(timelineKey);
    },
    openEditor: async (editor) => {
      if (state.getState().isBuildingTimeline) return;
      const still = timelines.begin();
      const tellOwner = tellOwnerOf(movie);
      const key = crypto.randomUUID();
      timelineKey = key;
      screen.setState({ message: '' });
      state.setState({ isBuildingTimeline: true, timelinePct: 0 });
      let needed: string[] = [];
      try {
        const made = finished();
        const found = await Promise.all(made.map(forEditor));
        const chapters = found.filter((chapter) => chapter !== null);
        const left = made.flatMap(({ name = '' }, place) => (found[place] ? [] : [name]));
        const noCutList = `the service has no cut list of ${left.join(' and ')} any more.`;
        if (chapters.length === 0)
          throw new Error(
            left.length > 0 ? `No timeline: ${noCutList}` : 'Finish at least one chapter first',
          );
        if (!still()) return;
        needed = chapters.flatMap(originalsOf);
        await assertOwnOriginals(
          chapters.flatMap((chapter) =>
            known(originalsOf(chapter)).map((file) => ({ ...file, name: chapter.name ?? '' })),
          ),
        );
        if (!still()) return;
        const reply = await desktopBridge()?.fullMovieOpenInEditor(
          { editor, chapters, key },
          ({ pct }) => still() && state.setState({ timelinePct: pct }),
        );
        if (!reply?.ok) throw new Error(reply?.error || 'Timeline build failed');
        tellIfTimelineWaits(reply);
        if (left.length > 0)
          addToast({
            message: `Not all chapters are on the timeline: ${noCutList}`,
            type: 'error',
            durationMs: Infinity,
          });
      } catch (error) {
        if (!still()) return;
        const message = errorMessage(error);
        screen.setState({ message });
        if (message === UNHEARD) whileSilent(whileTold(message));
        else void whileAnyAway({ error: message, files: known(needed), ...whileTold(message) });
        tellIfUnseen(tellOwner, `has no timeline: ${message}`);
      } finally {
        if (still()) state.setState({ isBuildingTimeline: false });
      }
    },
    follow: (isSeen = () => true) => {
      own.isSeen = isSeen;
      const forget = () => {
        if (state.getState().phase === 'done') state.setState({ phase: 'idle', outPath: null });
      };
      const forgetFailure = () => {
        if (own.failure && screen.getState().message === own.failure)
          screen.setState({ message: '' });
      };
      let shown = filmsNow();
      const look = () => {
        const now = filmsNow();
        if (now !== shown) {
          forget();
          forgetFailure();
        }
        shown = now;
        const { phase, isOlder } = state.getState();
        if (phase === 'run' && isOlder !== (now !== own.films))
          state.setState({ isOlder: !isOlder });
      };
      look();
      /** The film may have been moved or removed while its user was elsewhere. */
      const lookForFile = async () => {
        const { phase, outPath } = state.getState();
        if (phase !== 'done' || !outPath || (await isThere(outPath))) return;
        if (state.getState().outPath === outPath) forget();
      };
      window.addEventListener('focus', lookForFile);
      const stops = [record.subscribe(look), reports.subscribe(look)];
      return () => {
        if (own.isSeen === isSeen) own.isSeen = () => false;
        window.removeEventListener('focus', lookForFile);
        for (const stop of stops) stop();
      };
    },
  };
};

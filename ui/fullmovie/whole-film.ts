import { createStore, type StoreApi } from 'zustand/vanilla';
import type { ChapterFilm, TimelineChapter } from '../../common/bridge/full-movie.ts';
import { errorMessage } from '../../common/coded-error.ts';
import { deliveryName } from '../../common/delivery-name.ts';
import { liveSourceFiles } from '../../common/films/live-source-plan.ts';
import type { FullMovieChapter } from '../../common/projects/full-movie-project.ts';
import { sourceFilesOf } from '../../common/projects/source-files.ts';
import { desktopBridge } from '../bridge.ts';
import { allFilesOnline } from '../media/files-online.ts';
import { mediaUrlToPath } from '../media/media-url.ts';
import { revealInFolder } from '../projects/results/reveal.ts';
import { createRuns, type StillCurrent } from '../shared/latest-run.ts';
import { cutOfChapter } from './model/chapter-cut.ts';
import { isChapterDone, reportOf } from './model/chapter-status.ts';
import { chapterMode } from './model/chapters.ts';
import type { ChapterEditor } from './model/hand-over.ts';
import { DRIVE_AWAY } from './monitor/chapter-monitor.ts';
import type { Movie } from './movie.ts';
import { cutJob, loadCutPlan } from './multicam/cut-plan.ts';

interface State {
  phase: 'idle' | 'run' | 'done';
  /** 0 to 100. */
  pct: number;
  outPath: string | null;
  isBuildingTimeline: boolean;
}

/** What becomes of all finished chapters together: one film, or one timeline. */
export interface WholeFilm {
  state: StoreApi<State>;
  /** Shows the film that was exported last, and makes it first where there is none. */
  exportFilm(): Promise<void>;
  cancel(): void;
  openEditor(editor: ChapterEditor): Promise<void>;
  follow(): () => void;
}

const NOT_EXPORTED = 'The export did not finish.';

export const createWholeFilm = ({ record, reports, screen }: Movie): WholeFilm => {
  const state = createStore<State>(() => ({
    phase: 'idle',
    pct: 0,
    outPath: null,
    isBuildingTimeline: false,
  }));

  const runs = createRuns();

  const finished = (): FullMovieChapter[] => {
    const { chapters, ceremony } = record.getState();
    return chapters.filter((chapter) =>
      isChapterDone(chapter, reportOf(reports.getState(), chapter), ceremony),
    );
  };

  const idsOfFinished = (): string => JSON.stringify(finished().map(({ id }) => id));

  const recordingsOf = async ({ name = '', uncut }: FullMovieChapter): Promise<ChapterFilm[]> => {
    const files = liveSourceFiles(uncut?.result);
    if (files.length > 0 && !(await allFilesOnline(files, desktopBridge()?.checkFilesExist)))
      throw new Error(DRIVE_AWAY);
    return files.map(({ path, duration }, index) => ({
      name: `${name} ${index + 1}`,
      path,
      segments: [{ sourceStart: 0, duration }],
    }));
  };

  /** Null where the film lies at the service only. */
  const filmOf = async (chapter: FullMovieChapter): Promise<ChapterFilm | null> => {
    const { name = '', uncut } = chapter;
    const { monitor, timeline } = reportOf(reports.getState(), chapter);
    let path = mediaUrlToPath(monitor?.videoUrl ?? '');
    if (!monitor?.videoUrl && monitor?.onPreparePreview) {
      const made = await monitor.onPreparePreview();
      if (!made.ok) throw new Error(made.error || 'The chapter could not be prepared.');
      path = made.path ?? null;
    }
    const slices = chapterMode(chapter) === 'live' ? uncut?.result?.video : undefined;
    const segments = slices?.map(({ tlStart, tlEnd }) => ({
      sourceStart: tlStart,
      duration: tlEnd - tlStart,
    }));
    return path ? { name, path, segments, pictureEnd: timeline?.songEnding?.video_end } : null;
  };

  /** Films that are missing are made: none more for an export that was cancelled. */
  const collectFilms = async (still: StillCurrent): Promise<ChapterFilm[]> => {
    const films: ChapterFilm[] = [];
    const missing: string[] = [];
    for (const chapter of finished()) {
      if (!still()) return [];
      const recordings = chapterMode(chapter) === 'live' ? await recordingsOf(chapter) : [];
      const film = recordings.length > 0 ? null : await filmOf(chapter);
      if (recordings.length === 0 && !film) missing.push(chapter.name ?? '');
      films.push(...recordings, ...(film ? [film] : []));
    }
    if (missing.length > 0) throw new Error(`Prepare ${missing.join(', ')} first.`);
    if (films.length === 0) throw new Error('Finish at least one chapter first.');
    return films;
  };

  const nameOfFilm = (): string => {
    const { chapters, ceremony } = record.getState();
    const weddingDate = chapters.find(({ flow }) => flow?.weddingDate)?.flow?.weddingDate;
    const paths = ceremony.cameras.flatMap(({ files }) => files);
    return deliveryName({ weddingDate, paths, label: 'Full movie' });
  };

  /** Null for a cut of which the service tells nothing. */
  const forEditor = async (chapter: FullMovieChapter): Promise<TimelineChapter | null> => {
    const { name = '', uncut, engine } = chapter;
    const mode = chapterMode(chapter);
    if (mode === 'live') return uncut?.result ? { ...uncut.result, name, kind: 'uncut' } : null;
    if (mode === 'montage') {
      const { timeline } = reportOf(reports.getState(), chapter);
      if (!timeline) return null;
      const { clips, songs, songEnding } = timeline;
      return { name, kind: 'montage', clips, songs, songEnding };
    }
    const cut = engine === 'zaze' ? record.getState().ceremony : cutOfChapter(chapter);
    const job = cutJob(cut);
    if (!job?.edlUrl || !job.syncUrl) return null;
    const plan = await loadCutPlan(cut).catch((cause) => {
      throw new Error(`${name}: could not load the cut list`, { cause });
    });
    return { ...plan, name, kind: 'live' };
  };

  return {
    state,
    exportFilm: async () => {
      const { phase, outPath } = state.getState();
      if (phase === 'run') return;
      if (phase === 'done' && outPath) return revealInFolder(outPath);
      const still = runs.begin();
      const made = idsOfFinished();
      screen.setState({ message: '' });
      state.setState({ phase: 'run', pct: 0, outPath: null });
      try {
        const films = await collectFilms(still);
        if (!still()) return;
        const sources = sourceFilesOf(record.getState());
        const request = { films, sources, suggestedName: nameOfFilm() };
        const reply = await desktopBridge()?.fullMovieExport(request);
        if (!still()) return;
        if (!reply?.ok) throw new Error(reply?.error || NOT_EXPORTED);
        const isCurrent = 'file' in reply && made === idsOfFinished();
        if (isCurrent) state.setState({ phase: 'done', pct: 100, outPath: reply.file });
        else state.setState({ phase: 'idle', pct: 0 });
      } catch (error) {
        if (!still()) return;
        state.setState({ phase: 'idle', pct: 0 });
        screen.setState({ message: errorMessage(error) || NOT_EXPORTED });
      }
    },
    cancel: () => {
      runs.drop();
      state.setState({ phase: 'idle', pct: 0 });
      screen.setState({ message: 'Export cancelled' });
      void desktopBridge()?.fullMovieExportCancel();
    },
    openEditor: async (editor) => {
      if (state.getState().isBuildingTimeline) return;
      screen.setState({ message: '' });
      state.setState({ isBuildingTimeline: true });
      try {
        const chapters = (await Promise.all(finished().map(forEditor))).filter(
          (chapter) => chapter !== null,
        );
        if (chapters.length === 0) throw new Error('Finish at least one chapter first');
        const reply = await desktopBridge()?.fullMovieOpenInEditor({ editor, chapters });
        if (!reply?.ok) throw new Error(reply?.error || 'Timeline build failed');
      } catch (error) {
        screen.setState({ message: errorMessage(error) });
      } finally {
        state.setState({ isBuildingTimeline: false });
      }
    },
    follow: () => {
      const hear = desktopBridge()?.onFullMovieExportProgress(({ pct }) => {
        if (state.getState().phase === 'run') state.setState({ pct: Number(pct) || 0 });
      });
      // A film of other chapters, or of another order, is another film.
      const forget = () => {
        if (state.getState().phase === 'done') state.setState({ phase: 'idle', outPath: null });
      };
      let shown = idsOfFinished();
      const look = () => {
        const now = idsOfFinished();
        if (now !== shown) forget();
        shown = now;
      };
      const stops = [hear, record.subscribe(look), reports.subscribe(look)];
      return () => {
        for (const stop of stops) stop?.();
      };
    },
  };
};

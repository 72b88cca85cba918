import { createStore, type StoreApi } from 'zustand/vanilla';
import type {
  CeremonyHdRequest,
  CeremonyTimeline,
  ZazeHdProgress,
} from '../../../common/bridge/full-movie.ts';
import type { EditorOpenResult } from '../../../common/bridge/timelines.ts';
import { errorMessage } from '../../../common/coded-error.ts';
import { desktopBridge } from '../../bridge.ts';
import { whileAnyAway } from '../../media/while-away.ts';
import { ceremonyTitle } from '../../projects/results/local-ceremony.ts';
import { revealInFolder } from '../../projects/results/reveal.ts';
import { whileSilent } from '../../service/request-while-heard.ts';
import { createRuns } from '../../shared/latest-run.ts';
import type { ChapterEditor, FilmWork, FullFilm } from '../model/hand-over.ts';
import type { Ceremony } from '../model/movie-record.ts';
import { assertOwnOriginals } from '../originals.ts';
import type { TellOwner } from '../tell-owner.ts';
import { tellIfTimelineWaits } from '../timeline-waits.ts';
import {
  type CutPlan,
  cutJob,
  cutJobId,
  filesOfCut,
  filesOfPlan,
  findCutJob,
  loadCutPlan,
  UNHEARD,
} from './cut-plan.ts';
import type { CutHost } from './host.ts';

export interface HdFilm {
  phase: 'idle' | 'run' | 'done';
  /** 0 to 100. */
  pct: number;
  outPath: string | null;
}

export interface ExportState {
  hd: HdFilm;
  /** The service's film, kept on this computer. */
  cachedPath: string | null;
  isBuildingTimeline: boolean;
  /** 0 to 100: the first timeline of a long ceremony listens to all of its sound. */
  timelinePct: number;
}

/** What becomes of a finished cut: a timeline in an editor, or a film in full quality. */
export interface CutExports {
  state: StoreApi<ExportState>;
  /** Where the service has the film now. */
  freshUrl(): string | null;
  openEditor(editor: ChapterEditor): Promise<void>;
  cancelTimeline(): void;
  /** For the whole movie. */
  findFullFilm(): Promise<FullFilm>;
  /** Shows the film in full quality, and makes it first where there is none. */
  exportFilm(): Promise<void>;
  cancelFilm(): Promise<void>;
  /** What goes wrong is said elsewhere for as long as its page is not seen. */
  see(isVisible: boolean): void;
  follow(): () => void;
}

const NO_HD: HdFilm = { phase: 'idle', pct: 0, outPath: null };

let lastInTurn: Promise<unknown> = Promise.resolve();

/** Movies are exported beside each other, and this computer renders one cut at a time. */
const inTurn = <Made>(make: () => Promise<Made>): Promise<Made> => {
  const made = lastInTurn.then(make, make);
  lastInTurn = made;
  return made;
};

/** Null: it was cancelled. */
const renderFilm = async (order: CeremonyHdRequest): Promise<string | null> => {
  const film = await desktopBridge()?.zazeRenderHd(order);
  if (film?.ok) return film.outPath;
  if (!film || 'error' in film) throw new Error(film?.error || 'Render failed');
  return null;
};

const openTimeline = async (
  editor: ChapterEditor,
  { xmlPath, fcpXmlPath, reviewedIndexes, reviewMarkers }: CeremonyTimeline,
  names: { label?: string },
): Promise<EditorOpenResult | boolean | undefined> => {
  const bridge = desktopBridge();
  if (editor === 'resolve')
    return bridge?.zazeOpenResolve({ xmlPath, reviewedIndexes, reviewMarkers, ...names });
  if (editor === 'premiere') {
    const isOpen = await bridge?.zazeOpenPremiere(xmlPath);
    if (isOpen === false) revealInFolder(xmlPath);
    return isOpen;
  }
  if (!fcpXmlPath) throw new Error('Final Cut timeline build failed');
  return bridge?.zazeOpenFcp(fcpXmlPath);
};

export const createCutExports = (host: CutHost): CutExports => {
  const { cut, change, isCeremony } = host;
  const state = createStore<ExportState>(() => ({
    hd: NO_HD,
    cachedPath: null,
    isBuildingTimeline: false,
    timelinePct: 0,
  }));

  const timelines = createRuns();
  let timelineKey = '';
  const cutId = (): string | null => cutJobId(cut.getState());
  const setHd = (hd: Partial<HdFilm>): void =>
    state.setState((known) => ({ hd: { ...known.hd, ...hd } }));
  let isSeen = false;
  /** Of the last film or timeline that was asked for. */
  let needed: string[] = [];
  const fail = (cause: unknown, tellOwner: TellOwner): void => {
    const error = errorMessage(cause);
    change({ error });
    const told = {
      isTold: () => cut.getState().error === error,
      takeBack: () => change({ error: '' }),
    };
    if (error === UNHEARD) whileSilent(told);
    else {
      const { parentProjectId: of } = host.chapter();
      void whileAnyAway({ of, error, files: host.sources(needed), ...told });
    }
    if (!isSeen) tellOwner(host.title(), `was not exported: ${error}`);
  };

  const assertOwn = (plan: Parameters<typeof filesOfPlan>[0]): Promise<void> =>
    assertOwnOriginals(
      host.sources(filesOfPlan(plan)).map((file) => ({ ...file, name: host.title() })),
    );

  /** The film is there, whoever waited for it; it may have been made of others until its own were found. */
  const keepFilm = async (outPath: string): Promise<void> => {
    const jobId = cutId();
    const isOwn = await isThere(outPath).catch(() => true);
    if (cutId() !== jobId) return;
    if (!isOwn) return setHd(NO_HD);
    setHd({ phase: 'done', pct: 100, outPath });
    if (cut.getState().hdOutPath === outPath) return;
    change({ hdOutPath: outPath });
    void host.save();
  };

  /** All that this cut's film is made of, whatever becomes of its chapter meanwhile. */
  const orderOf = async (own: Ceremony): Promise<CeremonyHdRequest & CutPlan> => {
    const names = isCeremony ? null : { title: '', kind: host.kind, label: host.title() };
    const job = await findCutJob(own);
    const plan = await loadCutPlan(own, job);
    const jobId = cutJobId(own) ?? undefined;
    return { ...plan, ...(names ?? { title: ceremonyTitle(job?.name) }), jobId };
  };

  /**
   * A film takes long: it may be cancelled, or another cut may take the place of its own. Null then, and
   * where it is on its way already.
   */
  const runs = createRuns();
  const render = async (): Promise<string | null> => {
    const bridge = desktopBridge();
    const jobId = cutId();
    const still = runs.begin();
    setHd({ ...NO_HD, phase: 'run' });
    const running = await bridge?.zazeHdStatus().catch(() => null);
    if (!still()) return null;
    if (running?.active && running.jobId === jobId) {
      setHd({ pct: running.pct || 0 });
      return null;
    }
    try {
      if (running?.active) throw new Error('Another export is already in progress');
      const order = await orderOf(cut.getState());
      if (!still()) return null;
      needed = filesOfPlan(order);
      await assertOwn(order);
      if (!still()) return null;
      const film = await renderFilm(order);
      if (still()) film ? await keepFilm(film) : setHd(NO_HD);
      return film;
    } catch (error) {
      if (!still()) return null;
      setHd(NO_HD);
      throw error;
    }
  };

  /** Of another chapter, or of this one: one film is rendered at a time. */
  const untilRendered = async (): Promise<void> => {
    const bridge = desktopBridge();
    for (;;) {
      let stop: (() => void) | undefined;
      const ended = new Promise<void>((resolve) => {
        stop = bridge?.onZazeHdProgress(({ phase }) => {
          if (phase === 'done' || phase === 'cancelled') resolve();
        });
      });
      const running = await bridge?.zazeHdStatus().catch(() => null);
      if (running?.active) await ended;
      stop?.();
      if (!running?.active) return;
    }
  };

  /** Another cut's film may lie in the place of this one's by now. */
  const isThere = async (path: string | null, own = cut.getState()): Promise<boolean> => {
    if (path === null) return false;
    const film = { path, madeFor: [cutJobId(own) ?? ''], sources: host.sources(filesOfCut(own)) };
    return (await desktopBridge()?.isFilmThere(film)) === true;
  };

  const findHd = async (own = cut.getState()): Promise<string | null> => {
    const isShown = cutJobId(own) === cutId();
    const film = (isShown && state.getState().hd.outPath) || own.hdOutPath;
    return (await isThere(film, own)) ? film : null;
  };

  /** For the whole movie, which has this cut also when its chapter has another one by then. */
  const makeFilm = async (
    own: Ceremony,
    order: CeremonyHdRequest,
    { signal, onProgress }: FilmWork,
  ): Promise<string> => {
    const bridge = desktopBridge();
    const cancel = () => void bridge?.zazeRenderHdCancel();
    let rendered: string | null = null;
    // What is rendered already may be this film, for a page that was loaded anew since.
    const stop = bridge?.onZazeHdProgress(({ jobId, pct = 0, outPath = null }) => {
      if (jobId !== order.jobId) return;
      rendered = outPath;
      onProgress(pct);
    });
    try {
      await untilRendered();
      signal.throwIfAborted();
      const known = (await isThere(rendered, own)) ? rendered : await findHd(own);
      if (known) return known;
      // Other chapters may have been made for hours.
      await assertOwn(order);
      signal.throwIfAborted();
      signal.addEventListener('abort', cancel);
      const film = await renderFilm(order);
      if (!film) throw new Error('Export cancelled');
      if (order.jobId === cutId()) await keepFilm(film);
      return film;
    } finally {
      stop?.();
      signal.removeEventListener('abort', cancel);
    }
  };

  const cancelFilm = async (): Promise<void> => {
    const bridge = desktopBridge();
    const running = await bridge?.zazeHdStatus().catch(() => null);
    if (!running?.active) {
      runs.drop();
      setHd(NO_HD);
    }
    bridge?.zazeRenderHdCancel().catch(() => {});
  };

  const hear = ({ jobId, phase, pct = 0, outPath }: ZazeHdProgress): void => {
    if (!jobId || jobId !== cutId()) return;
    if (phase === 'cancelled') setHd(NO_HD);
    else if (phase === 'done' && outPath) void keepFilm(outPath);
    else setHd({ phase: 'run', pct });
  };

  /** What this computer has of the finished cut already. */
  const findFilms = async (still: () => boolean): Promise<void> => {
    const bridge = desktopBridge();
    const { hdOutPath, result } = cut.getState();
    const jobId = cutId();
    const rendered = await bridge?.zazeHdStatus().catch(() => null);
    const own = rendered?.jobId === jobId ? rendered : null;
    if (still() && own?.active) setHd({ phase: 'run', pct: own.pct });
    // It may have been finished while no page was there to hear of it.
    const film = own?.active ? null : (own?.outPath ?? hdOutPath);
    if (still() && film) await keepFilm(film);
    const url = freshUrl();
    if (!result?.cloud || !jobId || !url) return;
    const cached = (await bridge?.zazeCacheProxy({ url, jobId }).catch(() => null)) as {
      ok: boolean;
      path?: string;
    } | null;
    if (still() && cached?.ok && cached.path) state.setState({ cachedPath: cached.path });
  };

  const freshUrl = () => cutJob(cut.getState())?.resultUrl ?? cut.getState().result?.video ?? null;

  return {
    state,
    freshUrl,
    see: (isVisible) => {
      isSeen = isVisible;
    },

    cancelTimeline: () => {
      timelines.drop();
      state.setState({ isBuildingTimeline: false });
      void desktopBridge()?.fullMovieTimelineCancel(timelineKey);
    },

    openEditor: async (editor) => {
      const { result } = cut.getState();
      if (state.getState().isBuildingTimeline) return;
      const still = timelines.begin();
      const key = crypto.randomUUID();
      timelineKey = key;
      const tellOwner = host.tellOwner();
      state.setState({ isBuildingTimeline: true, timelinePct: 0 });
      change({ error: '' });
      try {
        if (result?.xml && !result.cloud) {
          await desktopBridge()?.zazeOpenPremiere(result.xml);
          return;
        }
        const plan = await loadCutPlan(cut.getState());
        needed = filesOfPlan(plan);
        // Among the ceremony's own timelines a party would be looked for in vain.
        const names = isCeremony ? {} : { label: host.title() };
        await assertOwn(plan);
        if (!still()) return;
        const built = await desktopBridge()?.zazeBuildXml(
          { ...plan, ...names, key },
          ({ pct }) => still() && state.setState({ timelinePct: pct }),
        );
        if (!still()) return;
        if (!built?.ok) throw new Error(built?.error || 'Timeline build failed');
        const opened = await openTimeline(editor, built, names);
        if (typeof opened === 'object' && !opened.ok) throw new Error(opened.error);
        tellIfTimelineWaits(opened);
      } catch (error) {
        if (still()) fail(error, tellOwner);
      } finally {
        if (still()) state.setState({ isBuildingTimeline: false });
      }
    },

    exportFilm: async () => {
      const { hd } = state.getState();
      const { result } = cut.getState();
      if (hd.phase === 'run') return;
      if (result && !result.cloud) return revealInFolder(result.video);
      const known = await findHd();
      if (known) return revealInFolder(known);
      if (state.getState().hd.phase === 'run') return;
      change({ error: '' });
      const tellOwner = host.tellOwner();
      const film = await render().catch((error) => fail(error, tellOwner));
      if (film) revealInFolder(film);
    },

    findFullFilm: async () => {
      const own = cut.getState();
      const { cachedPath } = state.getState();
      const film = own.result?.cloud ? await findHd(own) : own.result?.video;
      if (film) return { path: film };
      // Older cuts have no list by which they could be made again.
      if (cachedPath && !(await findCutJob(own))?.edlUrl) return { path: cachedPath };
      const order = await orderOf(own);
      return {
        sources: filesOfPlan(order),
        make: (work) => inTurn(() => makeFilm(own, order, work)),
      };
    },

    cancelFilm,

    follow: () => {
      let isOpen = true;
      let shown: string | null = null;
      let files = '';
      const look = () => {
        // Others may have been taken for them, and were in the film that is shown.
        const filesNow = filesOfCut(cut.getState()).join('\n');
        if (files && filesNow !== files) void lookForFile();
        files = filesNow;
        const { result } = cut.getState();
        const now = result ? cutId() : shown;
        if (now === shown) return;
        const isAnother = shown !== null;
        shown = now;
        // The films of an earlier cut are not this one's.
        if (isAnother) {
          runs.drop();
          state.setState({ hd: NO_HD, cachedPath: null });
          change({ hdOutPath: null });
        }
        void findFilms(() => isOpen && cutId() === now);
      };
      /** Its user may have delivered the film meanwhile, and another one may take its name. */
      const lookForFile = async () => {
        const { phase, outPath } = state.getState().hd;
        if (phase !== 'done' || (await isThere(outPath).catch(() => true))) return;
        if (state.getState().hd.outPath === outPath) setHd(NO_HD);
      };
      look();
      window.addEventListener('focus', lookForFile);
      const stops = [cut.subscribe(look), desktopBridge()?.onZazeHdProgress(hear)];
      return () => {
        isOpen = false;
        window.removeEventListener('focus', lookForFile);
        for (const stop of stops) stop?.();
      };
    },
  };
};

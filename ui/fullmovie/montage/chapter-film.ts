import { createStore, type StoreApi } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { FullMovieChapter } from '../../../common/projects/full-movie-project.ts';
import {
  exportRoundFilm,
  openRoundInFinalCut,
  openRoundInPremiere,
  openRoundInResolve,
} from '../../board/exports/round-exports.ts';
import { roundOnBoard } from '../../board/rounds/prepare-movie.ts';
import { type BoardTimeline, followTimeline } from '../../board/rounds/timeline.ts';
import { CHAPTER_PARTS, type ChapterParts } from '../../film/model/chapter-parts.ts';
import { contractMatchesSections } from '../../film/model/contract-fitting.ts';
import { chapterPlace } from '../../film/place.ts';
import { resolveMediaUrl } from '../../media/media-address.ts';
import {
  filesInSections,
  mergeFootageLibrary,
  mergeSharedFiles,
  reofferSharedFiles,
} from '../../projects/library/footage-library.ts';
import {
  adoptNewerSectionStyles,
  mergeSectionLists,
} from '../../projects/library/section-styles.ts';
import { createRuns } from '../../shared/latest-run.ts';
import { createFlow, type Flow } from '../../veloran/flow/flow.ts';
import { createTagStep, type TagStep } from '../../veloran/gates/tag-step.ts';
import { isMusicReady } from '../../veloran/music/music.ts';
import { customChapterPreset } from '../model/chapter-preset.ts';
import { chapterKind } from '../model/chapters.ts';
import type { ChapterEditor } from '../model/hand-over.ts';
import type { Movie } from '../movie.ts';

/** The film of a montage chapter: a highlights film that the full movie holds. */
export interface ChapterFilm {
  flow: Flow;
  step: TagStep;
  preset: ChapterParts;
  /** The user sets the chapter up again, although it has its film. */
  isRenewed: StoreApi<boolean>;
  changeSections(sections: Section[]): void;
  openEditor(editor: ChapterEditor): void;
  exportFilm(): void;
  open(): () => void;
}

const OPENERS = {
  premiere: openRoundInPremiere,
  resolve: openRoundInResolve,
  fcp: openRoundInFinalCut,
};

/** After the last change of the footage, before the service looks at it. */
const SCAN_AFTER_MS = 700;
const CUT_AFTER_MS = 400;
/** A burst of changes is told to the movie once. */
const TELL_AFTER_MS = 300;

const idsOf = (sections: Section[]): Set<string> =>
  new Set(sections.map(({ id }) => normalizeSectionId(id)));

export const createChapterFilm = (movie: Movie, chapter: FullMovieChapter): ChapterFilm => {
  const { id } = chapter;
  const kind = chapterKind(chapter);
  const preset = kind ? CHAPTER_PARTS[kind] : customChapterPreset(chapter);
  const nameNow = () =>
    movie.record.getState().chapters.find((own) => own.id === id)?.name ?? preset.label;
  const flow = createFlow({
    ...movie.account,
    place: chapterPlace(movie.account, {
      storageId: chapter.flow?.chapterStorageId ?? `${kind ?? 'montage'}_${crypto.randomUUID()}`,
      saved: chapter.flow,
      isReopened: movie.isReopened,
      chapter: () => ({ id, name: nameNow(), parentProjectId: movie.projectId }),
    }),
    leave: () => {},
  });
  const { film, cutMap, footage, footageScan, soundScan, board, making } = flow;
  if (film.getState().sections.length === 0) film.setState({ sections: preset.parts });
  const step = createTagStep(flow);
  const isRenewed = createStore(() => false);
  const reports = movie.reportsOf(id);

  const library = () => mergeFootageLibrary([movie.record.getState().library]);

  /** The wedding's footage of these sections comes into the chapter, once. */
  const takeFootage = (): void => {
    const { files, sections, review, sharedOfferedPaths } = film.getState();
    const shared = library();
    const styled = adoptNewerSectionStyles(sections, shared.sections);
    if (styled !== sections) film.setState({ sections: styled });
    if (review) return;
    const offered = new Set(sharedOfferedPaths);
    const merged = mergeSharedFiles(files, filesInSections(shared, sections), offered);
    if (merged !== files || offered.size !== sharedOfferedPaths.length)
      film.setState({ files: merged, sharedOfferedPaths: [...offered] });
  };

  /** Sections take their footage with them, both ways. */
  const changeSections = (next: Section[]): void => {
    const { sections, files, sharedOfferedPaths } = film.getState();
    const [before, after] = [idsOf(sections), idsOf(next)];
    const removed = [...before].filter((section) => !after.has(section));
    const added = next.filter((section) => !before.has(normalizeSectionId(section.id)));
    if (removed.length > 0)
      footage.changeFiles(files.filter(({ tag }) => !removed.includes(normalizeSectionId(tag))));
    const isLaid = next.every(({ start, end }) => Number.isFinite(start) && Number.isFinite(end));
    cutMap.changeSections(isLaid ? next : mergeSectionLists(sections, added));
    if (added.length === 0) return;
    const offered = new Set(sharedOfferedPaths);
    const shared = filesInSections(library(), added);
    footage.changeFiles(reofferSharedFiles(film.getState().files, shared, offered));
    film.setState({ sharedOfferedPaths: [...offered] });
  };

  const isReady = (): boolean => {
    const state = film.getState();
    const isPrepared =
      footage.state.getState().reach === 'online' &&
      isMusicReady(state) &&
      step.check() === 'done' &&
      contractMatchesSections(state.preflightContract, state.sections);
    return (
      isPrepared &&
      making.getState().what === null &&
      state.files.some(({ tag }) => tag) &&
      !step.isBusy() &&
      !step.isBoardCurrent() &&
      step.missing.shortages().length === 0
    );
  };

  const followReadiness = (): (() => void) => {
    let told: boolean | null = null;
    const look = () => {
      const ready = isReady();
      if (ready === told) return;
      told = ready;
      reports.onApi({
        ready,
        run: () => step.generate(),
        preflight: async () => (await step.checkFrameRates()) === 'allowed',
      });
    };
    look();
    const sources = [film, footage.state, cutMap.state, making, step.state, footageScan.progress];
    const stops = sources.map((source) => source.subscribe(look));
    return () => {
      for (const stop of stops) stop();
    };
  };

  /** What the steps of a highlights film begin when they are left. */
  const followPreparations = (): (() => void) => {
    let scan: ReturnType<typeof setTimeout> | undefined;
    let cut: ReturnType<typeof setTimeout> | undefined;
    const prepare = (now: FlowState, before?: FlowState): void => {
      const isIdle = making.getState().what === null;
      if (now.files !== before?.files) {
        clearTimeout(scan);
        scan = setTimeout(async () => {
          if (film.getState().files.length === 0 || !isIdle || film.getState().review) return;
          if (!(await footage.confirm({ automatic: true }))) return;
          void footageScan.ensureDupScan({ automatic: true });
          void soundScan.ensureSoundScan({ automatic: true });
        }, SCAN_AFTER_MS);
      }
      clearTimeout(cut);
      cut = setTimeout(() => {
        const { sections, preflightContract } = film.getState();
        const wantsCuts = sections.length > 0 && isMusicReady(film.getState());
        if (wantsCuts && !preflightContract && cutMap.state.getState().status === 'idle' && isIdle)
          void cutMap.ensureContract();
      }, CUT_AFTER_MS);
    };
    prepare(film.getState());
    const stop = film.subscribe(prepare);
    return () => {
      stop();
      clearTimeout(scan);
      clearTimeout(cut);
    };
  };

  const followMaking = (): (() => void) => {
    const tell = () => {
      const { what, pct, stage, uploadProgress } = making.getState();
      reports.onRunning(what !== null);
      reports.onProgress(what === null ? null : { pct, stage, uploadProgress });
      if (what !== null) isRenewed.setState(false, true);
    };
    tell();
    return making.subscribe(tell);
  };

  const followRecord = (): (() => void) => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const tell = () => reports.onChange({ flow: film.getState() });
    const stop = film.subscribe(() => {
      clearTimeout(timer);
      timer = setTimeout(tell, TELL_AFTER_MS);
    });
    return () => {
      stop();
      clearTimeout(timer);
      tell();
    };
  };

  const openEditor = (editor: ChapterEditor): void => {
    const { round } = roundOnBoard(board);
    if (round) void OPENERS[editor](board, round);
  };
  const exportFilm = async (): Promise<void> => {
    const made = await board.prepareMovie();
    const { round } = roundOnBoard(board);
    if (!made.ok) movie.screen.setState({ message: made.error });
    else if (round) await exportRoundFilm(board, round);
  };

  const tellings = createRuns();
  const tellFilm = async (timeline: BoardTimeline | null): Promise<void> => {
    const still = tellings.begin();
    const { clips = [], moviePath, duration = 0, prepareMovie } = timeline ?? {};
    const videoUrl = moviePath ? await resolveMediaUrl(moviePath) : null;
    if (!still()) return;
    reports.onReport({ timeline });
    reports.onMonitor(
      clips.length === 0
        ? null
        : {
            ...{ id, name: nameNow(), videoUrl, duration, exportLabel: 'EXPORT VIDEO' },
            onOpenEditor: openEditor,
            onExport: () => void exportFilm(),
            onPreparePreview: prepareMovie,
          },
    );
  };

  return {
    flow,
    step,
    preset,
    isRenewed,
    changeSections,
    openEditor,
    exportFilm: () => void exportFilm(),
    open: () => {
      const stops = [
        flow.open(),
        step.open(),
        followReadiness(),
        followPreparations(),
        followMaking(),
        followRecord(),
        followTimeline(board, (timeline) => void tellFilm(timeline)),
        movie.record.subscribe((now, before) => {
          if (now.library !== before.library) takeFootage();
        }),
        // What is said of an export stands where the movie's own is told.
        board.notice.text.subscribe((message) => movie.screen.setState({ message })),
      ];
      takeFootage();
      return () => {
        for (const stop of stops) stop();
        reports.onApi(null);
      };
    },
  };
};

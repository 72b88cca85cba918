import { createStore, type StoreApi } from 'zustand/vanilla';
import { askFor } from '../../../common/media/source.ts';
import { desktopBridge } from '../../bridge.ts';
import { hasTags } from '../../film/model/file-tags.ts';
import type { FootageShortage } from '../../film/model/footage-capacity.ts';
import type { FpsGateOutcome } from '../../film/model/frame-rate-gate.ts';
import { requiresGenerate } from '../flow/continue-to-film.ts';
import type { Flow } from '../flow/flow.ts';
import { type FootageCheck, footageCheckOf } from '../scans/footage-check.ts';
import { createMissingFootage, type MissingFootage, NO_SHORTAGES } from './missing-footage.ts';

export interface TagStepState {
  /** The footage pool reads new clips. */
  isReading: boolean;
  /** Generate was pressed: its files' drives may have to wake up first. */
  isStarting: boolean;
  /** Generate was pressed before any clip had a section. */
  asksForTags: boolean;
  /** What Generate has just stopped at, for the page to bring it into view. */
  attention: 'capacity' | 'notice' | null;
  /** Files that were not there when the film was to be made. */
  missingFiles: { songs: string[]; clips: number };
  /** What a chapter prepares for its film, where the step stands in the setup of one. */
  chapter: { ready: boolean; busy: boolean } | null;
}

/** One showing of the Tag step: everything between the tagged clips and a film that can succeed. */
export interface TagStep {
  state: StoreApi<TagStepState>;
  missing: MissingFootage;
  /** Those that the user is to see: none before Generate stopped at them. */
  shownShortages(): FootageShortage[];
  check(): FootageCheck;
  isBusy(): boolean;
  /** The film on the board is the one that these clips give. */
  isBoardCurrent(): boolean;
  checkFrameRates(options?: { retryProbe?: boolean }): Promise<FpsGateOutcome>;
  /** On to the film, or to what is missing for it. */
  generate(options?: { retryProbe?: boolean }): Promise<void>;
  retryScans(): void;
  switchSong(): void;
  open(): () => void;
}

const ATTENTION_MS = 1800;
const NOTHING_MISSING = { songs: [], clips: 0 };

export const createTagStep = (flow: Flow): TagStep => {
  const { film, footage, footageScan, documentary, frameRates, cutMap, steps } = flow;
  const state = createStore<TagStepState>(() => ({
    isReading: false,
    isStarting: false,
    asksForTags: false,
    attention: null,
    missingFiles: NOTHING_MISSING,
    chapter: null,
  }));
  let isOpen = false;
  let attentionTimer: ReturnType<typeof setTimeout> | undefined;

  const check = (): FootageCheck =>
    footageCheckOf(film.getState(), footage.state.getState(), documentary.sound.outlook.getState());
  const missing = createMissingFootage({
    ...flow,
    isScanned: () => check() === 'done',
    isInChapter: () => state.getState().chapter !== null,
  });

  const isBoardCurrent = (): boolean =>
    film.getState().review !== null && !requiresGenerate(film.getState(), flow);

  const isBusy = (): boolean => {
    const { gate } = frameRates.state.getState();
    const { isReading, chapter } = state.getState();
    const isChecking = gate === 'checking' || gate === 'probing';
    return isReading || isChecking || chapter?.busy === true || check() === 'running';
  };

  const shownShortages = (): FootageShortage[] => {
    const isShown =
      missing.isRevealed() &&
      frameRates.state.getState().gate === 'idle' &&
      // Before the footage was looked at, its moments are only guessed.
      check() === 'done' &&
      !isBoardCurrent();
    return isShown ? missing.shortages() : NO_SHORTAGES;
  };

  const retryScans = (): void => {
    void footageScan.ensureDupScan({ retry: true });
    documentary.retry();
    if (cutMap.state.getState().status === 'error') void cutMap.ensureContract();
  };

  const drawAttention = (attention: 'capacity' | 'notice'): void => {
    clearTimeout(attentionTimer);
    state.setState({ attention });
    attentionTimer = setTimeout(() => state.setState({ attention: null }), ATTENTION_MS);
  };

  const findMissingFiles = async (): Promise<TagStepState['missingFiles']> => {
    const { songs, files } = film.getState();
    const asked = askFor([...songs.map(({ path }) => path), ...files]);
    const found = (await desktopBridge()?.checkFilesExist(...asked)) ?? [];
    return {
      songs: songs.filter((_song, index) => found[index] === false).map(({ name }) => name),
      clips: files.filter((_file, index) => found[songs.length + index] === false).length,
    };
  };

  const checkFrameRates: TagStep['checkFrameRates'] = async (options) => {
    const outcome = await frameRates.check(options);
    const isOffline = outcome === 'wait' && footage.state.getState().reach === 'offline';
    state.setState({ missingFiles: isOffline ? await findMissingFiles() : NOTHING_MISSING });
    if (outcome !== 'allowed') drawAttention('notice');
    return outcome;
  };

  /** False when there are no cuts, or when their first shot asks for other footage. */
  const prepareCuts = async (): Promise<boolean> => {
    if (missing.contract()) return true;
    if (await flow.cutMap.ensureContract()) return (await checkFrameRates()) === 'allowed';
    drawAttention('notice');
    return false;
  };

  const passGates = async (options?: { retryProbe?: boolean }): Promise<void> => {
    if (isBoardCurrent()) return flow.continueToFilm();
    const { chapter } = state.getState();
    if (chapter && (!chapter.ready || isBusy() || !hasTags(film.getState()))) return;
    if ((await checkFrameRates(options)) !== 'allowed' || check() === 'running') return;
    if (check() !== 'done') return retryScans();
    if (!hasTags(film.getState())) return state.setState({ asksForTags: true });
    if (!(await prepareCuts()) || !isOpen) return;
    if (missing.shortages().length === 0) return flow.continueToFilm();
    missing.reveal();
    drawAttention('capacity');
  };

  return {
    state,
    missing,
    shownShortages,
    check,
    isBusy,
    isBoardCurrent,
    checkFrameRates,
    retryScans,

    generate: async (options) => {
      if (state.getState().isStarting) return;
      state.setState({ isStarting: true });
      try {
        await passGates(options);
      } finally {
        state.setState({ isStarting: false });
      }
    },

    switchSong: () => {
      frameRates.waitForSong();
      steps.show('song');
    },

    open: () => {
      isOpen = true;
      const stop = missing.follow();
      return () => {
        isOpen = false;
        stop();
        clearTimeout(attentionTimer);
      };
    },
  };
};

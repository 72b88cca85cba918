import { createStore, type StoreApi } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { SongContract } from '../../../common/films/song-contract.ts';
import type { Song } from '../../../common/films/songs.ts';
import { workspaceSnapshot } from '../../../common/films/workspace-snapshot.ts';
import type { BoardChanges } from '../../board/changes.ts';
import { sectionsForRound } from '../../board/model/round-sections.ts';
import { buildBeatMap } from '../../film/model/beat-map.ts';
import {
  contractForRound,
  contractMatchesSections,
  contractSections,
  refitContractToSections,
} from '../../film/model/contract-fitting.ts';
import { contractRequestOf, transitionAnchors } from '../../film/model/contract-request.ts';
import {
  haveSameBeats,
  isInStep,
  isPlannedMusic,
  planInputSignature,
  wantsFitting,
  withPlannedSections,
} from '../../film/model/plan-signature.ts';
import {
  normalizeSections,
  onlyBoundariesMoved,
  sectionDisplayLabel,
} from '../../film/model/sections.ts';
import { withAutoSlow } from '../../film/model/slow-song.ts';
import type { Bed } from '../../film/music-bed.ts';
import type { FilmStore } from '../../film/saving.ts';
import { isSameFile } from '../../media/playing/model/song-file.ts';
import { musicLength } from '../../media/playing/model/song-lengths.ts';
import { contractFromAnalysis } from '../../projects/uploads/song-contracts.ts';
import { createOutageEnds } from '../../service/outage.ts';
import type { ApiError } from '../../service/request.ts';
import { deepEqual } from '../../shared/deep-equal.ts';
import { createRuns, type StillCurrent } from '../../shared/latest-run.ts';
import type { Analysis } from '../music/analysis.ts';
import { createBoardSync, fitBoard } from './board-sync.ts';
import { isOfOtherMusic, noteRoundSongs, withMixOf } from './round-songs.ts';

export interface SectionsOptions {
  /** Nobody shaped them: other music gets others. */
  areProposed?: boolean;
}

export interface CutMapState {
  status: 'idle' | 'building' | 'done' | 'error';
  error: string;
  /** The last change of the sections only moved boundaries. */
  isResize: boolean;
}

/** Which shots the music gives the film, fitted to the sections. */
export interface CutMap {
  state: StoreApi<CutMapState>;
  changeSections(sections: Section[], options?: SectionsOptions): void;
  /** The film's cut map, asked of the service only when the one at hand does not fit. */
  ensureContract(): Promise<SongContract | null>;
  /** Fits a finished board's cut map to changed songs or sections; null without a board. */
  syncSectionsToContract(): Promise<boolean | null>;
  /** The music is another one: nothing that is known of its cuts holds. */
  reset(): void;
  /** The board's round decides on the sections while it has cuts of its own. */
  follow(): () => void;
}

export interface CutMapParts {
  film: FilmStore;
  analysis: Pick<Analysis, 'analyse' | 'restart'>;
  bed: Pick<Bed, 'build' | 'drop'>;
  /** Other cuts for a board's music can be taken back there. */
  changes: Pick<BoardChanges, 'noteCuts' | 'amend'>;
  /** Another round is shown, and the film has its songs again in place of these. */
  onOwnSongs?: (others: Song[]) => void;
  /** The film is a chapter, whose sections stay where they were put. */
  isChapter?: boolean;
}

/** The service cannot cut this music for these sections; of anything else asking again may help. */
const isRefusal = (status = 0): boolean =>
  status >= 400 && status < 500 && status !== 401 && status !== 403;

/** The cuts of the board; null once songs or sections are others. */
const boardContract = (film: FlowState): SongContract | null =>
  isInStep(film) ? (film.review?.song_contract ?? null) : null;

export const createCutMap = (parts: CutMapParts): CutMap => {
  const outageEnds = createOutageEnds();
  const { film, analysis, bed, isChapter = false } = parts;
  const state = createStore<CutMapState>(() => ({ status: 'idle', error: '', isResize: false }));
  const runs = createRuns();
  /** Whoever asks meanwhile waits for the same answer. */
  let building: { still: StillCurrent; contract: Promise<SongContract | null> } | null = null;

  const build = async (still: StillCurrent): Promise<SongContract | null> => {
    const heard = await analysis.analyse();
    const { songs, songAnalyses, review, preflightContract, sections } = film.getState();
    const analyses = heard ?? songAnalyses;
    const map = buildBeatMap(songs, analyses);
    if (!map) throw new Error('The music map is not ready');
    const music = await bed.build();
    const duration = music?.duration || map.duration || musicLength(songs);
    const keepsSegments = !isChapter && !review?.song_contract && !preflightContract?.song_ending;
    const contract = await contractFromAnalysis({
      song: music?.name || songs[0]?.name || '',
      songPath: music?.path || songs[0]?.path || '',
      ...contractRequestOf(map, duration),
      segments: keepsSegments ? map.segments : [],
      transitionAnchors: isChapter ? [] : transitionAnchors(map, duration),
      slotKinds: {},
      sections: sections.map((section) => ({
        id: section.id,
        label: sectionDisplayLabel(section),
        start: section.start ?? 0,
        end: section.end ?? 0,
      })),
    });
    if (!still()) return null;
    const own = isChapter ? { ...contract, preserve_requested_boundaries: true } : contract;
    const preflight = withAutoSlow(own, songs, analyses);
    film.setState({ preflightContract: preflight });
    state.setState({ status: 'done', error: '' });
    return preflight;
  };

  let isFollowed = false;
  let isClosed = false;
  /** What failed for want of the service goes on by itself once that answers. */
  const goOnAfterOutage = async (still: StillCurrent, since: number): Promise<void> => {
    // Whoever cancelled the song's analysis would find it under way again.
    const isWanted = () =>
      isFollowed &&
      still() &&
      state.getState().status === 'error' &&
      film.getState().analysisState !== 'cancelled';
    if (await outageEnds(isWanted, since)) await ensureContract();
  };

  const tryToBuild = async (still: StillCurrent): Promise<SongContract | null> => {
    const since = Date.now();
    state.setState({ status: 'building', error: '' });
    try {
      return await build(still);
    } catch (error) {
      if (!still()) return null;
      console.error('[veloran] section capacity map failed', error);
      const isRefused = isRefusal((error as Partial<ApiError>).status);
      state.setState({
        status: 'error',
        error: isRefused ? 'Adjust the songs' : 'Couldn’t complete the check. Try again.',
      });
      if (!isRefused) void goOnAfterOutage(still, since);
      return null;
    } finally {
      if (building?.still === still) building = null;
    }
  };

  const ensureContract = async (): Promise<SongContract | null> => {
    const { sections, preflightContract } = film.getState();
    const own = boardContract(film.getState());
    if (own) {
      if (own !== preflightContract) film.setState({ preflightContract: own });
      return own;
    }
    const fitted = refitContractToSections(preflightContract, sections);
    if (fitted && contractMatchesSections(fitted.contract, sections)) return preflightContract;
    if (!building?.still()) {
      const still = runs.begin();
      building = { still, contract: tryToBuild(still) };
    }
    return building.contract;
  };

  /** The cuts of the board were laid for these songs: a round or a step from their time is back. */
  const takeUp = (songs: Song[]): void => {
    const { boardEdits, review, songs: others } = film.getState();
    const sections = normalizeSections(sectionsForRound(boardEdits, []));
    const contract = contractForRound(boardEdits, review?.song_contract, sections);
    runs.drop();
    state.setState({ status: 'idle', error: '' });
    film.setState({
      ...{ songs, sections, capacityAllowance: null, preflightContract: contract },
      review: { ...review, song_contract: contract },
      boardPlanInput: planInputSignature(songs, sections),
    });
    analysis.restart(songs.filter((song) => others.some((other) => isSameFile(song, other))));
    bed.drop();
  };

  return {
    state,

    changeSections: (changed, { areProposed = false } = {}) => {
      runs.drop();
      const { sections: before, preflightContract } = film.getState();
      const sections = normalizeSections(changed);
      const own = boardContract({ ...film.getState(), sections });
      const fitted = own
        ? { sections, contract: own }
        : refitContractToSections(preflightContract, sections);
      film.setState({
        sections: fitted?.sections ?? sections,
        sectionsProposed: areProposed,
        preflightContract: fitted?.contract ?? null,
      });
      state.setState({
        status: fitted ? 'done' : 'idle',
        error: '',
        isResize: onlyBoundariesMoved(before, sections),
      });
    },

    ensureContract,
    syncSectionsToContract: createBoardSync({
      ...parts,
      askForCuts: ensureContract,
      isClosed: () => isClosed,
      begin: () => state.setState({ status: 'building', error: '' }),
      tell: (error) => state.setState({ status: error ? 'error' : 'done', error }),
    }),

    reset: () => {
      runs.drop();
      film.setState({
        capacityAllowance: null,
        preflightContract: boardContract(film.getState()),
      });
      state.setState({ status: 'idle', error: '', isResize: false });
    },

    follow: () => {
      noteRoundSongs(film);
      isFollowed = true;
      isClosed = false;
      const stopMixes = film.subscribe(({ review, songs }, { songs: left }) => {
        if (review && !haveSameBeats(songs, left)) parts.changes.amend(withMixOf(left));
      });
      const stopRounds = film.subscribe((now, before) => {
        const { boardEdits, songs, sections, review, boardPlanInput } = now;
        const { roundSlots, roundSections, roundContract, roundSongs } = boardEdits;
        const known = before.boardEdits;
        if (
          !roundSlots?.length ||
          (roundSlots === known.roundSlots &&
            roundSections === known.roundSections &&
            roundContract === known.roundContract)
        )
          return;
        const current = review?.song_contract;
        if (current && roundSongs && !isPlannedMusic(boardPlanInput, roundSongs)) {
          takeUp(roundSongs);
          if (boardEdits.activeRoundPath !== known.activeRoundPath) parts.onOwnSongs?.(songs);
          return;
        }
        // What was changed while a round was made stays, and is still to be fitted.
        const isChanged = wantsFitting(now);
        // Earlier versions did not keep the songs of a round: its shots get the cuts of those of today.
        if (current && isOfOtherMusic(boardEdits, current)) {
          const ofMusic = isChanged ? contractSections(current) : sections;
          const beforeFitting = boardEdits.beforeFitting ?? workspaceSnapshot(boardEdits);
          return film.setState((state) => ({
            boardEdits: { ...fitBoard(state, current, ofMusic), beforeFitting },
          }));
        }
        const ofRound = normalizeSections(sectionsForRound(boardEdits, sections));
        const shown = isChanged || deepEqual(ofRound, sections) ? sections : ofRound;
        if (shown !== sections) {
          runs.drop();
          state.setState({ status: 'idle', error: '' });
        }
        const contract = review && contractForRound(boardEdits, current, ofRound);
        film.setState({
          sections: shown,
          ...(contract && {
            review: { ...review, song_contract: contract },
            ...(!isChanged && { preflightContract: contract }),
            boardPlanInput: withPlannedSections(boardPlanInput, ofRound),
          }),
        });
      });
      return () => {
        isFollowed = false;
        isClosed = true;
        // What is asked for a film that was closed comes to nobody; after a sign-out it is refused.
        runs.drop();
        stopMixes();
        stopRounds();
      };
    },
  };
};

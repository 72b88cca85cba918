/*
 * Keeps the progress of a film's first round apart from the film itself, as a small state that
 * reports move along. A report of progress or a failure touches this state alone. Success also
 * marks the film's job as prepared, which ends the pending condition that is read from the film.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { FlowState } from '../../common/films/flow.ts';
import type { FilmStore } from './saving.ts';

export interface FirstRoundState {
  status: 'idle' | 'rendering' | 'done' | 'error';
  phase: string;
  pct: number;
  stage: string;
  error: string;
  /** A higher one lets the board try again. */
  attempt: number;
}

/** The first version of the film, which the board renders by itself. */
export interface FirstRound {
  state: StoreApi<FirstRoundState>;
  reset(): void;
  begin(): void;
  progress(report: { pct?: number; stage?: string; phase?: string }): void;
  settled(outcome: { boardIdentity: string | null; ok: boolean; error?: string }): void;
  retry(): void;
}

const BEFORE: FirstRoundState = {
  status: 'idle',
  phase: 'processing',
  pct: 0,
  stage: '',
  error: '',
  attempt: 0,
};

/** The review is there, its film is not. */
export const isFirstRoundPending = (film: FlowState): boolean =>
  film.review !== null &&
  film.cloudJobId !== null &&
  film.drafts.length === 0 &&
  film.initialRoundPreparedJobId !== film.cloudJobId;

export const createFirstRound = (film: FilmStore): FirstRound => {
  const state = createStore<FirstRoundState>(() => BEFORE);
  return {
    state,
    reset: () => state.setState(BEFORE),
    // Starts from the initial values, so the percentage of an earlier run cannot hold the new one
    // up.
    begin: () => state.setState({ ...BEFORE, status: 'rendering' }),

    // The percentage never falls and stays at 99 until the stage is 'Film ready': after 40, a
    // report of 30 still shows 40. The attempt is left as it was.
    progress: ({ pct = 0, stage = '', phase = 'render' }) =>
      state.setState((shown) => ({
        status: 'rendering',
        phase,
        stage,
        pct: Math.max(shown.pct, Math.min(pct || 0, stage === 'Film ready' ? 100 : 99)),
        error: '',
      })),

    settled: ({ boardIdentity, ok, error }) => {
      const { cloudJobId } = film.getState();
      // An outcome for another job than the film's present one changes nothing.
      if (boardIdentity !== cloudJobId) return;
      if (!ok) {
        state.setState({ status: 'error', error: error || 'Round 1 could not be rendered' });
        return;
      }
      // The film is marked before the status changes, so whoever hears of 'done' finds it no
      // longer pending.
      film.setState({ initialRoundPreparedJobId: cloudJobId, generateState: 'done' });
      state.setState({ status: 'done', pct: 100, error: '' });
    },

    // Counts on from the last attempt, while resetting or beginning sets it to 0.
    retry: () =>
      state.setState(({ attempt }) => ({
        ...BEFORE,
        status: 'rendering',
        attempt: attempt + 1,
      })),
  };
};

import type { StoreApi } from 'zustand/vanilla';
import type { FlowState } from '../../common/films/flow.ts';
import { type DerivedStore, deriveStore } from '../shared/derive-store.ts';
import { withChanges } from '../shared/keep-identity.ts';
import { type FirstRoundState, isFirstRoundPending } from './first-round.ts';
import type { FilmStore } from './saving.ts';

/** How far the footage's upload is. */
interface Sent {
  uploadedBytes: number;
  totalBytes: number;
  fileIndex: number;
  filesTotal: number;
}

export const NOTHING_SENT: Sent = {
  uploadedBytes: 0,
  totalBytes: 0,
  fileIndex: 0,
  filesTotal: 0,
};

/** How far a Generate is, from the footage's upload to the service's review. */
export interface RunProgress extends Sent {
  /** Generate was asked for and is not settled yet. */
  requested: boolean;
  phase: 'upload' | 'analysis';
  stage: string;
  pct: number;
  /** The one error text of the run; the Tag page shows it too. */
  error: string;
}

/** What is being made of a film, and how far that is. */
export interface Making extends Sent {
  /** The service's review, the first round from it, or another round; null: nothing at the moment. */
  what: 'review' | 'first round' | 'round' | null;
  phase: string;
  stage: string;
  pct: number;
  /** Whole percents while the footage goes up. */
  uploadProgress: number | null;
  /** Why the last attempt ended without a film. */
  error: string;
}

/** Until its first round is there, a film is made of the songs and clips that went up for it. */
export const isOnItsWay = (film: FlowState): boolean =>
  isFirstRoundPending(film) ||
  (!film.review && (film.generateState === 'running' || film.cloudJobId !== null));

const makingFirstRound = ({ status, attempt, stage, ...round }: FirstRoundState): Making => ({
  ...round,
  ...NOTHING_SENT,
  stage: stage || 'Preparing the film',
  what: status === 'error' ? null : 'first round',
  uploadProgress: null,
});

const makingReview = (run: Omit<RunProgress, 'requested'>): Making => {
  const isUploading = run.phase === 'upload' && run.totalBytes > 0 && run.pct < 100;
  return { ...run, what: 'review', uploadProgress: isUploading ? Math.round(run.pct) : null };
};

/** The board alone knows how far it is. */
const makingRound = (stage: string): Making => ({
  ...NOTHING_SENT,
  ...{ what: 'round', phase: 'render', stage, pct: 0, uploadProgress: null, error: '' },
});

const NOTHING = { what: null, uploadProgress: null };

interface Sources {
  film: FilmStore;
  run: StoreApi<RunProgress>;
  firstRound: StoreApi<FirstRoundState>;
  /** What is done for another round; null while none is built. */
  build: Pick<StoreApi<{ status: string | null }>, 'getState' | 'subscribe'>;
}

export type MakingStore = DerivedStore<Making>;

export const createMaking = ({ film, run, firstRound, build }: Sources): MakingStore => {
  const read = (): Making => {
    const state = film.getState();
    if (isFirstRoundPending(state)) return makingFirstRound(firstRound.getState());
    const { requested, ...progress } = run.getState();
    if (requested || state.generateState === 'running' || isOnItsWay(state))
      return makingReview(progress);
    const { status } = build.getState();
    return status === null ? { ...progress, ...NOTHING } : makingRound(status);
  };
  let last = read();
  return deriveStore([film, run, firstRound, build], () => {
    last = withChanges(last, read());
    return last;
  });
};

/** The film's songs, footage and sections are taken: nothing of them may change now. */
export const isGenerating = ({ what }: Making): boolean =>
  what === 'review' || what === 'first round';

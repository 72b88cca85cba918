import type { FlowState } from '../../../common/films/flow.ts';
import { isGenerating, type MakingStore } from '../../film/making.ts';
import { FLOW_STEPS, type FlowStepId, stepIndexOf, stepOf } from '../../film/model/steps.ts';
import type { FilmStore } from '../../film/saving.ts';
import { isMusicReady, type Music } from '../music/music.ts';
import type { CutMap } from '../sections/cut-map.ts';

const LAST = FLOW_STEPS.length - 1;
const FOOTAGE = stepIndexOf('footage');
const TAG = stepIndexOf('assign');

/** The first step that is not done yet; with a film on the board every step is open. */
export const furthestStep = (film: FlowState): number => {
  if (film.review) return LAST;
  const ready = [
    film.songs.length > 0,
    film.files.length > 0,
    film.sections.length > 0 && isMusicReady(film),
  ];
  const missing = ready.indexOf(false);
  return missing < 0 ? TAG : missing;
};

/** The step cannot be opened now; `busy`: a film is being made. */
export const isStepLocked = (film: FlowState, id: FlowStepId, busy: boolean): boolean => {
  const index = stepIndexOf(id);
  if (busy) return index !== LAST;
  return (
    index > furthestStep(film) || (index >= TAG && !isMusicReady(film) && film.review === null)
  );
};

/** Moves between the steps, as far as the film allows it. */
export interface Steps {
  /** As the rail's chips: a step that is locked stays where it is. */
  open(id: FlowStepId): void;
  /** Opens a step, or the last one before it that is not locked. */
  lead(id: FlowStepId): void;
  /** Shows a step whatever the rail says: for the film's own ways. */
  show(id: FlowStepId): void;
  /** A page's own "Continue"; it may be pressed again before the next page is drawn. */
  next(from: FlowStepId): void;
  back(): void;
  /** To where sections can be made shorter: the only one of a film is as long as its music. */
  shortenSections(): void;
  /** For what was still read when the Footage step was left for a later one. */
  scanLateFootage(): void;
}

interface Parts {
  film: FilmStore;
  music: Pick<Music, 'analyse' | 'buildBed'>;
  cutMap: Pick<CutMap, 'ensureContract'>;
  making: MakingStore;
  startScans: () => void;
  /** Back on the first step. */
  leave: () => void;
}

/** After the new step has been drawn, so that nothing waits for what begins with it. */
const afterPaint = (work: () => void): void => {
  requestAnimationFrame(() => setTimeout(work));
};

export const createSteps = (parts: Parts): Steps => {
  const { film, music, cutMap, making, startScans, leave } = parts;

  const show = (id: FlowStepId): void => film.setState({ stepIndex: stepIndexOf(id) });

  const isBusy = (): boolean => isGenerating(making.getState());

  const go = (id: FlowStepId): void => {
    const from = stepOf(film.getState());
    const isForward = stepIndexOf(id) > stepIndexOf(from);
    // Who went back to the song for a moment goes on from there.
    const isPastFootage = stepIndexOf(from) <= FOOTAGE && stepIndexOf(id) > FOOTAGE;
    if (from === 'song') music.buildBed().catch(() => {});
    show(id);
    afterPaint(() => {
      if (isPastFootage) startScans();
      const { review } = film.getState();
      const wantsCuts = id === 'assign' || (from === 'sections' && isForward);
      if (wantsCuts && (!review || isMusicReady(film.getState()))) void cutMap.ensureContract();
    });
  };

  const open = (id: FlowStepId): void => {
    const state = film.getState();
    if (id === stepOf(state) || isStepLocked(state, id, isBusy())) return;
    // Without its music a finished film can be looked at, but nothing of it can be fitted.
    if (isBusy() || (state.review && !isMusicReady(state))) show(id);
    else go(id);
  };

  return {
    open,
    lead: (id) => {
      const way = FLOW_STEPS.slice(0, stepIndexOf(id) + 1);
      const nearest = way.findLast((step) => !isStepLocked(film.getState(), step.id, isBusy()));
      // While a film is being made, only its own step is open.
      open(nearest?.id ?? 'grid');
    },
    show,
    shortenSections: () => show(film.getState().sections.length === 1 ? 'song' : 'sections'),
    scanLateFootage: () => {
      if (film.getState().stepIndex > FOOTAGE) startScans();
    },
    next: (from) => {
      const { stepIndex, analysisState } = film.getState();
      if (from !== stepOf(film.getState())) return;
      const next = FLOW_STEPS[Math.min(LAST, stepIndex + 1)];
      if (stepIndex === 0 && analysisState === 'error') void music.analyse();
      if (next) go(next.id);
    },
    back: () => {
      const { stepIndex } = film.getState();
      if (isBusy()) return;
      if (stepIndex === 0) return leave();
      film.setState({ stepIndex: stepIndex - 1 });
    },
  };
};

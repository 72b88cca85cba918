import type {
  BuiltDocumentary,
  DocumentaryPlan,
  SoundType,
} from '../../../common/films/documentary.ts';
import type { FlowState } from '../../../common/films/flow.ts';
import type { FilmSpeech } from '../../../common/films/made-of.ts';
import { activeRound } from './active-round.ts';

export const NO_SPEECH: FilmSpeech = {
  types: [],
  music: '',
  recorders: [],
  script: null,
  plan: null,
};

/** Of speeches that were made before there were any others. */
const FIRST_TYPE: SoundType = 'Interviews';

export const speechOfPlan = (plan: DocumentaryPlan): FilmSpeech => {
  const { types = [FIRST_TYPE], music, recorders = [] } = plan;
  return { types: types.slice(0, 1), music: music ?? '', recorders, script: null, plan };
};

/** Of a round whose edits do not tell. */
export const speechOfFilm = (built: BuiltDocumentary | null | undefined): FilmSpeech => {
  // What the board changed of it is no part of the script.
  const plan = built?.edit?.sourcePlan ?? built?.plan;
  return plan?.clips?.length ? speechOfPlan(plan) : NO_SPEECH;
};

type Board = Pick<FlowState, 'drafts' | 'boardEdits' | 'made'>;

/** What the film on the board was made with, whatever was chosen since. */
export const speechOfBoard = ({ drafts, boardEdits, made }: Board): FilmSpeech => {
  const round = activeRound(boardEdits, drafts);
  if (!round) return made?.speech ?? NO_SPEECH;
  return round.boardWorkspace?.roundSpeech ?? speechOfFilm(round.documentary);
};

/** The last plan with the sound files of now: those may have been chosen after the speech. */
export const writtenPlan = ({ plan, music, recorders }: FilmSpeech): DocumentaryPlan | null =>
  plan && { ...plan, music, recorders };

import { NO_BOARD_EDITS } from './board-edits.ts';
import type { FilmBoard, FlowState, StoredFlow } from './flow.ts';

/** What each member of a film's board begins as when another film is made. */
const BEGINNINGS: { [Member in keyof FilmBoard]-?: FlowState[Member] | undefined } = {
  review: null,
  cloudJobId: null,
  generateState: 'idle',
  drafts: [],
  roundAsked: null,
  initialRoundPreparedJobId: null,
  boardEdits: NO_BOARD_EDITS,
  // Until the next film brings its own, they tell of what the songs and clips were used for last.
  boardPlanInput: undefined,
  made: undefined,
};

const MEMBERS = Object.keys(BEGINNINGS) as (keyof FilmBoard)[];

/** For a film that another one is to be made of. */
export const NO_BOARD = Object.fromEntries(
  Object.entries(BEGINNINGS).filter(([, beginning]) => beginning !== undefined),
) as Partial<FilmBoard>;

/** A film's board, to be kept while another film is made. */
export const boardOf = <Film extends FlowState | StoredFlow>(
  film: Film,
): Pick<Film, keyof FilmBoard> =>
  Object.fromEntries(MEMBERS.map((name) => [name, film[name]])) as Pick<Film, keyof FilmBoard>;

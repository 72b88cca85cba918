import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { FlowState } from '../../../common/films/flow.ts';
import { deepEqual } from '../../shared/deep-equal.ts';
import { mapSame, withChanges } from '../../shared/keep-identity.ts';
import { activeRound } from './active-round.ts';
import { contractForRound } from './contract-fitting.ts';
import { planInputSignature } from './plan-signature.ts';
import { speechOfBoard } from './round-speech.ts';

/**
 * The board's edits with the cuts and the speech of its round: songs, sections and speech that were chosen
 * for another film may have laid others over them.
 */
const editsOfRounds = (film: FlowState): BoardEdits => {
  const { boardEdits, drafts } = film;
  const { roundWorkspaces, roundSlots, roundSongs } = boardEdits;
  const round = activeRound(boardEdits, drafts);
  if (!round) return boardEdits;
  const roundSpeech = speechOfBoard(film);
  const { boardWorkspace, moviePath } = round;
  if (!boardWorkspace?.roundSlots || deepEqual(boardWorkspace.roundSlots, roundSlots))
    // Other songs with the same beats lie over the same cuts.
    return { ...boardEdits, roundSpeech, roundSongs: boardWorkspace?.roundSongs ?? roundSongs };
  return { ...boardWorkspace, roundSpeech, activeRoundPath: moviePath, roundWorkspaces };
};

/**
 * A film that is brought back, by its row, by its round, or because the newer one was deleted: with all that
 * it was made of, and with nothing that was set up for another film since.
 */
export const asMade = (film: FlowState): FlowState => {
  const { made, review } = film;
  if (!made || !review) return film;
  const boardEdits = editsOfRounds(film);
  const { roundSongs: songs = made.songs, roundSections: sections = made.sections } = boardEdits;
  const contract = boardEdits.roundSlots
    ? contractForRound(boardEdits, review.song_contract, sections)
    : (review.song_contract ?? null);
  return {
    ...film,
    ...{ songs, sections, boardEdits },
    // What was heard of its songs may have gone with them: they are heard again by themselves.
    analysisState: 'idle',
    // Else the sections that another film remembers would come to those that had none.
    files: mapSame(made.files, (file) => withChanges(file, { tagTouched: true })),
    ...{ preflightContract: contract, capacityAllowance: null },
    review: contract ? { ...review, song_contract: contract } : review,
    boardPlanInput: planInputSignature(songs, sections),
  };
};

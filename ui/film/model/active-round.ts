import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { DraftRound } from '../../../common/films/rounds.ts';

/** The round that the board's edits go on from. */
export const activeRound = (
  { activeRoundPath }: BoardEdits,
  rounds: DraftRound[],
): DraftRound | undefined =>
  rounds.find(({ moviePath }) => moviePath === activeRoundPath) ?? rounds.at(-1);

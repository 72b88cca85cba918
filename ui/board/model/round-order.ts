import type { DraftRound } from '../../../common/films/rounds.ts';

/** New rounds first, and then those that the user put in order. */
export const dockRoundOrder = (rounds: DraftRound[], order: string[]): DraftRound[] =>
  rounds
    .toReversed()
    .map((round, index) => {
      const place = order.indexOf(round.moviePath);
      return { round, key: place < 0 ? index - rounds.length : place };
    })
    .sort((a, b) => a.key - b.key)
    .map(({ round }) => round);

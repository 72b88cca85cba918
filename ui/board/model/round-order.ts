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

export const movedTo = <Item>(items: Item[], from: number, to: number): Item[] => {
  const item = items[from];
  return item === undefined || from === to
    ? items
    : items.toSpliced(from, 1).toSpliced(to, 0, item);
};

import type { BoardChanges } from '../changes.ts';

/** Shots that were to be replaced stay in the film, and their marks go. */
export const keepMarkedShots = (
  { edit, changeRounds }: Pick<BoardChanges, 'edit' | 'changeRounds'>,
  names: string[],
): void => {
  if (names.length === 0) return;
  edit((edits) => ({
    ...edits,
    excluded: edits.excluded?.filter((name) => !names.includes(name)),
  }));
  changeRounds((rounds) => {
    const last = rounds.at(-1);
    if (!last?.flags?.length) return rounds;
    const flags = last.flags.filter((index) => !names.includes(last.picks[index]?.boardKey ?? ''));
    return rounds.with(-1, { ...last, flags });
  });
};

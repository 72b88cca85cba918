/** The same numbers in every run. */
export const createChance = (seed: number) => {
  let state = seed;
  // The unsigned shift keeps the state from 0 to 2 ** 32 - 1, so results stay below limit.
  const below = (limit: number): number => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((state / 2 ** 32) * limit);
  };
  return { below, of: <Item>(list: Item[]): Item => list[below(list.length)] as Item };
};

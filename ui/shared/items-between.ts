/** From one place of a list to another, both included, whichever comes first. */
export const itemsBetween = <Item>(items: Item[], one: number, other: number): Item[] =>
  items.slice(Math.min(one, other), Math.max(one, other) + 1);

/** The ids of such items, from those at the ends. */
export const idsBetween = (items: { id: number }[], one: number, other: number): Set<number> => {
  const placeOf = (id: number) => items.findIndex((item) => item.id === id);
  return new Set(itemsBetween(items, placeOf(one), placeOf(other)).map(({ id }) => id));
};

/** From one place of a list to another, both included, whichever comes first. */
export const itemsBetween = <Item>(items: Item[], one: number, other: number): Item[] =>
  items.slice(Math.min(one, other), Math.max(one, other) + 1);

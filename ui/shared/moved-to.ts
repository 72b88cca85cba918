/** The same list when the item stays where it is. */
export const movedTo = <Item>(items: Item[], from: number, to: number): Item[] => {
  const item = items[from];
  return item === undefined || from === to
    ? items
    : items.toSpliced(from, 1).toSpliced(to, 0, item);
};

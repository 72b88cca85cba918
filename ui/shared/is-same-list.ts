/** The same items in the same order. */
export const isSameList = <Item>(one: Item[], other: Item[] = []): boolean =>
  one.length === other.length && one.every((item, place) => item === other[place]);

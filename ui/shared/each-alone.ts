/** What cannot be worked out for one of many is missing there, and hides nothing of the others. */
export const eachAlone = <Item, Result>(
  items: readonly Item[],
  work: (item: Item) => Result[],
): Result[] =>
  items.flatMap((item) => {
    try {
      return work(item);
    } catch (error) {
      console.error('[list]', error);
      return [];
    }
  });

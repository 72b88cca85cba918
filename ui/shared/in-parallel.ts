/** Works on the items in order, `width` at a time; the first failure fails the whole. */
export const inParallel = async <Item>(
  items: Item[],
  width: number,
  work: (item: Item) => Promise<void>,
): Promise<void> => {
  const rest = items.values();
  const worker = async () => {
    for (const item of rest) await work(item);
  };
  await Promise.all(Array.from({ length: width }, worker));
};

/** Hands work to those who wait for it, until it is closed and empty. */
export interface WorkQueue<Item> {
  add(item: Item): void;
  close(): void;
  /** Undefined when nothing will come any more. */
  take(): Promise<Item | undefined>;
}

export const createWorkQueue = <Item>(): WorkQueue<Item> => {
  const ready: Item[] = [];
  const waiting: ((item: Item | undefined) => void)[] = [];
  let closed = false;
  return {
    add: (item) => {
      const taker = waiting.shift();
      if (taker) taker(item);
      else ready.push(item);
    },
    close: () => {
      closed = true;
      for (const taker of waiting.splice(0)) taker(undefined);
    },
    take: () => {
      if (ready.length > 0 || closed) return Promise.resolve(ready.shift());
      return new Promise((resolve) => waiting.push(resolve));
    },
  };
};

import type { FootageStore, FootageStoreMaker } from '../media/footage-store-context.ts';

const openList = <List>(initial: List): FootageStore<List> => {
  const listeners = new Set<() => void>();
  let list = initial;
  return {
    read: () => list,
    subscribe: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    write: (next) => {
      if (next === list) return;
      list = next;
      for (const listener of [...listeners]) listener();
    },
  };
};

/** Made by a page whose footage pools run side by side; each pool opens a list of its own in it. */
export const createFootageStore = (): FootageStoreMaker => ({ open: openList });

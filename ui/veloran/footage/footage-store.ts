import { createStore } from 'zustand/vanilla';
import type { FootageStore, FootageStoreMaker } from './footage-store-context.ts';

const openList = <List>(initial: List): FootageStore<List> => {
  const { getState, setState, subscribe } = createStore(() => initial);
  return { read: getState, subscribe, write: (list) => setState(list, true) };
};

/** Made by a page whose footage pools run side by side; each pool opens a list of its own in it. */
export const createFootageStore = (): FootageStoreMaker => ({ open: openList });

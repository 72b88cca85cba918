import { createContext } from 'react';

/** The list of one footage pool. */
export interface FootageStore<List> {
  read: () => List;
  subscribe: (listener: () => void) => () => void;
  /** Tells the listeners only when it is a different list. */
  write: (list: List) => void;
}

export interface FootageStoreMaker {
  open: <List>(files: List) => FootageStore<List>;
}

/** Provided by a page whose footage pools run side by side. */
export const FootageStoreContext = createContext<FootageStoreMaker | null>(null);

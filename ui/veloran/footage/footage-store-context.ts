import { createContext } from 'react';

/** One footage list, shared by the screens that show it. */
export interface FootageStore<List> {
  read: () => List;
  subscribe: (listener: () => void) => () => void;
  /** Tells the listeners only when it is a different list. */
  write: (list: List) => void;
}

export interface FootageStoreMaker {
  open: <List>(files: List) => FootageStore<List>;
}

/** Provided by a page whose footage screens share their lists; without it each keeps its own. */
export const FootageStoreContext = createContext<FootageStoreMaker | null>(null);

/** Lets a screen without a shared list subscribe all the same. */
export const emptyFootageStore: Pick<FootageStore<null>, 'read' | 'subscribe'> = {
  read: () => null,
  subscribe: () => () => {},
};

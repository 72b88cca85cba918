import { createStore } from 'zustand/vanilla';

/**
 * Files of open films in whose places others of their names lie, perhaps of another wedding: no page
 * shows, plays or reads those.
 */
export const replacedFiles = createStore<{ paths: ReadonlySet<string> }>(() => ({
  paths: new Set(),
}));

export const isReplaced = (path: string): boolean => replacedFiles.getState().paths.has(path);

export const noteReplaced = (paths: ReadonlySet<string>): void => {
  const { paths: known } = replacedFiles.getState();
  if (paths.size !== known.size || [...paths].some((path) => !known.has(path)))
    replacedFiles.setState({ paths });
};

/** Calls back with each file that is replaced, or itself again, until the returned function is called. */
export const followReplaced = (hear: (path: string) => void): (() => void) =>
  replacedFiles.subscribe(({ paths }, { paths: before }) => {
    for (const path of new Set([...paths, ...before]))
      if (paths.has(path) !== before.has(path)) hear(path);
  });

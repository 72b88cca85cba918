import type { StoreApi } from 'zustand/vanilla';
import { desktopBridge } from '../../bridge.ts';
import type { FilmStore } from '../../film/saving.ts';
import { allFilesOnline } from '../../media/files-online.ts';
import { offlineOf, watchFiles, withSizes } from '../../media/offline-files.ts';
import { createRuns } from '../../shared/latest-run.ts';
import type { FootageState } from './footage.ts';

const pathsOf = (film: FilmStore): string[] => film.getState().files.map(({ path }) => path);

/** In any order: new clips are put in theirs a moment after they come. */
const samePaths = (one: string[], other: string[]): boolean => {
  const known = new Set(one);
  return one.length === other.length && other.every((path) => known.has(path));
};

/** Drives come and go: what is known of the files is never older than a few seconds. */
export const createReach = (film: FilmStore, state: StoreApi<FootageState>) => {
  const runs = createRuns();

  const tell = (paths: string[], isOnline: boolean): void => {
    const reach = isOnline ? 'online' : 'offline';
    state.setState({ reach: paths.length > 0 ? reach : 'empty' });
  };

  /** Null when the list changed meanwhile. */
  const look = async (): Promise<boolean | null> => {
    const still = runs.begin();
    const { files } = film.getState();
    const paths = pathsOf(film);
    const isOnline = await allFilesOnline(files, desktopBridge()?.checkFilesExist);
    if (!samePaths(paths, pathsOf(film))) return null;
    if (still()) tell(paths, isOnline);
    return isOnline;
  };

  return {
    confirm: async ({ automatic = false } = {}): Promise<boolean> => {
      if (automatic && !state.getState().confirmed) return false;
      let isOnline = await look();
      // An unreadable clip may just have been left out: the others are still to be confirmed.
      while (isOnline === null) isOnline = await look();
      if (isOnline && !automatic) state.setState({ confirmed: true });
      return isOnline;
    },

    follow: (): (() => void) => {
      const watch = watchFiles(
        () => film.getState().files,
        (asked, found) => {
          if (samePaths(asked, pathsOf(film))) tell(asked, offlineOf(asked, found).length === 0);
          const { files } = film.getState();
          const known = withSizes(files, asked, found);
          if (known !== files) film.setState({ files: known });
        },
      );
      const stop = film.subscribe(({ files }, before) => {
        if (
          files === before.files ||
          samePaths(
            pathsOf(film),
            before.files.map(({ path }) => path),
          )
        )
          return;
        state.setState({ reach: 'checking' });
        watch.look();
      });
      return () => {
        runs.drop();
        stop();
        watch.stop();
      };
    },
  };
};

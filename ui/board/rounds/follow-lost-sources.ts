import { SOURCES_AWAY } from '../../../common/bridge/renders.ts';
import { type FirstRound, isFirstRoundPending } from '../../film/first-round.ts';
import type { FilmStore } from '../../film/saving.ts';
import { watchOfflineFiles } from '../../media/offline-files.ts';
import type { Build } from './build.ts';

interface Parts {
  film: FilmStore;
  firstRound: FirstRound;
  build: Build;
}

/** A film that could not be built without its drive is asked for again, or can be, once that is back. */
export const followLostSources = ({ film, firstRound, build }: Parts): (() => void) => {
  let stopWaiting: (() => void) | null = null;

  const goOn = (): void => {
    build.dismissError();
    // Any other round waits for its Generate.
    if (isFirstRoundPending(film.getState())) firstRound.retry();
  };

  const waitForSources = (): (() => void) => {
    let count = 0;
    const paths = () => film.getState().files.map(({ path }) => path);
    return watchOfflineFiles(paths, ({ size }) => {
      if (size < count) goOn();
      count = size;
    });
  };

  const look = (): void => {
    const isWaiting = build.state.getState().error?.message === SOURCES_AWAY;
    if (isWaiting === (stopWaiting !== null)) return;
    stopWaiting?.();
    stopWaiting = isWaiting ? waitForSources() : null;
  };

  const stop = build.state.subscribe(look);
  return () => {
    stop();
    stopWaiting?.();
  };
};

/*
 * Watches the build's error and sets the film going again once files it lacked are back. `look`
 * starts one wait for the files an error names, and another over the film's whole list while the
 * message is SOURCES_AWAY. Both lead to `goOn`.
 */
import { SOURCES_AWAY } from '../../../common/bridge/renders.ts';
import { type FirstRound, isFirstRoundPending } from '../../film/first-round.ts';
import { filmSources } from '../../film/model/film-sources.ts';
import type { FilmStore } from '../../film/saving.ts';
import { watchOfflineFiles } from '../../media/offline-files.ts';
import { whileAway } from '../../media/while-away.ts';
import type { Build } from './build.ts';
import type { BuildError } from './build-error.ts';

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
    return watchOfflineFiles(
      () => film.getState().files,
      ({ size }) => {
        // Fewer files offline than at the last report means some came back: 3 then 2 goes on, 2
        // then 3 only raises the count. From 0, a first report is no return.
        if (size < count) goOn();
        count = size;
      },
    );
  };

  let told: BuildError | null = null;

  const look = (): void => {
    const { error } = build.state.getState();
    if (error !== told && error?.files?.length)
      whileAway({
        of: film,
        files: filmSources(film.getState(), error.files),
        isTold: () => build.state.getState().error === error,
        takeBack: goOn,
      });
    told = error;
    const isWaiting = error?.message === SOURCES_AWAY;
    // Leaves a watch that already fits the error alone, so further state changes neither restart
    // it nor lose its count.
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

/*
 * Watches the film and the build together. While the film is on the grid step and the build has no
 * status, it asks the build to follow the music.
 */
import type { Build } from '../../board/rounds/build.ts';
import { planInputSignature } from '../../film/model/plan-signature.ts';
import { stepOf } from '../../film/model/steps.ts';
import type { FilmStore } from '../../film/saving.ts';

/** A film on screen follows its songs and sections; once for each change, as it may fail. */
export const fitShownFilm = (
  film: FilmStore,
  build: Pick<Build, 'state' | 'followMusic'>,
): (() => void) => {
  // The last plan asked for; a step other than the grid clears it, so coming back tries the same
  // plan again.
  let tried: string | null = null;
  const look = (): void => {
    const state = film.getState();
    if (stepOf(state) !== 'grid') tried = null;
    else if (build.state.getState().status === null) {
      const plan = planInputSignature(state.songs, state.sections);
      if (plan === tried) return;
      // Noted before the call: a store change during it runs look again, which must find this plan
      // tried.
      tried = plan;
      void build.followMusic();
    }
  };
  look();
  const stops = [film.subscribe(look), build.state.subscribe(look)];
  return () => {
    for (const stop of stops) stop();
  };
};

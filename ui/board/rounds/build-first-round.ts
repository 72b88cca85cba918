import { type FirstRound, isFirstRoundPending } from '../../film/first-round.ts';
import type { FilmStore } from '../../film/saving.ts';
import type { ShownFilm, ShownFilmStore } from '../shown-film.ts';
import type { Build, BuildOutcome } from './build.ts';
import { refusalOf } from './build-error.ts';

/** Builds the first round by itself as soon as there is a review. */

interface Parts {
  film: FilmStore;
  firstRound: FirstRound;
  shown: ShownFilmStore;
  build: Build;
}

const faultOf = ({ entries, extra, missing }: ShownFilm): string | null => {
  if (entries.length === 0) return 'The server returned no cuts for Round 1';
  if (extra.total > 0) return `Round 1 has ${extra.total} extra shots`;
  return missing.total > 0 ? `Round 1 is missing ${missing.total} shots` : null;
};

export const followFirstRound = ({ film, firstRound, shown, build }: Parts): (() => void) => {
  let tried: string | null = null;

  const make = async (job: string): Promise<BuildOutcome> => {
    const fault = faultOf(shown.getState());
    if (fault) return { ok: false, error: fault };
    if (!film.getState().songs[0]?.path)
      return { ok: false, error: 'The project music is unavailable' };
    return build.generate({ requestKey: `initial-round:${job}`, onProgress: firstRound.progress });
  };

  /** Its songs or sections were changed after a try that failed: shots are missing, or left over. */
  const wantsOtherShots = (): boolean => {
    const { boardEdits, chapterStorageId } = film.getState();
    // Nobody sees the board of a chapter.
    const canChoose = chapterStorageId === undefined && boardEdits.fixedSectionMap !== undefined;
    return canChoose && refusalOf(shown.getState()) !== null;
  };

  const look = (): void => {
    const state = film.getState();
    const { cloudJobId: job } = state;
    const attempt = `${job} ${firstRound.state.getState().attempt}`;
    if (!job || !isFirstRoundPending(state) || build.state.getState().status !== null) return;
    if (attempt === tried) return;
    tried = attempt;
    void make(job).then((outcome) => {
      // They can only be chosen on the board, which opens without a round then.
      const ok = outcome.ok || wantsOtherShots();
      firstRound.settled({ boardIdentity: job, ...outcome, ok });
    });
  };

  look();
  const stops = [
    film.subscribe(look),
    firstRound.state.subscribe(look),
    build.state.subscribe(look),
  ];
  return () => {
    for (const stop of stops) stop();
  };
};

import type { FilmSpeech } from '../../../common/films/made-of.ts';
import type { BoardChanges, BoardStep } from '../../board/changes.ts';
import { documentaryPlanSignature } from '../../documentary/model/plan.ts';
import { type ScriptStore, speechOf, withSpeechOf } from '../../documentary/stored-script.ts';
import { speechOfBoard } from '../../film/model/round-speech.ts';
import type { FilmStore } from '../../film/saving.ts';
import { deepEqual } from '../../shared/deep-equal.ts';

export interface FollowedSpeech {
  film: FilmStore;
  script: ScriptStore;
  /** Changes all that the board can be taken back to. */
  amend: BoardChanges['amend'];
  /** A round is shown that opens otherwise than the next film was to. */
  onOwnSpeech: (keepOther: () => void) => void;
}

const isSameSpeech = (one: FilmSpeech, other: FilmSpeech): boolean =>
  deepEqual({ ...one, isLeftOut: undefined }, { ...other, isLeftOut: undefined });

const openingOf = ({ plan, types }: FilmSpeech): string =>
  documentaryPlanSignature(plan, types.length > 0);

/**
 * The script is that of the round on the board: whoever goes back to another round, or takes a step back to
 * it, has its speech again, and what is chosen belongs to the round that is shown by then.
 */
export const followRoundSpeech = (parts: FollowedSpeech): (() => void) => {
  const { film, script, amend, onOwnSpeech } = parts;
  const speechNow = () => speechOf(script.state.getState());

  const note = (): void => {
    const { review, boardEdits } = film.getState();
    const speech = speechNow();
    const { activeRoundPath, roundSpeech } = boardEdits;
    if (!script.loaded.getState() || !review) return;
    if (roundSpeech && isSameSpeech(roundSpeech, speech)) return;
    amend((step: BoardStep) =>
      step.boardEdits.activeRoundPath === activeRoundPath
        ? { ...step, boardEdits: { ...step.boardEdits, roundSpeech: speech } }
        : step,
    );
  };

  const takeUp = (isOtherRound: boolean): void => {
    const { boardEdits } = film.getState();
    // Earlier versions did not keep it with a round's edits.
    const { roundSpeech = speechOfBoard(film.getState()) } = boardEdits;
    const other = speechNow();
    if (isSameSpeech(roundSpeech, other)) return;
    script.change(withSpeechOf(roundSpeech));
    script.steps.clear();
    if (isOtherRound && openingOf(roundSpeech) !== openingOf(other))
      onOwnSpeech(() => script.change(withSpeechOf(other)));
  };

  note();
  const stops = [
    script.loaded.subscribe(note),
    script.state.subscribe(note),
    film.subscribe(({ review, boardEdits: now }, { boardEdits: before }) => {
      if (!review) return;
      const isOtherRound = ![before.activeRoundPath, undefined].includes(now.activeRoundPath);
      if (isOtherRound || (now.roundSpeech && now.roundSpeech !== before.roundSpeech))
        takeUp(isOtherRound);
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
};

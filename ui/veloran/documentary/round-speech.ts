import type { FlowState } from '../../../common/films/flow.ts';
import type { FilmSpeech } from '../../../common/films/made-of.ts';
import { shownDocumentary } from '../../board/model/shown-documentary.ts';
import { documentaryPlanSignature } from '../../documentary/model/plan.ts';
import { type ScriptStore, speechOf, withSpeechOf } from '../../documentary/stored-script.ts';
import { activeRound } from '../../film/model/active-round.ts';
import { speechOfBoard } from '../../film/model/round-speech.ts';
import type { FilmStore } from '../../film/saving.ts';
import { deepEqual } from '../../shared/deep-equal.ts';

export interface FollowedSpeech {
  film: FilmStore;
  script: ScriptStore;
  /** A round is shown that opens otherwise than the next film was to. */
  onOwnSpeech: (own: { isNone: boolean; keepOther: () => void }) => void;
}

const isSameSpeech = (one: FilmSpeech, other: FilmSpeech): boolean =>
  deepEqual({ ...one, isLeftOut: undefined }, { ...other, isLeftOut: undefined });

const openingOf = ({ plan, types }: FilmSpeech): string =>
  documentaryPlanSignature(plan, types.length > 0);

/** With the edits that it was last given whole: a round that is reset gets others. */
const shownRound = ({ boardEdits, drafts }: FlowState) => {
  const path = activeRound(boardEdits, drafts)?.moviePath;
  return { path, edits: path && boardEdits.roundWorkspaces?.[path] };
};

/**
 * The script is that of the round on the board: whoever goes back to another round, or takes a step back to
 * it, has its speech again, and what is chosen belongs to the round that is shown by then.
 */
export const followRoundSpeech = ({ film, script, onOwnSpeech }: FollowedSpeech): (() => void) => {
  const speechNow = () => speechOf(script.state.getState());

  /** Steps that are taken back on the board leave the script as it is. */
  const note = (): void => {
    const { review, boardEdits } = film.getState();
    const speech = speechNow();
    const { roundSpeech } = boardEdits;
    if (!script.loaded.getState() || !review) return;
    if (roundSpeech && isSameSpeech(roundSpeech, speech)) return;
    film.setState({ boardEdits: { ...boardEdits, roundSpeech: speech } });
  };

  const takeUp = (before: FlowState): void => {
    const { boardEdits } = film.getState();
    // Earlier versions did not keep it with a round's edits.
    const { roundSpeech = speechOfBoard(film.getState()) } = boardEdits;
    const other = speechNow();
    if (isSameSpeech(roundSpeech, other)) return;
    script.change(withSpeechOf(roundSpeech));
    script.steps.clear();
    if (openingOf(roundSpeech) !== openingOf(other))
      onOwnSpeech({
        isNone: roundSpeech.types.length === 0,
        keepOther: () => {
          script.change(withSpeechOf(other));
          // With what the board had changed of it: words that were taken out there stay out.
          const documentaryEdit = shownDocumentary(before.boardEdits, before.drafts);
          const { boardEdits } = film.getState();
          if (documentaryEdit) film.setState({ boardEdits: { ...boardEdits, documentaryEdit } });
        },
      });
  };

  // Who hears of another round first may change its edits: that is told here before the round itself.
  let last = film.getState();

  note();
  const stops = [
    script.loaded.subscribe(note),
    script.state.subscribe(note),
    film.subscribe(() => {
      const [now, before] = [film.getState(), last];
      last = now;
      if (now.boardEdits === before.boardEdits) return;
      const [round, left] = [shownRound(now), shownRound(before)];
      const isRestored = round.edits !== left.edits && now.drafts === before.drafts;
      // The board of a film that is made anew has no round yet.
      if (!round.path || (round.path === left.path && !isRestored)) note();
      else takeUp(before);
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
};

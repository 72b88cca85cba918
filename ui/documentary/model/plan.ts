/*
 * Finds the script that a film stands on and turns a script into a text for comparison. The latest
 * draft whose plan has clips wins, then the board's source plan, then null.
 */
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { DocumentaryPlan } from '../../../common/films/documentary.ts';
import type { DraftRound } from '../../../common/films/rounds.ts';

export interface FilmRounds {
  drafts: DraftRound[];
  boardEdits?: BoardEdits;
}

/** The script that a film was last rendered with. */
export const documentaryPlanFromRounds = ({
  drafts,
  boardEdits,
}: FilmRounds): DocumentaryPlan | null =>
  drafts.map(({ documentary }) => documentary?.plan).findLast((plan) => plan?.clips?.length) ??
  boardEdits?.documentaryEdit?.sourcePlan ??
  null;

/** Equal texts: the next film would open with the same speeches. */
export const documentaryPlanSignature = (
  plan: DocumentaryPlan | null | undefined,
  enabled = true,
): string => {
  // Disabled, missing and empty scripts all count as equal. Otherwise the order of types and clips
  // matters, but a clip's own start and end do not.
  if (!enabled || !plan?.clips?.length) return 'null';
  const { types = [], music = null, recorders = [], clips } = plan;
  return JSON.stringify({
    types,
    music,
    recorders,
    clips: clips.map(({ id, path, audioPath, text, ranges }) => ({
      ...{ id, path, audioPath, text, ranges },
    })),
  });
};

import { type BoardEdits, NO_BOARD_EDITS } from '../../../common/films/board-edits.ts';
import type { FlowState } from '../../../common/films/flow.ts';
import type { DraftRound } from '../../../common/films/rounds.ts';
import { workspaceSnapshot } from '../../../common/films/workspace-snapshot.ts';
import type { BoardSurroundings } from '../model/board-pieces.ts';
import { restoreRoundWorkspace } from '../model/round-workspaces.ts';
import { haveSameFilm } from '../model/storage/chosen.ts';
import { keepClips } from './keep-clips.ts';

/**
 * The proposal with the cuts that the sections have by now: it may have been made for longer ones,
 * and what they have no room for goes to Storage. No round was made of these edits.
 */
const proposalOf = (edits: BoardEdits): BoardEdits => {
  const { brollClips, brollSession } = edits;
  const { roundSlots, roundSections, roundContract, roundSongs, roundSpeech } = edits;
  const { fixedSectionMap, resizeBaseSlots } = edits;
  return {
    ...{ ...NO_BOARD_EDITS, brollClips, brollSession, roundSpeech },
    ...(roundSlots && {
      ...{ activeRoundPath: '', roundSlots, roundSections, roundContract, roundSongs },
    }),
    ...(resizeBaseSlots && { fixedSectionMap, resizeBaseSlots, resizeFromSlots: resizeBaseSlots }),
  };
};

/** Takes back all that was changed since the round was made, or since the proposal. */
export const resetBoard =
  (board: BoardSurroundings, round: DraftRound | undefined) =>
  (edits: BoardEdits): BoardEdits => {
    if (!round) return keepClips(board, edits, proposalOf(edits));
    const restored = restoreRoundWorkspace(edits, round, board.review);
    if (restored === edits) return edits;
    const kept = keepClips(board, edits, restored);
    return {
      ...kept,
      roundWorkspaces: { ...kept.roundWorkspaces, [round.moviePath]: workspaceSnapshot(kept) },
    };
  };

/** Whether the film is another one than its round, or than the proposal. */
export const isChanged = (
  { boardEdits, review }: Pick<FlowState, 'boardEdits' | 'review'>,
  round: DraftRound | undefined,
): boolean => {
  if (round) {
    const made = restoreRoundWorkspace(boardEdits, round, review);
    return !haveSameFilm(workspaceSnapshot(boardEdits), workspaceSnapshot(made));
  }
  const { excluded, added, removed, rejected, order, moved, substitutions } = boardEdits;
  const lists = [excluded, added, removed, rejected, order, moved, substitutions];
  return lists.some((list) => Object.keys(list ?? {}).length > 0);
};

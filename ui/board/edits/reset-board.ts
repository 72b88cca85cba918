import { type BoardEdits, NO_BOARD_EDITS } from '../../../common/films/board-edits.ts';
import type { FlowState } from '../../../common/films/flow.ts';
import type { DraftRound } from '../../../common/films/rounds.ts';
import { workspaceSnapshot } from '../../../common/films/workspace-snapshot.ts';
import { type BoardSurroundings, readPieces } from '../model/board-pieces.ts';
import { restoreRoundWorkspace } from '../model/round-workspaces.ts';
import { haveSameFilm } from '../model/storage/chosen.ts';
import { storageClipId } from '../model/storage/clip.ts';
import { brollReturnSection, EMPTY_BROLL_SESSION } from '../model/storage/session.ts';
import { bySource, sectionsByPath } from '../model/storage/source-order.ts';

/** What lay on the board and has no place on it any more goes to Storage. */
const keepClips = (board: BoardSurroundings, before: BoardEdits, after: BoardEdits): BoardEdits => {
  const clipsOf = (edits: BoardEdits) =>
    [...readPieces(board, edits).values()].flat().flatMap(({ clip }) => clip ?? []);
  const here = new Set(clipsOf(after).map(storageClipId));
  const session = after.brollSession ?? EMPTY_BROLL_SESSION;
  const homes = sectionsByPath(board.clusters);
  const lost = clipsOf(before)
    .filter((clip) => !here.has(storageClipId(clip)))
    .map((clip) => ({
      ...clip,
      sectionId: brollReturnSection(session, clip, homes.get(clip.file)),
    }));
  if (lost.length === 0) return after;
  const batch = [...session.batch, ...lost].sort(bySource(board.files));
  return { ...after, brollSession: { ...session, batch, picked: [] } };
};

/**
 * The proposal with the cuts that the sections have by now: it may have been made for longer ones,
 * and what they have no room for goes to Storage. No round was made of these edits.
 */
const proposalOf = (edits: BoardEdits): BoardEdits => {
  const { brollClips, brollSession } = edits;
  const { roundSlots, roundSections, roundContract, roundSongs } = edits;
  const { fixedSectionMap, resizeBaseSlots } = edits;
  return {
    ...{ ...NO_BOARD_EDITS, brollClips, brollSession },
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

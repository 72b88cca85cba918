import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { BoardAddress, BoardSurroundings } from '../model/board-pieces.ts';
import { transferClips } from './transfer-clips.ts';

/** Each clip to its own section there, to its place in the footage. */
export const sendToStorage = (
  board: BoardSurroundings,
  items: BoardAddress[],
): ((edits: BoardEdits) => BoardEdits) =>
  transferClips(board, items, {
    kind: 'storage',
    restorePosition: true,
    restoreOrigins: true,
    sourceOrder: true,
  });

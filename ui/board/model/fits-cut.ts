import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { BoardSurroundings, Piece } from './board-pieces.ts';
import { filesByPath } from './board-source.ts';
import { fillsCut } from './shot-timing.ts';
import { storageClipToRow } from './storage/clip.ts';

/** Tells the shots and clips that last as long as a cut of so many seconds. */
export const fitsCut = (board: BoardSurroundings, edits: BoardEdits, duration: number) => {
  const source = { ...board, edits };
  const files = filesByPath(board.files);
  return ({ row, clip, sectionId }: Piece): boolean => {
    const file = files.get(clip?.file ?? '');
    const rawRow = row ?? (clip && file && storageClipToRow(clip, { file, sectionId, rank: 0 }));
    return (
      !rawRow || fillsCut(source, { rawRow, duration, renderStart: Number(rawRow.start) || 0 })
    );
  };
};

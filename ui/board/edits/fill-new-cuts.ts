import type { BoardEdits } from '../../../common/films/board-edits.ts';
import {
  type BoardSurroundings,
  countFilm,
  FILM,
  type Piece,
  readPieces,
  STORAGE,
  writePieces,
} from '../model/board-pieces.ts';
import { proposalRows } from '../model/board-rows.ts';
import { fileOfRow } from '../model/board-source.ts';
import { fitsCut } from '../model/fits-cut.ts';
import { movePieces } from '../model/move-pieces.ts';
import { bySource } from '../model/storage/source-order.ts';

/** How often the film shows each file; one that was proposed for it, and taken out, counts too. */
const countUses = (board: BoardSurroundings, edits: BoardEdits): Map<string, number> => {
  const shown = (readPieces(board, edits).get(FILM) ?? []).map(({ clip }) => clip?.file);
  const proposed = proposalRows(board.review).map((row) => fileOfRow(board.files, row)?.path);
  const uses = new Map<string, number>();
  for (const path of [...shown, ...proposed]) if (path) uses.set(path, (uses.get(path) ?? 0) + 1);
  return uses;
};

/** What the film shows least of comes first, and of that the best. */
const chooseClips = (stored: Piece[], count: number, uses: Map<string, number>): Piece[] => {
  const left = new Set(stored);
  const usesOf = ({ clip }: Piece) => uses.get(clip?.file ?? '') ?? 0;
  const scoreOf = ({ clip }: Piece) => clip?.score ?? 0;
  return Array.from({ length: Math.min(count, stored.length) }, () => {
    const next = [...left].reduce((best, other) =>
      (usesOf(other) - usesOf(best) || scoreOf(best) - scoreOf(other)) < 0 ? other : best,
    );
    left.delete(next);
    uses.set(next.clip?.file ?? '', usesOf(next) + 1);
    return next;
  });
};

/** Longer music has more cuts than the film has shots: the section's clips in Storage fill them. */
export const fillNewCuts =
  (board: BoardSurroundings) =>
  (edits: BoardEdits): BoardEdits => {
    const { hasNewCuts, ...filled } = edits;
    if (!hasNewCuts) return edits;
    const { slots, missing } = countFilm(board, edits);
    const uses = countUses(board, edits);
    const compare = bySource(board.files);
    return missing.sections.reduce((latest: BoardEdits, { sectionId, count }) => {
      const cuts = slots.get(sectionId)?.slice(-count) ?? [];
      const fits = fitsCut(board, latest, Math.max(...cuts.map(({ start, end }) => end - start)));
      const pieces = readPieces(board, latest);
      const stored = (pieces.get(STORAGE) ?? []).filter(
        (piece) => piece.sectionId === sectionId && fits(piece),
      );
      const chosen = chooseClips(stored, count, uses).toSorted((one, other) =>
        one.clip && other.clip ? compare(one.clip, other.clip) : 0,
      );
      const moved = movePieces(board, latest, pieces, {
        from: chosen.map(({ id }) => ({ kind: 'storage', id })),
        to: { kind: 'film', sectionId },
      });
      return (moved && writePieces(board, latest, moved)) ?? latest;
    }, filled);
  };

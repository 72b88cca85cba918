/*
 * Exchanges a film shot with a reserve of its section, each taking the other's index in its list.
 * The changed lists go through writePieces, and an exchange that is not possible returns the edits
 * it was given.
 */
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import {
  type BoardSurroundings,
  FILM,
  readPieces,
  reservesOf,
  writePieces,
} from '../model/board-pieces.ts';
import { boardRowKey, rankOf } from '../model/board-rows.ts';
import { replacementRanks } from '../model/storage/fill.ts';

/** A reserve takes the place of a shot, which takes its place among the reserves. */
export const replaceBoardShot =
  (board: BoardSurroundings, name: string, reserveRank: number) =>
  (edits: BoardEdits): BoardEdits => {
    const pieces = readPieces(board, edits);
    const film = pieces.get(FILM) ?? [];
    const [shot, ...twins] = film.filter(({ id }) => id === name);
    const reserves = pieces.get(reservesOf(shot?.sectionId ?? '')) ?? [];
    const reserve = reserves.find(({ id }) => id === String(reserveRank));
    // If several shots share the name, it is not clear which one is meant, so none is replaced.
    if (!shot?.row || twins.length > 0 || !reserve?.row) return edits;
    const key = boardRowKey(reserve.row);
    // The reserve will carry this key as its id in the film, where a second shot with the same id
    // could not be told apart.
    if (film.some(({ id }) => id === key)) return edits;

    const { sectionId, primaryRank, row } = shot;
    // As one of the review's alternatives it would not be shown among the reserves.
    const isHidden = shot.clip !== null && replacementRanks(board.review).has(rankOf(row));
    // Section and primaryRank belong to the place and pass to the newcomer.
    const shown = { ...reserve, id: key, sectionId, primaryRank };
    const kept = { ...shot, excluded: false, row: isHidden ? undefined : row };
    const next = new Map(pieces)
      .set(
        FILM,
        film.map((piece) => (piece === shot ? shown : piece)),
      )
      .set(
        reservesOf(sectionId),
        reserves.map((piece) => (piece === reserve ? kept : piece)),
      );
    return writePieces(board, edits, next) ?? edits;
  };

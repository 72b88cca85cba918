/*
 * Moves one piece from its own list into the film, as a function from edits to edits. The lists
 * are read as a map, changed in a copy and written back together, so that the piece is never in
 * both. When nothing can be moved, the same edits object is returned.
 */
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import {
  type BoardAddress,
  type BoardSurroundings,
  FILM,
  listOf,
  readPieces,
  roomIn,
  writePieces,
} from '../model/board-pieces.ts';
import { boardRowKey } from '../model/board-rows.ts';

/** A reserve or a clip goes to the end of its section, where that misses a shot. */
export const addToFilm =
  (board: BoardSurroundings, item: BoardAddress) =>
  (edits: BoardEdits): BoardEdits => {
    const pieces = readPieces(board, edits);
    const film = pieces.get(FILM) ?? [];
    const list = pieces.get(listOf(item)) ?? [];
    const piece = list.find(({ id }) => id === item.id);
    const sectionId = piece?.sectionId || item.sectionId;
    if (!piece || !sectionId || roomIn(board, edits, sectionId) === 0) return edits;
    // In the film a piece with a row goes by the row's key, so the search for a duplicate has to
    // use that key.
    const id = piece.row ? boardRowKey(piece.row) : piece.id;
    if (film.some((shot) => shot.id === id)) return edits;
    // With shots of sections a, a, b, a piece for a goes in at index 2; one for a section without
    // shots goes to the end.
    const last = film.findLastIndex((shot) => shot.sectionId === sectionId);
    const added = { ...piece, id, sectionId, primaryRank: null };
    const next = new Map(pieces)
      .set(
        listOf(item),
        list.filter((other) => other !== piece),
      )
      .set(FILM, film.toSpliced(last < 0 ? film.length : last + 1, 0, added));
    return writePieces(board, edits, next) ?? edits;
  };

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

/** So many clips that were filmed one after the other often show the same. */
const SAME_SCENE = 3;

interface Footage {
  /** Of each file, by its path: as it was filmed. */
  places: Map<string | undefined, number>;
  /** The places of what the film shows, and of what was proposed for it and taken out. */
  shown: number[];
}

const readFootage = (board: BoardSurroundings, edits: BoardEdits): Footage => {
  const places = new Map([...board.files.values()].map(({ path }, place) => [path, place]));
  const film = (readPieces(board, edits).get(FILM) ?? []).map(({ clip }) => clip?.file);
  const proposed = proposalRows(board.review).map((row) => fileOfRow(board.files, row)?.path);
  const shown = [...film, ...proposed].flatMap((path) => places.get(path ?? '') ?? []);
  return { places, shown };
};

/** What is least like the rest of the film comes first, and of that the best. */
const chooseClips = (stored: Piece[], count: number, { places, shown }: Footage): Piece[] => {
  let left = stored.map((piece) => ({
    piece,
    place: places.get(piece.clip?.file) ?? -1,
    score: piece.clip?.score ?? 0,
  }));
  const chosen: Piece[] = [];
  while (left.length > 0 && chosen.length < count) {
    const likeOf = (place: number) =>
      shown.filter((other) => Math.abs(other - place) <= SAME_SCENE).length;
    const [next] = left
      .map((clip) => ({ ...clip, like: likeOf(clip.place) }))
      .toSorted((one, other) => one.like - other.like || other.score - one.score);
    if (!next) break;
    chosen.push(next.piece);
    shown.push(next.place);
    left = left.filter(({ piece }) => piece !== next.piece);
  }
  return chosen;
};

/** A section that grew has more cuts than shots: its clips in Storage fill them. */
export const fillNewCuts =
  (board: BoardSurroundings) =>
  (edits: BoardEdits): BoardEdits => {
    const { hasNewCuts, ...filled } = edits;
    if (!hasNewCuts) return edits;
    const { slots, missing } = countFilm(board, edits);
    const footage = readFootage(board, edits);
    const compare = bySource(board.files);
    return missing.sections.reduce((latest: BoardEdits, { sectionId, count }) => {
      const cuts = slots.get(sectionId)?.slice(-count) ?? [];
      const fits = fitsCut(board, latest, Math.max(...cuts.map(({ start, end }) => end - start)));
      const pieces = readPieces(board, latest);
      const stored = (pieces.get(STORAGE) ?? []).filter(
        (piece) => piece.sectionId === sectionId && fits(piece),
      );
      const chosen = chooseClips(stored, count, footage).toSorted((one, other) =>
        one.clip && other.clip ? compare(one.clip, other.clip) : 0,
      );
      const moved = movePieces(board, latest, pieces, {
        from: chosen.map(({ id }) => ({ kind: 'storage', id })),
        to: { kind: 'film', sectionId },
      });
      return (moved && writePieces(board, latest, moved)) ?? latest;
    }, filled);
  };

import type { BoardEdits } from '../../../common/films/board-edits.ts';
import {
  type BoardPieces,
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

interface Candidate {
  piece: Piece;
  place: number;
  score: number;
  /** So many shots of the film are of the same scene. */
  like: number;
}

const isBetter = (one: Candidate, other: Candidate): boolean =>
  one.like === other.like ? one.score > other.score : one.like < other.like;

/** What is least like the rest of the film comes first, and of that the best. */
const chooseClips = (stored: Piece[], count: number, { places, shown }: Footage): Piece[] => {
  const isSameScene = (one: number, other: number) => Math.abs(one - other) <= SAME_SCENE;
  const left = new Set(
    stored.map((piece): Candidate => {
      const place = places.get(piece.clip?.file) ?? -1;
      const like = shown.filter((other) => isSameScene(other, place)).length;
      return { piece, place, score: piece.clip?.score ?? 0, like };
    }),
  );
  const chosen: Piece[] = [];
  while (left.size > 0 && chosen.length < count) {
    // Thousands lie there: to sort them for each shot would hold up the page.
    const next = [...left].reduce((best, clip) => (isBetter(clip, best) ? clip : best));
    left.delete(next);
    chosen.push(next.piece);
    shown.push(next.place);
    for (const clip of left) if (isSameScene(clip.place, next.place)) clip.like += 1;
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
    const before = readPieces(board, filled);
    const pieces = missing.sections.reduce((latest: BoardPieces, { sectionId, count }) => {
      const cuts = slots.get(sectionId)?.slice(-count) ?? [];
      const fits = fitsCut(board, filled, Math.max(...cuts.map(({ start, end }) => end - start)));
      // Clips whose file was taken out of the footage stay in Storage, and can be no shots.
      const stored = (latest.get(STORAGE) ?? []).filter(
        (piece) =>
          piece.sectionId === sectionId && footage.places.has(piece.clip?.file) && fits(piece),
      );
      const chosen = chooseClips(stored, count, footage).toSorted((one, other) =>
        one.clip && other.clip ? compare(one.clip, other.clip) : 0,
      );
      const moved = movePieces(board, filled, latest, {
        from: chosen.map(({ id }) => ({ kind: 'storage', id })),
        to: { kind: 'film', sectionId },
      });
      return moved ?? latest;
    }, before);
    return (pieces !== before && writePieces(board, filled, pieces)) || filled;
  };

import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { StorageClip } from '../../../common/films/review.ts';
import {
  type BoardAddress,
  type BoardPieces,
  type BoardSurroundings,
  FILM,
  listOf,
  type Piece,
  STORAGE,
} from './board-pieces.ts';
import { storageClipId } from './storage/clip.ts';
import { brollReturnSection, EMPTY_BROLL_SESSION, storageReturnOrder } from './storage/session.ts';
import { bySource, sectionsByPath } from './storage/source-order.ts';

/** Where clips go: onto an element, next to one, or to the end of a section. */
export interface TransferTarget extends Omit<BoardAddress, 'id'> {
  /** Trades places with this one. */
  id?: string;
  beforeId?: string;
  afterId?: string;
  /** Into Storage: each clip to the place that it had there. */
  restorePosition?: boolean;
  /** ... or, instead, to its place in the footage. */
  sourceOrder?: boolean;
  /** Into Storage: each clip to its own section. */
  restoreOrigins?: boolean;
}

type Movable = Piece & { clip: StorageClip };

const isMovable = (piece: Piece | undefined): piece is Movable => Boolean(piece?.clip);

/** Nothing is done with what cannot be told from others. */
const only = (list: Piece[], id: string): Piece | undefined => {
  const found = list.filter((piece) => piece.id === id);
  return found.length === 1 ? found[0] : undefined;
};

/** As many neighbours of a section as are brought, the one that was hit among them. */
const neighbours = (section: Piece[], hit: Piece, count: number): Piece[] => {
  if (section.length < count) return [];
  const first = Math.min(section.indexOf(hit), section.length - count);
  return section.slice(first, first + count);
};

/** In another list a piece is a new shot; a shot of the film stands for no other one there. */
const arriving = (piece: Movable, from: string, to: string, sectionId: string): Piece => ({
  ...piece,
  sectionId,
  clip: { ...piece.clip, sectionId },
  ...(from !== to && {
    id: storageClipId(piece.clip),
    row: undefined,
    excluded: false,
    primaryRank: to === FILM ? null : piece.primaryRank,
  }),
});

const afterSection = (list: Piece[], sectionId: string): number => {
  const last = list.findLastIndex((piece) => piece.sectionId === sectionId);
  return last < 0 ? list.length : last + 1;
};

/** Where clips lay in Storage, or where they would lie if nobody had moved anything. */
const createRestoring = (
  { files }: BoardSurroundings,
  { brollSession = EMPTY_BROLL_SESSION }: BoardEdits,
  { sourceOrder }: TransferTarget,
) => {
  const orders = sourceOrder ? {} : storageReturnOrder(brollSession);
  const compare = bySource(files);
  return (batch: Piece[], { id, sectionId, clip }: Piece): number => {
    const order = orders[sectionId] ?? [];
    const place = order.indexOf(id);
    const isLater = (other: Piece): boolean =>
      place >= 0
        ? order.indexOf(other.id) > place
        : Boolean(clip && other.clip && compare(other.clip, clip) > 0);
    const next = batch.findIndex((other) => other.sectionId === sectionId && isLater(other));
    return next < 0 ? afterSection(batch, sectionId) : next;
  };
};

interface Source {
  list: string;
  piece: Movable;
}

/** Null when one of them is not there, or comes twice. */
const findSources = (pieces: BoardPieces, from: BoardAddress[]): Source[] | null => {
  const sources = from.flatMap((address): Source[] => {
    const list = listOf(address);
    const piece = only(pieces.get(list) ?? [], address.id);
    return isMovable(piece) ? [{ list, piece }] : [];
  });
  const isWhole = new Set(sources.map(({ piece }) => piece)).size === from.length;
  return isWhole && from.length > 0 ? sources : null;
};

interface Place {
  section: string;
  /** What the clips go next to; null for the section's end. */
  anchor: Piece | null;
  /** What changes places with them instead. */
  targets: Piece[];
}

const findPlace = (list: Piece[], to: TransferTarget, moved: Movable[]): Place | null => {
  const anchorId = to.id ?? to.beforeId ?? to.afterId;
  const anchor = anchorId === undefined ? null : only(list, anchorId);
  const section = anchor?.sectionId || to.sectionId || moved[0]?.sectionId;
  if (anchor === undefined || !section) return null;
  if (anchor && to.sectionId && anchor.sectionId !== to.sectionId) return null;
  const own = list.filter(({ sectionId }) => sectionId === section);
  const targets = anchor && to.id ? neighbours(own, anchor, moved.length) : [];
  return { section, anchor, targets };
};

/** No clip may come to lie twice, or change places with itself. */
const isAllowed = (
  pieces: BoardPieces,
  list: string,
  moved: Movable[],
  { anchor, targets }: Place,
): boolean => {
  // A shot whose source is gone gives way to another, and can lie nowhere else.
  if (list !== FILM && !targets.every(isMovable)) return false;
  const isMoved = (piece: Piece) => moved.some((other) => other === piece);
  if (targets.some((piece) => piece.excluded || isMoved(piece))) return false;
  if (targets.length === 0 && anchor && isMoved(anchor)) return false;
  const ids = [...pieces.values()].flat().flatMap(({ clip }) => (clip ? storageClipId(clip) : []));
  return [...moved, ...targets.filter(isMovable)]
    .map(({ clip }) => storageClipId(clip))
    .every((id) => ids.indexOf(id) === ids.lastIndexOf(id));
};

interface Arrival extends Source {
  /** As it lies in the other list. */
  there: Piece;
}

const trade = (
  pieces: BoardPieces,
  list: string,
  arrivals: Arrival[],
  targets: Piece[],
): BoardPieces => {
  const traded = new Map<Piece, Piece[]>();
  for (const [index, target] of targets.entries()) {
    const { piece, list: from, there } = arrivals[index] as Arrival;
    const back = isMovable(target) ? [arriving(target, list, from, piece.sectionId)] : [];
    traded.set(target, [there]).set(piece, back);
  }
  return new Map(
    [...pieces].map(([name, own]) => [name, own.flatMap((piece) => traded.get(piece) ?? piece)]),
  );
};

interface Move {
  from: BoardAddress[];
  to: TransferTarget;
}

/** Null when it is refused; no clip is ever lost or there twice. */
export const movePieces = (
  board: BoardSurroundings,
  edits: BoardEdits,
  pieces: BoardPieces,
  { from, to }: Move,
): BoardPieces | null => {
  const list = listOf(to);
  const sources = findSources(pieces, from);
  const moved = sources?.map(({ piece }) => piece) ?? [];
  const place = findPlace(pieces.get(list) ?? [], to, moved);
  if (!sources || !place || !isAllowed(pieces, list, moved, place)) return null;

  const { section, anchor, targets } = place;
  const homes = to.restoreOrigins ? sectionsByPath(board.clusters) : null;
  const session = edits.brollSession ?? EMPTY_BROLL_SESSION;
  const arrivals = sources.map((source): Arrival => {
    const { piece } = source;
    const home = homes && brollReturnSection(session, piece.clip, homes.get(piece.clip.file));
    const sectionId = homes ? home || piece.sectionId : section;
    return { ...source, there: arriving(piece, source.list, list, sectionId) };
  });
  if (targets.length > 0) return trade(pieces, list, arrivals, targets);

  const gone = new Set<Piece>(moved);
  const left = new Map(
    [...pieces].map(([name, own]) => [name, own.filter((piece) => !gone.has(piece))]),
  );
  const rest = [...(left.get(list) ?? [])];
  if (to.restorePosition && list === STORAGE) {
    const placeOf = createRestoring(board, edits, to);
    for (const { there } of arrivals) rest.splice(placeOf(rest, there), 0, there);
  } else {
    const before = anchor
      ? rest.indexOf(anchor) + (to.afterId === undefined ? 0 : 1)
      : afterSection(rest, section);
    rest.splice(before, 0, ...arrivals.map(({ there }) => there));
  }
  return left.set(list, rest);
};

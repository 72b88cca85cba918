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
  const targetList = listOf(to);
  const list = pieces.get(targetList) ?? [];
  const sources = from.map((address) => ({
    list: listOf(address),
    piece: only(pieces.get(listOf(address)) ?? [], address.id),
  }));
  const moved = sources.map(({ piece }) => piece);
  if (moved.length === 0 || !moved.every(isMovable) || new Set(moved).size < moved.length)
    return null;

  const anchorId = to.id ?? to.beforeId ?? to.afterId;
  const anchor = anchorId === undefined ? null : only(list, anchorId);
  if (anchor === undefined) return null;
  const section = anchor?.sectionId || to.sectionId || moved[0]?.sectionId;
  if (!section || (anchor && to.sectionId && anchor.sectionId !== to.sectionId)) return null;

  const part = list.filter(({ sectionId }) => sectionId === section);
  const targets = anchor && to.id ? neighbours(part, anchor, moved.length) : [];
  // A shot whose source is gone gives way to another, and can lie nowhere else.
  if (targetList !== FILM && !targets.every(isMovable)) return null;
  if (targets.some((piece) => piece.excluded || moved.some((other) => other === piece)))
    return null;
  const ids = [...pieces.values()].flat().flatMap(({ clip }) => (clip ? storageClipId(clip) : []));
  const isAlone = ({ clip }: Movable) =>
    ids.indexOf(storageClipId(clip)) === ids.lastIndexOf(storageClipId(clip));
  if (![...moved, ...targets.filter(isMovable)].every(isAlone)) return null;

  const homes = to.restoreOrigins ? sectionsByPath(board.clusters) : null;
  const session = edits.brollSession ?? EMPTY_BROLL_SESSION;
  const arrived = moved.map((piece, index) => {
    const home = homes && brollReturnSection(session, piece.clip, homes.get(piece.clip.file));
    const sectionId = homes ? home || piece.sectionId : section;
    return arriving(piece, sources[index]?.list ?? '', targetList, sectionId);
  });

  if (targets.length > 0) {
    const traded = new Map<Piece, Piece | null>();
    targets.forEach((target, index) => {
      const [piece, source, come] = [moved[index], sources[index], arrived[index]];
      if (!piece || !source || !come) return;
      traded.set(target, come);
      const isKept = isMovable(target);
      traded.set(piece, isKept ? arriving(target, targetList, source.list, piece.sectionId) : null);
    });
    return new Map(
      [...pieces].map(([name, own]) => [
        name,
        own.flatMap((piece) => (traded.has(piece) ? (traded.get(piece) ?? []) : piece)),
      ]),
    );
  }

  if (anchor && moved.includes(anchor as Movable)) return null;
  const gone = new Set<Piece>(moved);
  const left = new Map(
    [...pieces].map(([name, own]) => [name, own.filter((piece) => !gone.has(piece))]),
  );
  const rest = [...(left.get(targetList) ?? [])];
  if (to.restorePosition && targetList === STORAGE) {
    const placeOf = createRestoring(board, edits, to);
    for (const piece of arrived) rest.splice(placeOf(rest, piece), 0, piece);
  } else {
    const place = anchor
      ? rest.indexOf(anchor) + (to.afterId === undefined ? 0 : 1)
      : afterSection(rest, section);
    rest.splice(place, 0, ...arrived);
  }
  return left.set(targetList, rest);
};

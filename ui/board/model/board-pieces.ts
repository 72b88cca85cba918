import type { BoardEdits, ReservedShot } from '../../../common/films/board-edits.ts';
import type { BoardRow, StorageClip } from '../../../common/films/review.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { ContractSlot } from '../../../common/films/song-contract.ts';
import { memoLast } from '../../shared/memo-last.ts';
import { boardRowKey, boardRows, proposalRows, rankOf, reviewSelections } from './board-rows.ts';
import { type BoardSource, fileOfRow, filesByPath } from './board-source.ts';
import { type FilmEntry, filmEntries, filmSlots, slotsBySection } from './film-entries.ts';
import type { SectionCluster } from './section-clusters.ts';
import { sectionReserves } from './section-reserves.ts';
import { extraShots, missingShots, type ShotCounts } from './shot-counts.ts';
import { rowToStorageClip, storageClipId, storageClipToRow } from './storage/clip.ts';
import { momentSpan } from './storage/fill.ts';
import { brollReturnSections, EMPTY_BROLL_SESSION, storageReturnOrder } from './storage/session.ts';

/**
 * Every shot and clip on the board, in the lists in which they lie: the film, the reserves of each
 * section, the shelf and Storage. Edits that move something read the lists, and write them back.
 */

/** What the edits are made over. */
export interface BoardSurroundings extends Omit<BoardSource, 'edits'> {
  clusters: SectionCluster[];
}

export type PlaceKind = 'film' | 'reserves' | 'shelf' | 'storage' | 'documentary';

export interface BoardAddress {
  kind: PlaceKind;
  /** A shot's name, a reserve's rank, or the id of a clip or of an item of the documentary. */
  id: string;
  sectionId?: string;
}

export interface Piece {
  /** As addresses call it. */
  id: string;
  sectionId: string;
  /** Null for a shot whose source the project lacks: it stays where it is. */
  clip: StorageClip | null;
  /** Of a shot that lies where it lay; one that comes from another list becomes a new one. */
  row?: BoardRow;
  /** The proposal's shot that it stands for. */
  primaryRank: number | null;
  /** Marked to be replaced by the next film. */
  excluded?: boolean;
}

/** By the names that `listOf` gives. */
export type BoardPieces = ReadonlyMap<string, Piece[]>;

export const FILM = 'film';
export const SHELF = 'shelf';
export const STORAGE = 'storage';
const RESERVES = 'reserves ';
export const reservesOf = (sectionId: string): string => RESERVES + normalizeSectionId(sectionId);

export const listOf = ({ kind, sectionId = '' }: Omit<BoardAddress, 'id'>): string =>
  kind === 'reserves' ? reservesOf(sectionId) : kind;

/** Every section that has shots, reserves or a place in the film. */
const sectionsOf = (source: BoardSource, entries: FilmEntry[]): Set<string> => {
  const { review, edits, files } = source;
  return new Set(
    [
      ...entries.map(({ sectionId }) => sectionId),
      ...boardRows(review, edits).map(({ section_id }) => section_id),
      ...Object.values(edits.moved ?? {}),
      ...Object.keys(edits.reserveShelves ?? {}),
      ...[...files.values()].map(({ tag }) => tag),
    ]
      .filter(Boolean)
      .map(normalizeSectionId),
  );
};

/** Thousands of clips lie there, and hardly any edit changes them. */
const storedPieces = new WeakMap<StorageClip, Piece>();

const pieceOf = (clip: StorageClip): Piece => {
  const known = storedPieces.get(clip);
  if (known) return known;
  const piece = {
    id: storageClipId(clip),
    sectionId: clip.sectionId ?? '',
    clip,
    primaryRank: null,
  };
  storedPieces.set(clip, piece);
  return piece;
};

/** One action reads the same edits several times. */
export const readPieces = memoLast((board: BoardSurroundings, edits: BoardEdits): BoardPieces => {
  const source = { ...board, edits };
  const { review, files } = board;
  const span = momentSpan(review);
  const entries = filmEntries(source);
  // An entry's own row has the window of its cut, which another place may not have.
  const rows = new Map(boardRows(review, edits).map((row) => [boardRowKey(row), row]));

  const film = entries.map((entry): Piece => {
    const { name, sectionId, added, primaryRank, excluded } = entry;
    const row = rows.get(name) ?? entry.rawRow;
    return {
      ...{ id: name, sectionId, row, excluded },
      clip: rowToStorageClip(row, fileOfRow(files, row), { sectionId, span }),
      primaryRank: added ? null : primaryRank,
    };
  });
  const reserves = [...sectionsOf(source, entries)].map((sectionId): [string, Piece[]] => [
    reservesOf(sectionId),
    sectionReserves(source, entries, sectionId).map(({ row, rank, forPrimary, file }) => ({
      ...{ id: String(rank), sectionId, row, primaryRank: forPrimary },
      clip: rowToStorageClip(row, file, { sectionId, span }),
    })),
  ]);
  return new Map([
    [FILM, film],
    ...reserves,
    [SHELF, (edits.brollClips ?? []).map(pieceOf)],
    [STORAGE, (edits.brollSession?.batch ?? []).map(pieceOf)],
  ]);
});

export interface FilmCounts {
  /** By section. */
  slots: Map<string, ContractSlot[]>;
  missing: ShotCounts;
  extra: ShotCounts;
}

export const countFilm = (board: BoardSurroundings, edits: BoardEdits): FilmCounts => {
  const slots = filmSlots(board.review, edits);
  const film = readPieces(board, edits).get(FILM) ?? [];
  return {
    slots: slotsBySection(slots),
    missing: missingShots(film, slots),
    extra: extraShots(film, slots),
  };
};

/** How many shots the film of a section has room for. */
export const roomIn = (board: BoardSurroundings, edits: BoardEdits, section: string): number =>
  countFilm(board, edits).missing.sections.find(({ sectionId }) => sectionId === section)?.count ??
  0;

const SHELF_RANKS = -3_000_000;

/** Gives clips that become shots a rank of their own, below all others. */
const createRows = ({ review, files }: BoardSurroundings, edits: BoardEdits, all: BoardPieces) => {
  const byPath = filesByPath(files);
  const rows = [...all.values()].flat().flatMap(({ row }) => row ?? []);
  let rank = [...boardRows(review, edits), ...rows]
    .map(rankOf)
    .filter(Number.isFinite)
    .reduce((least, other) => Math.min(least, other), SHELF_RANKS);
  /** Null for a clip whose file the project lacks. */
  return ({ clip, sectionId }: Piece): BoardRow | null => {
    const file = clip && byPath.get(clip.file);
    if (!file) return null;
    rank -= 1;
    return storageClipToRow(clip, { file, sectionId, rank });
  };
};

/** How the edits say which shots the film has, and in which order. */
const writeFilm = (
  { review }: BoardSurroundings,
  edits: BoardEdits,
  shots: (Piece & { row: BoardRow })[],
): BoardEdits => {
  const names = new Set(shots.map(({ id }) => id));
  const proposal = proposalRows(review);
  const standing = new Map(
    shots.flatMap(({ primaryRank, row }) => (primaryRank === null ? [] : [[primaryRank, row]])),
  );
  // A proposed shot that nothing stands for may be back by itself.
  const isAway = (row: BoardRow) => !standing.has(rankOf(row));
  const proposed = new Set(proposal.map(boardRowKey));
  const own = new Set(proposal.filter(isAway).map(boardRowKey));
  const known = new Set(reviewSelections(review).map(boardRowKey));
  const kept = <Value>(record: Record<string, Value> | undefined) =>
    Object.fromEntries(Object.entries(record ?? {}).filter(([name]) => names.has(name)));
  return {
    ...edits,
    order: [...names],
    moved: Object.fromEntries(shots.map(({ id, sectionId }) => [id, sectionId])),
    substitutions: Object.fromEntries(
      proposal.flatMap((row) => {
        const shown = standing.get(rankOf(row));
        return shown && rankOf(shown) !== rankOf(row) ? [[String(rankOf(row)), rankOf(shown)]] : [];
      }),
    ),
    added: shots
      .filter(({ id, primaryRank }) => primaryRank === null && !own.has(id))
      .map(({ id }) => id),
    removed: [...proposed].filter((name) => own.has(name) && !names.has(name)),
    excluded: edits.excluded?.filter((name) => names.has(name)) ?? [],
    rejected: edits.rejected?.filter((name) => !names.has(name)) ?? [],
    addedRows: Object.fromEntries(
      shots.filter(({ id }) => !known.has(id)).map(({ id, row }) => [id, { ...row, key: id }]),
    ),
    replacementCycles: kept(edits.replacementCycles),
  };
};

/** Null when a clip would have to become a shot and cannot. */
export const writePieces = (
  board: BoardSurroundings,
  edits: BoardEdits,
  pieces: BoardPieces,
): BoardEdits | null => {
  const { files } = board;
  const rowOf = createRows(board, edits, pieces);
  let isWhole = true;
  const asShots = (list: Piece[]) =>
    list.flatMap((piece) => {
      const row = piece.row ?? rowOf(piece);
      isWhole &&= row !== null;
      return row ? [{ ...piece, row, id: piece.row ? piece.id : boardRowKey(row) }] : [];
    });

  const film = asShots(pieces.get(FILM) ?? []);
  const reserveShelves: Record<string, ReservedShot[]> = {};
  for (const [name, list] of pieces) {
    if (!name.startsWith(RESERVES)) continue;
    const section = name.slice(RESERVES.length);
    // Those whose file is away are not seen, and stay.
    const unseen = (edits.reserveShelves?.[section] ?? []).filter(
      ({ row }) => !fileOfRow(files, row),
    );
    const shots = asShots(list).map(({ row, primaryRank }) => ({
      row,
      forPrimary: primaryRank ?? rankOf(row),
    }));
    reserveShelves[section] = [...shots, ...unseen];
  }
  if (!isWhole) return null;

  const clipsIn = (list: string) =>
    (pieces.get(list) ?? []).flatMap(({ clip, sectionId }) =>
      clip ? [clip.sectionId === sectionId ? clip : { ...clip, sectionId }] : [],
    );
  const before = edits.brollSession ?? EMPTY_BROLL_SESSION;
  const batch = clipsIn(STORAGE);
  const here = new Set(batch.map(storageClipId));
  const session = { ...before, returnOrder: storageReturnOrder(before), batch };
  return {
    ...writeFilm(board, edits, film),
    reserveShelves,
    brollClips: clipsIn(SHELF),
    brollSession: {
      ...session,
      returnOrder: storageReturnOrder(session),
      returnSections: brollReturnSections(before, batch),
      picked: before.picked.filter((clip) => here.has(storageClipId(clip))),
      sourcePaths: [...new Set([...before.sourcePaths, ...batch.map(({ file }) => file)])],
    },
  };
};

/*
 * Gathers the shots that a section can offer beside the film. A saved shelf is taken as it stands;
 * otherwise the list is built from proposal shots that were substituted and from shots that were
 * removed, each matched to its section. Both ways then pass one last step, which finds the file,
 * drops what cannot be offered and applies the user's order.
 */
import type { BoardRow } from '../../../common/films/review.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import { boardRowKey, boardRows, proposalRows, rankOf, rowsByRank } from './board-rows.ts';
import { type BoardFile, type BoardSource, fileOfRow } from './board-source.ts';
import type { FilmEntry } from './film-entries.ts';

/** A shot that a section has beside its film. */
export interface ReserveItem {
  row: BoardRow;
  rank: number;
  /** The proposal's shot that it can stand in for. */
  forPrimary: number;
  file: BoardFile;
}

/**
 * Added to the place in the removed list, so each rebuilt row has a finite rank of its own: place
 * 0 gives -1000000, place 1 gives -1000001.
 */
const UNKNOWN_RANKS = -1_000_000;

/** Of a shot that was taken out and whose row nobody kept: its name tells its file and start. */
const rowOfName = (
  { edits, files }: BoardSource,
  name: string,
  place: number,
): BoardRow | undefined => {
  const at = name.lastIndexOf('@');
  // The whole name is tried first, since a file's own name may contain an @.
  const file = files.get(name) ?? files.get(at > 0 ? name.slice(0, at) : name);
  if (!file) return undefined;
  const start = at > 0 ? Number.parseFloat(name.slice(at + 1)) || 0 : 0;
  return {
    key: name,
    file: file.cloudName,
    section_id: edits.moved?.[name] ?? file.tag ?? file.sourceTag ?? undefined,
    section_rank: UNKNOWN_RANKS - place,
    start,
    end: start + 2,
    slot_kind: 'half',
  };
};

/** In the user's order, and then in their own. */
export const sectionReserves = (
  source: BoardSource,
  entries: FilmEntry[],
  sectionId: string,
  reserveOrder: number[] = [],
): ReserveItem[] => {
  const { review, edits, files } = source;
  const section = normalizeSectionId(sectionId);
  const inFilm = new Set(
    entries.filter(({ excluded }) => !excluded).map(({ currentRank }) => currentRank),
  );
  const rows = boardRows(review, edits);

  const swappedOut = (): BoardRow[] =>
    proposalRows(review).filter((row) => {
      const substitute = edits.substitutions?.[String(rankOf(row))];
      // A shot substituted by itself was not swapped out, and one that is back in the film is no
      // reserve.
      return substitute !== undefined && substitute !== rankOf(row) && !inFilm.has(rankOf(row));
    });
  const takenOut = (): BoardRow[] => {
    const byName = new Map(rows.map((row) => [boardRowKey(row), row]));
    return (edits.removed ?? []).flatMap(
      (name, place) => byName.get(name) ?? rowOfName(source, name, place) ?? [],
    );
  };

  const saved = edits.reserveShelves?.[section];
  // An empty saved shelf counts too: it stays empty instead of being built anew.
  const listed = saved
    ? saved.filter(({ row }) => !inFilm.has(rankOf(row)))
    : [...rowsByRank([...swappedOut(), ...takenOut()]).values()]
        .filter(
          (row) =>
            normalizeSectionId(edits.moved?.[boardRowKey(row)] ?? row.section_id) === section,
        )
        .map((row) => ({ row, forPrimary: null }));

  // The service's alternatives lie in Storage.
  const alternatives = new Set(
    Object.values(review?.tovix_edit?.replacements ?? {}).flatMap((ranks) => ranks.map(Number)),
  );
  const places = new Map(reserveOrder.map((rank, place) => [rank, place]));
  // Ranks that the user never ordered share the place after the last, and the stable sort keeps
  // them as they came: order [7, 3] turns 3, 5, 7 into 7, 3, 5.
  const placeOf = ({ rank }: ReserveItem) => places.get(rank) ?? reserveOrder.length;
  return listed
    .flatMap(({ row, forPrimary }): ReserveItem[] => {
      const rank = rankOf(row);
      const file = fileOfRow(files, row);
      if (!file || !Number.isFinite(rank) || alternatives.has(rank)) return [];
      return [{ row, rank, forPrimary: forPrimary ?? rank, file }];
    })
    .toSorted((a, b) => placeOf(a) - placeOf(b));
};

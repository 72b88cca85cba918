import type { BoardRow } from '../../../common/films/review.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import { boardRowKey } from './board-rows.ts';
import type { FilmEntry } from './film-entries.ts';

/** Gives every marked shot of a section another one, so that no two get the same. */

interface Candidates {
  /** All shots of the section in the film, the marked ones among them. */
  shots: FilmEntry[];
  /** The service's alternatives by a shot's rank, the best first. */
  alternatives: Record<string, number[]>;
  rows: ReadonlyMap<number, BoardRow>;
  /** Ranks that are in the film. */
  used: ReadonlySet<number>;
  /** Names of shots that are not wanted. */
  blocked: ReadonlySet<string>;
  /** Whether a shot's cut can be filled so. */
  fits: (shot: FilmEntry, row: BoardRow) => boolean;
}

const listOf = (alternatives: Candidates['alternatives'], { primaryRank }: FilmEntry): number[] =>
  (alternatives[String(primaryRank)] ?? []).map(Number);

/** Everything that stands in for a shot of the section, with the places of those it is meant for. */
const sectionPool = ({ shots, alternatives, rows }: Candidates): Map<number, number[]> => {
  const owners = new Map<number, number[]>();
  shots.forEach((shot, place) => {
    for (const rank of listOf(alternatives, shot)) {
      if (normalizeSectionId(rows.get(rank)?.section_id) === shot.sectionId)
        owners.set(rank, [...(owners.get(rank) ?? []), place]);
    }
  });
  return owners;
};

/** Null when there is not another shot for each of them. */
export const assignDistinctReplacements = (
  marked: FilmEntry[],
  section: Candidates,
): Map<number, number> | null => {
  const { shots, alternatives, rows, used, blocked, fits } = section;
  const isFree = (rank: number): boolean => {
    const row = rows.get(rank);
    return row !== undefined && !used.has(rank) && !blocked.has(boardRowKey(row));
  };
  const pool = [...sectionPool(section)].filter(([rank]) => isFree(rank));

  const candidatesOf = (shot: FilmEntry): number[] => {
    const place = shots.indexOf(shot);
    const distance = (owners: number[]) =>
      Math.min(...owners.map((owner) => Math.abs(owner - place)));
    const ranked = pool
      .map(([rank, owners]) => ({ rank, far: distance(owners), row: rows.get(rank) }))
      .sort(
        (a, b) =>
          a.far - b.far ||
          (b.row?.score ?? 0) - (a.row?.score ?? 0) ||
          (b.row?.stability ?? 0) - (a.row?.stability ?? 0),
      )
      .map(({ rank }) => rank);
    const free = new Set([...listOf(alternatives, shot).filter(isFree), ...ranked]);
    return [...free].filter((rank) => fits(shot, rows.get(rank) as BoardRow));
  };

  const choices = new Map(marked.map((shot) => [shot, candidatesOf(shot)]));
  const countOf = (shot: FilmEntry): number => choices.get(shot)?.length ?? 0;
  const holders = new Map<number, FilmEntry>();

  /** Takes a free candidate, or one whose holder can go to another. */
  const seat = (shot: FilmEntry, tried: Set<number>): boolean =>
    (choices.get(shot) ?? []).some((rank) => {
      if (tried.has(rank)) return false;
      tried.add(rank);
      const holder = holders.get(rank);
      if (holder && !seat(holder, tried)) return false;
      holders.set(rank, shot);
      return true;
    });

  const inOrder = marked.toSorted(
    (a, b) => countOf(a) - countOf(b) || a.overallIndex - b.overallIndex,
  );
  if (!inOrder.every((shot) => seat(shot, new Set()))) return null;
  return new Map([...holders].map(([rank, shot]) => [shot.primaryRank, rank]));
};

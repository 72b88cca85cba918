import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { BoardRow, Review } from '../../../common/films/review.ts';
import { baseName } from '../../shared/base-name.ts';

/** The shots that the board knows: the review's, and those that the user brought in. */

/** The name of a shot, by which the edits call it. */
export const boardRowKey = ({ key, file, name, path }: BoardRow): string =>
  key || file || name || baseName(path ?? '');

export const rankOf = ({ section_rank }: BoardRow): number => Number(section_rank ?? Number.NaN);

export const rowsByRank = (rows: BoardRow[]): Map<number, BoardRow> =>
  new Map(rows.map((row) => [rankOf(row), row]));

const toldApart = new WeakMap<BoardRow[], BoardRow[]>();

/** Rows need no key, and go by their file then: the second shot of a file would be the first. */
const tellApart = (rows: BoardRow[]): BoardRow[] => {
  const names = new Set<string>();
  return rows.map((row) => {
    const name = boardRowKey(row);
    const key = [name, `${name}@${row.start}`].find((free) => !names.has(free));
    const own = key ?? `${name}@${row.section_rank}`;
    names.add(own);
    return own === name ? row : { ...row, key: own };
  });
};

export const reviewSelections = (review: Review | null): BoardRow[] => {
  const rows = review?.selections ?? review?.picks ?? review?.selected ?? [];
  const known = toldApart.get(rows) ?? tellApart(rows);
  toldApart.set(rows, known);
  return known;
};

/** The film as the service proposes it. */
export const proposalRows = (review: Review | null): BoardRow[] => {
  const rows = reviewSelections(review);
  const order = review?.tovix_edit?.order ?? [];
  if (order.length === 0) return rows;
  const byRank = rowsByRank(rows);
  return order.flatMap((rank) => byRank.get(Number(rank)) ?? []);
};

/** The review's rows, and after them what only the edits hold. */
export const boardRows = (review: Review | null, edits: BoardEdits): BoardRow[] => {
  const rows = new Map<string, BoardRow>();
  const own = [edits.removedRows, edits.addedRows].flatMap((held) => Object.values(held ?? {}));
  for (const row of [...reviewSelections(review), ...own]) {
    const key = boardRowKey(row);
    if (!rows.has(key)) rows.set(key, row);
  }
  return [...rows.values()];
};

/*
 * Turns the edits of the board into the picks of the next round, with another shot of the same
 * section for every marked cut. The film entries are read first, a replacement row is found for
 * each mark, and new edits are written with those rows in place. The entries are then read again
 * from the new edits, so that picks and edits describe the same film. If one section lacks shots,
 * a coded error ends the planning and no partial plan comes out. The edits passed in are left as
 * they were.
 */
import { codedError } from '../../../common/coded-error.ts';
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { BoardRow } from '../../../common/films/review.ts';
import type { RoundPick } from '../../../common/films/rounds.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { Song } from '../../../common/films/songs.ts';
import { boardRowKey, boardRows, rankOf, rowsByRank } from './board-rows.ts';
import { type BoardSource, fileOfRow } from './board-source.ts';
import { assignDistinctReplacements } from './distinct-replacements.ts';
import { type FilmEntry, filmEntries, filmSlots } from './film-entries.ts';
import { buildGenerateClipList } from './round-picks.ts';
import { fillsCut } from './shot-timing.ts';

/** What the next round is made of, and the edits that go with it. */
export interface RoundPlan {
  picks: RoundPick[];
  /**
   * Has no marks left: the marked keys are now among the rejected ones, which later rounds may not
   * choose.
   */
  edits: BoardEdits;
}

const momentOf = ({ file, start }: BoardRow): string => `${file}@${Number(start).toFixed(3)}`;

/** Another shot for each marked one, by its primary rank. */
const chooseReplacements = (
  source: BoardSource,
  entries: FilmEntry[],
  sections: Section[],
): Map<number, BoardRow> => {
  const { review, edits, files } = source;
  const marked = entries.filter(({ excluded }) => excluded);
  // A row whose file has no path cannot be rendered, so it is no candidate.
  const isThere = (row: BoardRow) => Boolean(fileOfRow(files, row)?.path);
  const rows = rowsByRank(boardRows(review, edits).filter(isThere));
  // A moment that came into the film from Storage has another rank there than in the review.
  const kept = new Set(
    entries.filter(({ excluded }) => !excluded).map((shot) => momentOf(shot.rawRow)),
  );
  // Collects the ranks of all rows that show a kept moment. If a shot of rank -5 shows A1.mp4 at
  // 6.000, rank 101 with the same moment is taken as well.
  const used = new Set(
    [...rows].filter(([, row]) => kept.has(momentOf(row))).map(([rank]) => rank),
  );
  // These are keys, not ranks: what was turned down before and what is marked now.
  const blocked = new Set([...(edits.rejected ?? []), ...(edits.excluded ?? [])]);
  const chosen = new Map<number, BoardRow>();
  // Each section is solved as a whole, since a choice made mark by mark could take the only shot
  // that another mark can use.
  for (const sectionId of new Set(marked.map((shot) => shot.sectionId))) {
    const ranks = assignDistinctReplacements(
      marked.filter((shot) => shot.sectionId === sectionId),
      {
        shots: entries.filter((shot) => shot.sectionId === sectionId),
        alternatives: review?.tovix_edit?.replacements ?? {},
        rows,
        used,
        blocked,
        // A candidate has to last for the length of the cut it fills, counted from its own start;
        // a start that is no number counts as 0.
        fits: ({ duration }, row) =>
          fillsCut(source, { rawRow: row, duration, renderStart: Number(row.start) || 0 }),
      },
    );
    if (!ranks) {
      const section = sections.find(({ id }) => id === sectionId);
      // An empty label falls through to the id, and an empty id to the general words.
      const label = section?.label || sectionId || 'this section';
      throw codedError(
        `Not enough matching shots in ${label}. Shorten the section, or keep this edit and finish in post.`,
        'INSUFFICIENT_REPLACEMENTS',
        { sectionId },
      );
    }
    // The set is shared by all sections, so a rank given out here is closed to the sections that
    // follow. The cast relies on each assigned rank being a key of rows.
    for (const [primary, rank] of ranks) {
      used.add(rank);
      chosen.set(primary, rows.get(rank) as BoardRow);
    }
  }
  return chosen;
};

/** The film with other shots in place of the marked ones. */
const replaceMarked = (
  edits: BoardEdits,
  entries: FilmEntry[],
  replacements: Map<number, BoardRow>,
): BoardEdits => {
  const { substitutions, added = [], removed = [], rejected = [], excluded = [] } = edits;
  // Pairs each cut with its new name; unmarked cuts keep theirs, so the order below holds the
  // whole film.
  const shown = entries.map((entry) => {
    const row = entry.excluded ? replacements.get(entry.primaryRank) : undefined;
    return { ...entry, newName: row ? boardRowKey(row) : entry.name, row };
  });
  const changed = shown.filter(({ row }) => row !== undefined);
  const moved = { ...edits.moved };
  // All old names go before any new one is written, so that no delete can take away an entry just
  // set.
  for (const { name } of changed) delete moved[name];
  // Ties the new shot to the section of the cut, whatever section its own row names.
  for (const { newName, sectionId } of changed) moved[newName] = sectionId;
  const newNames = new Map(changed.map(({ name, newName }) => [name, newName]));
  const order = shown.map(({ newName }) => newName);
  // A shot that was once removed may return as a replacement. It has to leave the removed list
  // then, or it would be in the film and out of it at once.
  const inFilm = new Set(order);
  return {
    ...edits,
    substitutions: {
      ...substitutions,
      ...Object.fromEntries(
        changed
          .filter((shot) => !shot.added)
          .map(({ primaryRank, row }) => [String(primaryRank), rankOf(row as BoardRow)]),
      ),
    },
    added: added.map((name) => newNames.get(name) ?? name),
    removed: removed.filter((name) => !inFilm.has(name)),
    rejected: [...new Set([...rejected, ...excluded])],
    excluded: [],
    order,
    moved,
  };
};

/**
 * Fails on an empty board and when a section has too few shots; songs are stored with the round as
 * they are given.
 */
export const planRound = (source: BoardSource, sections: Section[], songs?: Song[]): RoundPlan => {
  const entries = filmEntries(source);
  if (entries.length === 0) throw new Error('No cuts on the board yet');
  const { review } = source;
  const replaced = replaceMarked(
    source.edits,
    entries,
    chooseReplacements(source, entries, sections),
  );
  // The slots are taken from the edits after the exchange. Together with sections, contract and
  // songs they stay with the round, so that it can be shown later even if the project has moved
  // on.
  const edits: BoardEdits = {
    ...replaced,
    roundSlots: filmSlots(review, replaced),
    roundSections: sections,
    roundContract: review?.song_contract,
    roundSongs: songs,
  };
  // The entries from above still hold the marked shots, so the film is read anew for the picks.
  const next = { ...source, edits };
  return { picks: buildGenerateClipList(next, filmEntries(next)), edits };
};

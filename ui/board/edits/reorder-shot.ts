/*
 * Puts a shot directly before or after another of its section by writing a new order of names for
 * the whole film. Unknown names, a shot next to itself, and neighbours in another section leave
 * the edits untouched.
 */
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { BoardSurroundings } from '../model/board-pieces.ts';
import { filmEntries } from '../model/film-entries.ts';

export interface Neighbour {
  name: string;
  side: 'before' | 'after';
}

/** Within its section; shots without a key of their own go by their file, all of it together. */
export const reorderFilmShot =
  (board: BoardSurroundings, name: string, { name: target, side }: Neighbour) =>
  (edits: BoardEdits): BoardEdits => {
    const entries = filmEntries({ ...board, edits });
    const sectionOf = (shot: string) => entries.find((entry) => entry.name === shot)?.sectionId;
    const section = sectionOf(name);
    if (name === target || section === undefined || sectionOf(target) !== section) return edits;
    // Entries that share a name stand once in the order, at the first place.
    const before = [...new Set(entries.map((entry) => entry.name))];
    const order = before.filter((shot) => shot !== name);
    // The target's index is read after the shot was taken out: moving a behind c in a, b, c, d
    // looks in b, c, d and gives b, c, a, d.
    order.splice(order.indexOf(target) + (side === 'after' ? 1 : 0), 0, name);
    return order.every((shot, place) => shot === before[place]) ? edits : { ...edits, order };
  };

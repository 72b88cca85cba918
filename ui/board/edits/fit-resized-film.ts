/*
 * Makes the film hold as many shots as its sections have places for after their lengths changed,
 * by moving clips between film, reserves and Storage. Surplus shots are stored first, then the
 * reserves of sections without slots, and last of all stored shots come back where places are
 * free. Each step changes one section at a time and hands back the very same edits when it has
 * nothing to do, which is how untilSame knows when to stop. The steps share resizeReturns: storing
 * notes which clips left and where they stood, and bringing back reads and drops those notes.
 */
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import {
  type BoardSurroundings,
  countFilm,
  FILM,
  type Piece,
  readPieces,
  reservesOf,
  STORAGE,
  writePieces,
} from '../model/board-pieces.ts';
import { slotsBySection } from '../model/film-entries.ts';
import { movePieces } from '../model/move-pieces.ts';
import {
  dropResizeReturns,
  placeResizeReturns,
  resizeReturnsToRestore,
} from '../model/resize-returns.ts';
import { storageClipId } from '../model/storage/clip.ts';

/**
 * Slot starts closer together than this count as equal, so a rounding difference does not make a
 * shot look cut off at the head.
 */
const SAME_TIME = 0.001;

/** Shots of a section that got shorter go to Storage, from the end at which it was cut. */
const storeExtraShots = (board: BoardSurroundings, edits: BoardEdits): BoardEdits => {
  // Edits are returned after the first section that could be changed, and the next round counts
  // afresh. A section whose move is refused is passed over, so it does not hold up the others.
  const { slots, extra } = countFilm(board, edits);
  if (extra.total === 0) return edits;
  const oldSlots = slotsBySection(edits.resizeFromSlots ?? []);
  const pieces = readPieces(board, edits);
  for (const { sectionId, count } of extra.sections) {
    const old = oldSlots.get(sectionId) ?? [];
    // A section without slots has no start. With negative infinity no old slot lies before it, so
    // its shots leave from the tail.
    const start = slots.get(sectionId)?.[0]?.start ?? Number.NEGATIVE_INFINITY;
    const section = (pieces.get(FILM) ?? []).filter((shot) => shot.sectionId === sectionId);
    // A shot whose source the project lacks cannot lie in Storage: its neighbour goes.
    const shots = section.filter((shot) => shot.clip && !shot.excluded);
    // Old starts 0, 2, 4, 6 and a new first start of 4 give 2 places cut at the head. If 3 of 4
    // shots must go, the first two leave and then the last, and the third stays.
    const before = old.filter((slot) => slot.start < start - SAME_TIME).length;
    const headCount = Math.min(count, before, shots.length);
    const rest = shots.slice(headCount);
    // Without Math.max, 3 remaining shots of which 5 should go would give slice(-2), which takes
    // two of them instead of all three.
    const leaving = [
      ...shots.slice(0, headCount),
      ...rest.slice(Math.max(0, rest.length - (count - headCount))),
    ];
    const from = leaving.map(({ id }) => ({ kind: 'film' as const, id }));
    const to = { kind: 'storage' as const, sectionId, restorePosition: true };
    const moved = movePieces(board, edits, pieces, { from, to });
    const next = moved && writePieces(board, edits, moved);
    if (!next) continue;
    // The place is looked up in the whole section, including shots that cannot be stored, since
    // those filled old slots too. Shots beyond the old slots take the last one; without old slots
    // nothing is noted.
    const placeOf = (shot: Piece) => old[section.indexOf(shot)] ?? old.at(-1);
    const lost = leaving.flatMap((shot) => {
      const place = placeOf(shot);
      if (!shot.clip || !place) return [];
      return [{ id: storageClipId(shot.clip), start: place.start, end: place.end }];
    });
    return {
      ...next,
      resizeReturns: placeResizeReturns(edits.resizeReturns, sectionId, lost, headCount),
    };
  }
  return edits;
};

/** Shots that a section lost come back when it has their places again. */
const bringShotsBack = (board: BoardSurroundings, edits: BoardEdits): BoardEdits => {
  const { resizeReturns: returns, resizeRestored: restored = {} } = edits;
  const { slots, extra, missing } = countFilm(board, edits);
  // Nothing comes back while even one section has a shot too many.
  if (!returns || extra.total > 0 || missing.total === 0) return edits;
  const pieces = readPieces(board, edits);
  const available = new Set(pieces.get(STORAGE)?.map(({ id }) => id));
  for (const { sectionId, count } of missing.sections) {
    const own = slots.get(sectionId) ?? [];
    // The slots as text tell whether this section was already refilled for exactly these cuts. If
    // so, a gap that opens later under the same cuts is left open.
    const cuts = JSON.stringify(own);
    if (restored[sectionId] === cuts) continue;
    const growth = { slots: own, missing: count, available };
    const all = resizeReturnsToRestore(returns, sectionId, growth);
    const side = all[0]?.side;
    // A move has a single target, so one side comes back per round: head shots before the
    // section's first shot, others without a given neighbour.
    const back = all.filter((shot) => shot.side === side);
    const first = pieces.get(FILM)?.find((shot) => shot.sectionId === sectionId);
    const moved = movePieces(board, edits, pieces, {
      from: back.map(({ id }) => ({ kind: 'storage', id })),
      to: { kind: 'film', sectionId, ...(side === 'head' && first && { beforeId: first.id }) },
    });
    const next = moved && writePieces(board, edits, moved);
    if (!next) continue;
    // The cuts are marked as restored only when no shot of the other side is left, or the next
    // round would skip the section too early.
    return {
      ...next,
      resizeReturns: dropResizeReturns(returns, sectionId, new Set(back.map(({ id }) => id))),
      ...(back.length === all.length && { resizeRestored: { ...restored, [sectionId]: cuts } }),
    };
  }
  return edits;
};

/** The reserves of a section that is gone would lie where nobody sees them. */
const storeLeftReserves = (board: BoardSurroundings, edits: BoardEdits): BoardEdits => {
  const { slots } = countFilm(board, edits);
  const pieces = readPieces(board, edits);
  for (const [list, reserves] of pieces) {
    // The section is read from the first piece with a clip and checked against the list's own
    // name, so the film, the shelf and Storage do not get past here.
    const sectionId = reserves.find(({ clip }) => clip)?.sectionId;
    if (!sectionId || list !== reservesOf(sectionId) || slots.has(sectionId)) continue;
    const from = reserves
      .filter(({ clip }) => clip)
      .map(({ id }) => ({ kind: 'reserves' as const, id, sectionId }));
    const to = { kind: 'storage' as const, sectionId, restorePosition: true };
    const moved = movePieces(board, edits, pieces, { from, to });
    const next = moved && writePieces(board, edits, moved);
    if (next) return next;
  }
  return edits;
};

/**
 * Repeats a change until it returns the object it was given. A change that copies its edits
 * without need would never come to an end.
 */
const untilSame = (edits: BoardEdits, change: (edits: BoardEdits) => BoardEdits): BoardEdits => {
  const next = change(edits);
  return next === edits ? edits : untilSame(next, change);
};

/** After its sections got other lengths, the film has as many shots as they hold, where it can. */
export const fitResizedFilm =
  (board: BoardSurroundings) =>
  (edits: BoardEdits): BoardEdits => {
    if (!edits.resizeFromSlots?.length) return edits;
    // Storing has to be finished first, because bringShotsBack refuses to work while there are
    // surplus shots.
    const fitted = [storeExtraShots, storeLeftReserves].reduce(
      (before, store) => untilSame(before, (latest) => store(board, latest)),
      edits,
    );
    return untilSame(fitted, (latest) => bringShotsBack(board, latest));
  };

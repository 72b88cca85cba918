/*
 * Holds two corrections that are applied to the edits after a change: one removes doubled clips,
 * the other moves shelf clips with a section to that section's reserves. Each takes the board
 * first and then the edits, and returns the same edits if there is nothing to correct.
 */
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { StorageClip } from '../../../common/films/review.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import {
  type BoardSurroundings,
  FILM,
  readPieces,
  reservesOf,
  SHELF,
  writePieces,
} from '../model/board-pieces.ts';
import { storageClipId } from '../model/storage/clip.ts';

/** What nobody did by hand, and holds after every edit. */

/** No clip is there twice: the film keeps it, then the reserves, the shelf, and Storage last. */
export const dedupeBrollClips =
  (board: BoardSurroundings) =>
  (edits: BoardEdits): BoardEdits => {
    const { reserveShelves, brollClips, brollSession } = edits;
    if (!reserveShelves && !brollClips?.length && !brollSession?.batch.length) return edits;
    const pieces = readPieces(board, edits);
    // Excluded shots claim nothing, so their clips may stay in another list.
    const claimed = new Set(
      pieces
        .get(FILM)
        ?.flatMap(({ clip, excluded }) => (clip && !excluded ? storageClipId(clip) : [])),
    );
    // Claiming also marks the clip as taken, so the order of the calls decides who keeps it. A
    // piece without a clip is no double of another.
    const claim = (clip: StorageClip | null): boolean => {
      if (!clip) return true;
      const { size } = claimed;
      return claimed.add(storageClipId(clip)).size > size;
    };
    let isSame = true;
    // Besides filtering, this notes whether anything was dropped, so isSame may be read only after
    // all lists have gone through.
    const keep = <Item>(list: Item[], isKept: (item: Item) => boolean): Item[] => {
      const kept = list.filter(isKept);
      isSame &&= kept.length === list.length;
      return kept;
    };

    // Reserves are judged as pieces but removed from reserveShelves, and the row is what links the
    // two.
    const doubles = new Set<unknown>();
    for (const [name, list] of pieces)
      if (name.startsWith(reservesOf('')))
        for (const { clip, row } of list) if (!claim(clip)) doubles.add(row);
    const shelves = Object.entries(reserveShelves ?? {}).map(([section, list]) => [
      section,
      keep(list, ({ row }) => !doubles.has(row)),
    ]);
    const shelf = keep(brollClips ?? [], claim);
    const batch = keep(brollSession?.batch ?? [], claim);
    if (isSame) return edits;
    // A picked clip whose entry left the batch must not stay picked.
    const here = new Set(batch.map(storageClipId));
    const picked = brollSession?.picked.filter((clip) => here.has(storageClipId(clip))) ?? [];
    return {
      ...edits,
      ...(reserveShelves && { reserveShelves: Object.fromEntries(shelves) }),
      brollClips: shelf,
      ...(brollSession && { brollSession: { ...brollSession, batch, picked } }),
    };
  };

/** A clip on the shelf that has a section is one of the section's reserves. */
export const brollIntoReserveShelves =
  (board: BoardSurroundings) =>
  (edits: BoardEdits): BoardEdits => {
    const paths = new Set([...board.files.values()].map(({ path }) => path));
    // Clips without a section, or whose file the board does not have, stay on the shelf.
    const hasHome = ({ sectionId, file }: StorageClip) => Boolean(sectionId && paths.has(file));
    if (!edits.brollClips?.some(hasHome)) return edits;
    const next = new Map(readPieces(board, edits));
    const shelf = next.get(SHELF) ?? [];
    const leaving = shelf.filter(({ clip }) => clip && hasHome(clip));
    for (const piece of leaving) {
      const list = reservesOf(normalizeSectionId(piece.sectionId));
      const reserves = next.get(list) ?? [];
      // A clip that is already among the reserves is not added again, but it leaves the shelf all
      // the same.
      const isThere = reserves.some(({ clip }) => clip && storageClipId(clip) === piece.id);
      if (!isThere) next.set(list, [...reserves, piece]);
    }
    next.set(
      SHELF,
      shelf.filter((piece) => !leaving.includes(piece)),
    );
    return writePieces(board, edits, next) ?? edits;
  };

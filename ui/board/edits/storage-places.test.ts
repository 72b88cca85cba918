/*
 * Gives Storage an order made by hand, then sends clips to the reserves and back at random. After
 * each move, what is left in Storage must stand in that order with just the absent clips missing,
 * and at the end the whole order must be back.
 */
import { expect, test } from 'vitest';
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import { createChance } from '../../../tests/support/chance.ts';
import { stockedBoard } from '../../../tests/support/stocked-board.ts';
import { type BoardAddress, readPieces, STORAGE } from '../model/board-pieces.ts';
import { storageClipId } from '../model/storage/clip.ts';
import { transferClips } from './transfer-clips.ts';

test('clips that go away and come back, in any order, lose no place in Storage', () => {
  const { board, edits: stocked } = stockedBoard();
  const { below, of } = createChance(11);
  /** Section by section, as they are seen. */
  const storedIn = ({ brollSession }: BoardEdits) =>
    ['preparation', 'outdoor', 'party'].flatMap((section) =>
      (brollSession?.batch ?? [])
        .filter(({ sectionId }) => sectionId === section)
        .map((clip) => storageClipId(clip)),
    );
  const storage = (id: string): BoardAddress => ({ kind: 'storage', id });

  // An order that no footage has.
  let edits = stocked;
  for (let step = 0; step < 40; step++) {
    const [from, beforeId] = [of(storedIn(edits)), of(storedIn(edits))];
    // An id begins with its file and an @, so clips are only shuffled among those of the same
    // file.
    const [file] = from.split('@');
    if (beforeId.startsWith(`${file}@`))
      edits = transferClips(board, [storage(from)], { kind: 'storage', beforeId })(edits);
  }
  const order = storedIn(edits);
  // If the shuffle had changed nothing, the test could not tell a remembered place from the order
  // it started with.
  expect(order).not.toEqual(storedIn(stocked));

  const away = new Set<string>();
  const goOrCome = (id: string) => {
    // delete says whether the clip was away, so one call both reads and flips its state.
    const isAway = away.delete(id);
    if (!isAway) away.add(id);
    // Storage is left out of the search: a clip found elsewhere goes home, and one not found must
    // be in Storage and leaves it.
    const pieces = [...readPieces(board, edits)].flatMap(([list, own]) =>
      list === STORAGE ? [] : own,
    );
    const piece = pieces.find(({ clip }) => clip && storageClipId(clip) === id);
    const next = piece
      ? transferClips(board, [{ kind: 'reserves', id: piece.id, sectionId: piece.sectionId }], {
          ...{ kind: 'storage', restorePosition: true, restoreOrigins: true },
        })(edits)
      : transferClips(board, [storage(id)], {
          ...{ kind: 'reserves', sectionId: of(['preparation', 'outdoor', 'party']) },
        })(edits);
    // A refused move returns the same object, and then away would no longer match the board.
    expect(next).not.toBe(edits);
    edits = next;
    expect(storedIn(edits)).toEqual(order.filter((known) => !away.has(known)));
  };
  for (let step = 0; step < 500; step++) goOrCome(of(order));
  // Picks only clips that are away, so each call brings one home and the loop ends.
  while (away.size > 0) goOrCome([...away][below(away.size)] ?? '');
  expect(storedIn(edits)).toEqual(order);
});

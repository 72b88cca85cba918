/*
 * Does random hand edits, undo and redo on a stocked board, and checks after each change that no
 * section has too many shots and that the clips are still the ones from the start. Each edit
 * passes through the same corrections before it is compared or recorded. At the end, undo has to
 * lead back to the first state exactly.
 */
import { expect, test } from 'vitest';
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import { createChance } from '../../../tests/support/chance.ts';
import { clipsOnBoard, slotsOf, stockedBoard } from '../../../tests/support/stocked-board.ts';
import { createUndoHistory } from '../../shared/undo-history.ts';
import { type BoardAddress, countFilm, type PlaceKind, readPieces } from '../model/board-pieces.ts';
import { beginRoundResize } from '../model/round-sections.ts';
import { addToFilm } from './add-to-film.ts';
import { cycleReplacement } from './cycle-replacement.ts';
import { fitResizedFilm } from './fit-resized-film.ts';
import { reorderFilmShot } from './reorder-shot.ts';
import { rotateShot } from './rotate-shot.ts';
import { sendToStorage } from './send-to-storage.ts';
import { brollIntoReserveShelves, dedupeBrollClips } from './tidy-clips.ts';
import { transferClips } from './transfer-clips.ts';

/**
 * Also given to the history: with at most one record per step, the first state is still there for
 * the final undo.
 */
const STEPS = 10_000;

test('whatever is done by hand, each clip is there once, and all of it can be taken back', () => {
  const { board, edits: stocked } = stockedBoard();
  const { below, of } = createChance(7);
  const history = createUndoHistory<BoardEdits>(STEPS);
  const everything = clipsOnBoard(board, stocked).sort();
  // The film is fitted first, so clips that this moves are in their new lists when doubles are
  // looked for.
  const tidy = (edits: BoardEdits) =>
    [fitResizedFilm, brollIntoReserveShelves, dedupeBrollClips].reduce(
      (latest, correct) => correct(board)(latest),
      edits,
    );

  const anything = (edits: BoardEdits): BoardAddress => {
    const [list, pieces] = of([...readPieces(board, edits)].filter(([, own]) => own.length > 0));
    const { id, sectionId } = of(pieces);
    // The kind is the part of a list's name before the first space; the section is taken from the
    // piece itself.
    return { kind: list.split(' ')[0] as PlaceKind, id, sectionId };
  };
  const shot = (edits: BoardEdits) => of(readPieces(board, edits).get('film') ?? []).id;
  const side = () => of(['before', 'after'] as const);
  const actions: ((edits: BoardEdits) => BoardEdits)[] = [
    (edits) => {
      const { id, ...place } = anything(edits);
      // One to three clips are moved at once, and the same one may be drawn twice or be the target
      // as well.
      const from = Array.from({ length: 1 + below(3) }, () => anything(edits));
      // The target is a clip itself, the place before or after it, or just its list.
      const spot = of([{ id }, { beforeId: id }, { afterId: id }, {}]);
      return transferClips(board, from, { ...place, ...spot, restorePosition: below(2) > 0 })(
        edits,
      );
    },
    (edits) => cycleReplacement(board, shot(edits), of([1, 1, -1]))(edits),
    (edits) => addToFilm(board, anything(edits))(edits),
    (edits) => reorderFilmShot(board, shot(edits), { name: shot(edits), side: side() })(edits),
    (edits) => sendToStorage(board, [anything(edits)])(edits),
    (edits) => rotateShot('a', 0)(edits),
    (edits) => {
      // Three sections get one to six slots each, but only one try in five goes through, which
      // leaves the other edits time to work on a given length.
      const slots = slotsOf([1, 2, 3].map(() => 1 + below(6)));
      return below(5) > 0
        ? edits
        : beginRoundResize(edits, { slots, rounds: [], fallback: slotsOf([4, 4, 4]) });
    },
  ];

  // The start is tidied too, or the first correction would count as part of the first edit and the
  // final comparison would be with an unsettled state.
  let edits = tidy(stocked);
  const first = JSON.stringify(edits);
  const done = actions.map(() => 0);
  for (let step = 0; step < STEPS; step++) {
    const turn = below(10);
    // Two turns in ten go through the history. With nothing to undo or redo the edits stay as they
    // are.
    if (turn === 0) edits = history.undo(edits) ?? edits;
    else if (turn === 1) edits = history.redo(edits) ?? edits;
    else {
      const action = below(actions.length);
      const next = tidy(actions[action]?.(edits) ?? edits);
      // An action without effect is neither counted nor recorded, since undoing it would show no
      // change.
      if (next === edits) continue;
      done[action] = (done[action] ?? 0) + 1;
      history.record(edits);
      edits = next;
    }
    const { total } = countFilm(board, edits).extra;
    // Comparing the sorted ids finds a lost clip as well as a doubled one, whichever list it lies
    // in.
    if (total === 0 && String(clipsOnBoard(board, edits).sort()) === String(everything)) continue;
    expect.fail(`after step ${step}: ${total} shots too many, or not each clip once`);
  }
  // An action that hardly ever took effect would let the test pass without having tried it.
  expect(Math.min(...done)).toBeGreaterThan(20);

  for (let last = history.undo(edits); last; last = history.undo(edits)) edits = last;
  expect(JSON.stringify(edits)).toBe(first);
});

/*
 * Takes a board with one finished round through 150 editor actions chosen by chance, and after
 * each of them checks that no shot is surplus and that the board still holds the same clips as at
 * the start. Actions, targets and amounts are drawn from one source made with the seed, so a
 * failing seed can be run again. At the end the history is walked to its newest state, to its
 * oldest and forward again, which must give the same film and rounds.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createChance } from '../../tests/support/chance.ts';
import { openBoard, openRenders, settle } from '../../tests/support/open-board.ts';
import { clipsOnBoard, slotsOf, stockedBoard } from '../../tests/support/stocked-board.ts';
import { type BoardAddress, type PlaceKind, readPieces } from './model/board-pieces.ts';
import { beginRoundResize } from './model/round-sections.ts';

const STEPS = 150;
/** More than there are. */
const ALL_STEPS = 200;

afterEach(() => {
  vi.unstubAllGlobals();
});

/** A board with one round, and everything that an editor does there, by chance. */
const openAnyBoard = async (seed: number) => {
  const renders = openRenders();
  vi.stubGlobal('document', { dispatchEvent: () => true });
  const { review, files } = stockedBoard().board;
  const { board, film } = openBoard({ review, files: [...files.values()] });
  await settle();
  await renders.asked[0]?.finish('/1.mp4');

  const { below, of } = createChance(seed);
  const around = () => ({ ...board.shown.getState().source, ...board.shown.getState() });
  const edits = () => film.getState().boardEdits;
  const rounds = () => film.getState().drafts;
  const shot = () => of(board.shown.getState().entries).name;
  const anything = (): BoardAddress => {
    // Empty lists are left out, because a clip is drawn from the chosen list next.
    const filled = [...readPieces(around(), edits())].filter(([, own]) => own.length > 0);
    const [list, own] = of(filled);
    const { id, sectionId } = of(own);
    return { kind: list.split(' ')[0] as PlaceKind, id, sectionId };
  };
  // Begins at 1 since the first film asked for was already finished while the board was opened.
  let made = 1;
  const actions: Record<string, () => unknown> = {
    transfer: () => {
      const { id, ...place } = anything();
      // The target is drawn apart from the clip that moves, so a clip may also be dropped on
      // itself or next to itself.
      return board.clips.transfer([anything()], { ...place, ...of([{ id }, { afterId: id }]) });
    },
    replace: () => board.clips.replace(shot()),
    reorder: () => board.clips.reorder(shot(), { name: shot(), side: 'after' }),
    store: () => board.clips.sendToStorage([anything()]),
    rotate: () => board.edit((now) => ({ ...now, shotRotations: { a: below(360) } })),
    resize: () => {
      const slots = slotsOf([1, 2, 3].map(() => 1 + below(6)));
      film.setState({ boardEdits: beginRoundResize(edits(), { slots, rounds: rounds() }) });
    },
    reset: board.rounds.reset,
    select: () => rounds().length > 0 && board.rounds.select(of(rounds())),
    remove: () => rounds().length > 1 && board.rounds.remove(of(rounds())),
    // Not awaited: its film is only finished by a later `finish` step, so waiting here could stop
    // the run for good.
    generate: () => void board.build.generate(),
    finish: () => {
      const film = renders.asked[made];
      // Counted only when a film was asked for; the first one finished here becomes /2.mp4, which
      // keeps it apart from /1.mp4.
      if (film) made += 1;
      return film?.finish(`/${made}.mp4`);
    },
    undo: board.undo,
    redo: board.redo,
  };
  return {
    board,
    act: async () => {
      const name = of(Object.keys(actions));
      await actions[name]?.();
      await settle();
      return name;
    },
    // Sorted, so that moving clips about makes no difference, while a lost or doubled clip does.
    clips: () => String(clipsOnBoard(around(), edits()).sort()),
    /** All that can be seen of the film and its rounds. */
    shown: () => [
      board.shown.getState().entries.map(({ name, sectionId }) => `${name} ${sectionId}`),
      rounds().map(({ moviePath }) => moviePath),
      edits().shotRotations,
      board.view.getState().dockRound,
    ],
  };
};

test.each([16, 34, 46])('an editor loses no clip, whatever is done and built: %i', async (seed) => {
  const { board, act, clips, shown } = await openAnyBoard(seed);
  const everything = clips();
  const done: string[] = [];
  for (let step = 0; step < STEPS; step++) {
    done.push(await act());
    const { total } = board.shown.getState().extra;
    if (total > 0 || clips() !== everything)
      expect.fail(`${total} shots too many, or not each clip once: ${done.slice(-10)}`);
  }
  const turn = (way: () => void) => {
    for (let step = 0; step < ALL_STEPS; step++) way();
    return shown();
  };
  // The last steps may have been undos, so redo goes first to reach the newest state.
  const last = turn(board.redo);
  turn(board.undo);
  expect(turn(board.redo)).toEqual(last);
});

/*
 * Checks how shots get their colours: from the sliders, by copying, and by grading the whole film.
 * Boards are opened under fake timers, with a canvas that answers every query with the selected
 * tiles, and the outcome is mostly read from the stored grades by settings key. The last test
 * builds its own colours around an open board, so that it decides when the analysis ends.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type ColorGrade, normalizeColor } from '../../../common/picture/color-grade.ts';
import { openBoard, openRenders } from '../../../tests/support/open-board.ts';
import { rotateShot } from '../edits/rotate-shot.ts';
import type { FilmEntry } from '../model/film-entries.ts';
import { createShotColors } from './shot-colors.ts';

/** Tiles on the board. */
let selected: { dataset: { filmKey: string } }[];

beforeEach(() => {
  vi.useFakeTimers();
  openRenders();
  vi.stubGlobal('cancelAnimationFrame', () => {});
  // Lives outside the tests, so a selection would otherwise carry over into the next one.
  selected = [];
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const open = () => {
  const { board, film } = openBoard();
  // Reads the variable at each query, so select works after the board is open.
  board.canvas.current = { querySelectorAll: () => selected } as never;
  const shots = board.shown.getState().entries;
  const choose = (index: number) => board.colors.open(shots[index] as (typeof shots)[number]);
  choose(0);
  vi.runAllTimers();
  const select = (...indexes: number[]) => {
    selected = indexes.map((index) => ({ dataset: { filmKey: shots[index]?.name ?? '' } }));
  };
  return { ...board, choose, select, stored: () => film.getState().boardEdits.shotColors ?? {} };
};

/**
 * A settings key is a JSON list of the file's name and the start in seconds, written with three
 * decimals.
 */
const [FIRST, SECOND] = [JSON.stringify(['A1.mp4', '2.000']), JSON.stringify(['A2.mp4', '1.000'])];
const grade = (exposure: number) => normalizeColor({ exposure });

test('one pull at a slider is one step back', () => {
  const { colors, stored, undo } = open();
  for (const pull of [
    [0.5, 1],
    [1.5, 2],
  ]) {
    // Only the first change after this can be undone by itself; 1.5 and 2 are one step, so undo
    // leads from 2 to 1.
    colors.beginChange();
    for (const exposure of pull) {
      colors.change(grade(exposure));
      vi.runAllTimers();
    }
  }
  expect(stored()).toEqual({ [FIRST]: grade(2) });
  undo();
  expect(stored()).toEqual({ [FIRST]: grade(1) });
  undo();
  expect(stored()).toEqual({});
});

test('colours are copied from one shot to another, and taken off it', () => {
  const { colors, choose, stored } = open();
  // Nothing is copied yet, so this must leave the film as it is.
  colors.paste();
  expect(stored()).toEqual({});
  colors.change(grade(1));
  colors.copy();
  choose(1);
  colors.paste();
  expect(stored()).toEqual({ [FIRST]: grade(1), [SECOND]: grade(1) });
  colors.reset();
  expect(stored()).toEqual({ [FIRST]: grade(1) });
});

test('selected shots are coloured together; the open one only goes along with its sliders', () => {
  const { colors, select, stored } = open();
  select(1);
  colors.change(grade(1));
  expect(stored()).toEqual({ [FIRST]: grade(1), [SECOND]: grade(1) });
  // Reset goes to the selected shot alone, while the change before it reached the open one too.
  colors.reset();
  expect(stored()).toEqual({ [FIRST]: grade(1) });
  // Takes the grade of the open shot, 1, though another is selected; the paste then gives it to
  // the selected one, and the open shot keeps its 2.
  colors.copy();
  colors.change(grade(2));
  colors.paste();
  expect(stored()).toEqual({ [FIRST]: grade(2), [SECOND]: grade(1) });
});

test('the open shot is seen as it is turned, and closed when it leaves the film', () => {
  const { colors, edit, preview } = open();
  // From here on each change of the shown film is compared with what the preview holds.
  const stop = colors.follow();
  edit(rotateShot(FIRST, null));
  expect(preview.state.getState().shot?.rotation).toBe(90);
  const removed = [colors.shot()?.name ?? ''];
  edit((edits) => ({ ...edits, removed }));
  expect(colors.state.getState().shot).toBeNull();
  expect(preview.state.getState().shot).toBeNull();
  stop();
});

test('the film is graded but for what was coloured by hand meanwhile, and no other film is', async () => {
  const board = open();
  // Replaced by the promise's own resolve as soon as an analysis starts.
  let finish = (_grades: [string, ColorGrade][]) => {};
  const {
    autoColor,
    open: show,
    change,
  } = createShotColors({
    ...{ ...board, changes: board, selected: () => [] },
    analyze: () =>
      new Promise((resolve) => {
        finish = resolve;
      }),
  });
  const found: [string, ColorGrade][] = [
    [FIRST, grade(0.3)],
    [SECOND, grade(0.4)],
  ];
  // Not awaited: the call runs at once as far as the analysis, so it has noted the colours before
  // the change below is made.
  const grading = autoColor();
  show(board.shown.getState().entries[0] as FilmEntry);
  change(grade(1));
  finish(found);
  await grading;
  // The first shot keeps the 1 set by hand instead of the 0.3 that was found; the second,
  // untouched, gets its 0.4.
  expect(board.stored()).toEqual({ [FIRST]: grade(1), [SECOND]: grade(0.4) });

  const late = autoColor();
  // Neither shot has colours now, so it is the other job id that keeps the late grades out.
  board.film.setState({ cloudJobId: 'job_2', boardEdits: {} });
  finish(found);
  await late;
  expect(board.stored()).toEqual({});
});

/*
 * Tries the board's documentary edits on a whole opened board: swapping a shot for an alternative,
 * lending one from Storage, and moving or copying items by drop. `open` builds the film and hands
 * out readers that ask the store anew at each call, so the same reader serves before and after an
 * edit. An edit's answer and the items it leaves are checked together. Where a test goes on to
 * undo, it first awaits `settle`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CoverShot, SpeechClip } from '../../../common/films/documentary.ts';
import { openBoard, openRenders, settle } from '../../../tests/support/open-board.ts';
import { filmWithStorage } from '../../../tests/support/storage-film.ts';
import { restoreFilm } from '../../film/record.ts';

beforeEach(() => {
  openRenders();
});
// Globals stubbed through vitest outlast a test unless they are put back.
afterEach(() => {
  vi.unstubAllGlobals();
});

const speech = (id: string): SpeechClip => ({
  ...{ id, path: `/day/${id}.mp4`, text: id },
  ranges: [{ start: 0, end: 5 }],
});
const shot = (file: string, start: number): CoverShot => ({
  ...{ file, start, dur: 1.5, sectionId: 'outdoor' },
});

/** Two speeches with two shots between them, before a film with much in Storage. */
const open = () => {
  // C0 to C9; the two shots of the documentary are cut from C1 and C2.
  const clips = Array.from({ length: 10 }, (_, index) => `/day/C${index}.mp4`);
  const contents = { clips, seconds: 40, sections: ['outdoor', 'party'], shots: 1, moments: 4 };
  const film = filmWithStorage('speeches', contents);
  // The duration is the sum of its items: two speeches of 5 seconds and two shots of 1.5 make 13.
  const documentary = {
    duration: 13,
    plan: { clips: [speech('vow'), speech('toast')] },
    breaths: [{ afterClip: 0, shots: [shot('/day/C1.mp4', 30), shot('/day/C2.mp4', 30)] }],
  };
  // Each round gets the same documentary, so it is there whichever round is shown.
  const drafts = film.drafts?.map((round) => ({ ...round, documentary }));
  const opened = openBoard(restoreFilm({ ...film, drafts }));
  const { board } = opened;
  const items = () => board.shown.getState().documentary?.items ?? [];
  return {
    ...opened,
    items,
    // A copied shot has an id that cannot be known beforehand, so one that starts with eight
    // characters, a dash, four and a dash reads as 'new'. The ids below are too short to match and
    // stay as they are.
    ids: () => items().map(({ id }) => id.replace(/^(.{8}-.{4})-.*/, 'new')),
    shotOf: (id: string) => {
      const item = items().find((other) => other.id === id);
      return item?.kind === 'broll' ? item.shot : undefined;
    },
  };
};

const [VOW, FIRST, SECOND, TOAST] = ['speech-0', 'broll-0-0', 'broll-0-1', 'speech-1'] as const;

test('a shot between speeches is clicked through all that its section has, and stays as long', async () => {
  const { board, film, shotOf } = open();
  const { boardEdits } = film.getState();
  const seen: string[] = [];
  // Each turn notes the shot before swapping it, so `seen[0]` is the untouched one and `seen[6]`
  // is what six swaps lead to.
  for (let turn = 0; turn < 7; turn++) {
    const { file, start, dur } = shotOf(FIRST) ?? {};
    expect(dur).toBeCloseTo(1.5);
    seen.push(`${file}@${start}`);
    expect(board.documentary.swap(FIRST)).toBe(true);
    await settle();
  }
  // Itself, the film's shot and four moments of Storage.
  expect(new Set(seen.slice(0, 6)).size).toBe(6);
  expect(seen[6]).toBe(seen[0]);
  // With the documentary's own edit left out, the board's edits must equal those from before the
  // swaps.
  expect({ ...film.getState().boardEdits, documentaryEdit: undefined }).toEqual(boardEdits);
  board.undo();
  // Six swaps make a full round, so the state before the seventh already shows the first shot
  // again, and undo has to bring that back.
  expect(`${shotOf(FIRST)?.file}@${shotOf(FIRST)?.start}`).toBe(seen[0]);
  // A speech is no cover shot, so nothing is swapped.
  expect(board.documentary.swap(VOW)).toBe(false);
});

test('Storage lends a copy to the shot that waits for one, until it is closed', async () => {
  const { board, items, shotOf } = open();
  const { documentary, storage } = board;
  documentary.waitAt(FIRST);
  storage.reveal('outdoor');
  const [clip] = storage.shown().items;
  storage.press(clip?.id ?? '', { isRange: false });
  expect(storage.replace()).toBe(true);
  expect(shotOf(FIRST)?.file).toBe(clip?.file.path);
  // Lending leaves the clip in Storage, unchanged and still first in its list.
  expect(storage.shown().items[0]).toEqual(clip);
  await settle();

  // One moment is shown once.
  documentary.waitAt(SECOND);
  const before = items();
  expect(storage.replace()).toBe(false);
  // Compared by reference: a refused replacement must leave the very same array in the store.
  expect(items()).toBe(before);
  expect(storage.state.getState().message).toBe('That clip cannot replace the marked shot');
  storage.close();
  expect(documentary.waitsAt()).toBeNull();
});

test('items are put in another order, and what lies on the board goes between them', async () => {
  const { board, film, ids, shotOf } = open();
  const { documentary } = board;
  // The answer and the order of ids come back in one array, so one expectation covers both.
  const drop = (kind: 'documentary' | 'film', id: string, place: object) => {
    const isDone = documentary.drop({ kind, id }, place);
    return [isDone, ...ids()];
  };
  const after = { besideId: SECOND, side: 'after' } as const;
  expect(drop('documentary', VOW, after)).toEqual([true, FIRST, SECOND, VOW, TOAST]);
  // What follows SECOND is now VOW itself, and putting it before itself changes nothing.
  expect(drop('documentary', VOW, after)).toEqual([false, FIRST, SECOND, VOW, TOAST]);
  // With no neighbour named, the item goes to the end.
  expect(drop('documentary', FIRST, {})).toEqual([true, SECOND, VOW, TOAST, FIRST]);
  const [name = ''] = board.shown.getState().entries.map((entry) => entry.name);
  const before = { besideId: SECOND, side: 'before' } as const;
  expect(drop('film', name, before)).toEqual([true, 'new', SECOND, VOW, TOAST, FIRST]);
  // The same shot already stands among the items as 'new', so it cannot take SECOND's place as
  // well; once undo has removed that copy, it can.
  expect(drop('film', name, { replaceId: SECOND })[0]).toBe(false);
  await settle();
  board.undo();
  expect(drop('film', name, { replaceId: SECOND })[0]).toBe(true);
  // The file is the dropped one's, while the length stays that of the shot it replaced.
  expect(shotOf(SECOND)).toMatchObject({ file: '/day/C0.mp4', dur: 1.5 });

  documentary.waitAt(FIRST);
  // Another active round makes the board forget which item was waiting.
  film.setState(({ boardEdits }) => ({
    boardEdits: { ...boardEdits, activeRoundPath: '/other.mp4' },
  }));
  expect(documentary.waitsAt()).toBeNull();
});

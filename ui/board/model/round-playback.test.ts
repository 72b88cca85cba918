/*
 * Checks both ways between a playing film and the board: from a time to the cut, and from a cut to
 * the time at which it starts. The second test covers the order in which rounds are listed.
 */
import { expect, test } from 'vitest';
import type { DraftRound, RoundPick } from '../../../common/films/rounds.ts';
import { boardSource } from '../../../tests/support/board.ts';
import { filmEntries } from './film-entries.ts';
import { dockRoundOrder } from './round-order.ts';
import { cutForPick, entryAtTime, pickForCut, roundPlaybackEntries } from './round-playback.ts';

/**
 * All picks share one file, so a match can rest only on the board key, the rank or the section.
 */
const pick = (boardKey: string | undefined, sectionId: string, dur = 1): RoundPick => ({
  file: '/a.mp4',
  boardKey,
  sectionId,
  start: 0,
  dur,
});

test('the shot that plays is found on the board, or what is in its place now', () => {
  // A1@6 stands where A1@2 was rendered, and A2@1 is marked, so it is no longer counted among the
  // cuts.
  const entries = filmEntries(boardSource({ substitutions: { 1: 101 }, excluded: ['A2@1'] }));
  const picks = roundPlaybackEntries({
    documentary: { duration: 10 },
    picks: [
      pick('A1@2', 'preparation', 0.01),
      pick('A2@1', 'preparation'),
      { ...pick(undefined, 'outdoor'), selectionRank: 3 },
    ],
  });
  // Null means that nothing plays at that time; undefined means that a shot plays but the board
  // has no cut for it.
  const nameAt = (time: number) => {
    const playing = entryAtTime(picks, time);
    return playing && cutForPick(picks, playing, entries)?.name;
  };
  // No shot is shorter than a frame.
  expect([9.9, 10, 10.05, 11.05, 99].map(nameAt)).toEqual([null, 'A1@6', undefined, 'B1@3', null]);
  const startOf = (name: string) => {
    const entry = entries.find((shot) => shot.name === name);
    return entry && pickForCut(picks, entry, entries)?.playbackStart;
  };
  // A marked cut still finds its own pick, so A2@1 starts at 10.04, one frame after the first
  // shot.
  expect(['A1@6', 'A2@1', 'B1@3'].map(startOf)).toEqual([10, 10.04, 11.04]);
});

test('new rounds stand above those that were put in order', () => {
  const rounds = ['1', '2', '3', '4'].map((moviePath) => ({ moviePath }) as DraftRound);
  const order = (placed: string[]) =>
    dockRoundOrder(rounds, placed)
      .map(({ moviePath }) => moviePath)
      .join('');
  expect(order([])).toBe('4321');
  // Round 4 has no place yet and comes first; the others follow as placed.
  expect(order(['1', '3', '2'])).toBe('4132');
});

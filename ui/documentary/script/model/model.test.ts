/*
 * Checks the rules of the script's model with small tables: which status wins, where a moved or
 * dropped card goes, and how fast a list scrolls at its edges. A last test reads a short made-up
 * transcript to see which words remain usable and how a clip's ends settle on words.
 */
import { expect, test } from 'vitest';
import { spokenFile, spokenMap } from '../../../../tests/support/spoken-film.ts';
import { snapClipToWords, transcriptViewFiles } from '../../model/transcript-view.ts';
import { type DropTarget, dropSlot, edgeScrollSpeed, moveIdBefore } from './order.ts';
import { type ScriptSituation, scriptStatus } from './status.ts';

const spoken = spokenMap([spokenFile('/a', 'I do. So do I.')]);
const silent = spokenMap([{ path: '/a', fingerprint: '' }]);
/**
 * Gives "idle" by itself, so each row below names only what differs from it.
 */
const calm: ScriptSituation = {
  ...{ sound: 'done', hasError: false, map: spoken, options: null, busy: false, selected: 0 },
};

// Rows with two causes fix which one wins: "unavailable" beats an error, an error beats a silent
// map, and a silent map beats proposals.
test.each<[string, Partial<ScriptSituation>]>([
  ['empty', { sound: 'unavailable', hasError: true }],
  ['failed', { sound: 'failed', options: [1] }],
  ['failed', { hasError: true, map: silent }],
  ['empty', { map: silent, options: [1] }],
  ['done', { options: [1] }],
  ['done', { options: [], selected: 1 }],
  ['empty', { options: [] }],
  ['preparing', { sound: 'waiting', map: null }],
  ['preparing', { busy: true }],
  ['idle', {}],
])('a script is %s with %j', (status, situation) => {
  expect(scriptStatus({ ...calm, ...situation })).toBe(status);
});

// A target that is the moved clip itself, or is not in the list, leaves the order alone; a null
// target appends.
test.each<[string, DropTarget, string]>([
  ['a', { id: 'c', after: false }, 'bac'],
  ['a', { id: 'c', after: true }, 'bca'],
  ['a', { id: 'a', after: true }, 'abc'],
  ['a', { id: 'x', after: true }, 'abc'],
  ['b', { id: null, after: false }, 'acb'],
  ['new', { id: null, after: false }, 'abcnew'],
])('%s moved to %j', (id, target, order) => {
  expect(moveIdBefore(['a', 'b', 'c'], id, target).join('')).toBe(order);
});

const cards = ['a', 'b', 'c'].map((id, place) => ({ id, top: place * 100, height: 90 }));

// The middles are at 45, 145 and 245, and "b" is left out as the carried card. So 100 is past "a"
// and before the middle of "c", while 246 is past them all.
test.each<[number, DropTarget]>([
  [40, { id: 'a', after: false }],
  [100, { id: 'c', after: false }],
  [246, { id: 'c', after: true }],
])('a card let go at %i px', (y, target) => expect(dropSlot(cards, y, 'b')).toEqual(target));

// The list is 200 high, so its edge zones are a quarter of that, 50, instead of 52. Full speed is
// reached on the edge itself, and one pixel outside it is 0.
test.each([
  [99, 0],
  [100, -360],
  [200, 0],
  [300, 360],
])('at %i px a list from 100 to 300 scrolls by %i px a second', (y, speed) =>
  expect(edgeScrollSpeed(y, { top: 100, bottom: 300 })).toBe(speed),
);

test('the transcript has what may be used and is not in the script', () => {
  const clip = (start: number, end: number) => ({
    ...{ path: '/a', text: '', start, end, ranges: [{ start, end }] },
  });
  const view = transcriptViewFiles(spoken, [clip(0, 1.79), clip(3, 4.7)], [clip(0.8, 1.5)]);
  // A word counts that ends 0.01 s after the clip, and none that ends 0.1 s after it.
  expect(view.files[0]?.words).toMatchObject([
    { text: 'I', sourceIndex: 0 },
    { text: 'do', sourceIndex: 3 },
  ]);
  expect(snapClipToWords(clip(0.04, 2.9), spoken.files)).toMatchObject({ start: 0, end: 2.8 });
  expect(snapClipToWords(clip(0.5, 0.9), spoken.files)).toMatchObject({ start: 0.5, end: 0.9 });
  // The sound was read again, and its last words were not understood.
  expect(snapClipToWords(clip(0, 9.8), spoken.files)).toMatchObject({ start: 0, end: 9.8 });
});

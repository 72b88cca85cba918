/*
 * Checks how words are toggled in a clip and how a clip without words of its own gets them from
 * its file. The sample words touch each other, so the ranges show exactly where something was cut.
 */
import { expect, test } from 'vitest';
import type { SpeechClip } from '../../../common/films/documentary.ts';
import { sourceWords, toggleWord, wordsOfClip } from './clip-words.ts';

/** One after the other without a pause; "a" is as short as words can be. */
const words = [
  { text: 'she', start: 0, end: 0.4 },
  { text: 'was', start: 0.4, end: 0.8 },
  { text: 'a', start: 0.8, end: 0.83 },
  { text: 'child', start: 0.83, end: 1.4 },
];
const clip: SpeechClip = {
  ...{ path: '/a.mp4', text: 'she was a child', start: 0, end: 1.4 },
  ranges: [{ start: 0, end: 1.4 }],
};

test('each word is taken out and put back, however short it is; the last one stays', () => {
  let shown = clip;
  // Each press works on the result of the one before, so the order of the presses below matters.
  const press = (place: number) => {
    shown = toggleWord(shown, words, words[place] as (typeof words)[0]);
    return [shown.text, shown.ranges.length];
  };
  // The gap left by "a" splits the one range in two; putting it back joins them again.
  expect(press(2)).toEqual(['she was child', 2]);
  expect(wordsOfClip(shown, words)).toEqual([words[0], words[1], words[3]]);
  expect(press(2)).toEqual(['she was a child', 1]);
  press(0);
  press(1);
  expect(press(3)).toEqual(['a', 1]);
  // Only "a" is left here, and pressing it changes nothing.
  expect(press(2)).toEqual(['a', 1]);
});

test('a clip of an earlier version finds its words in its file', () => {
  const file = { path: '/a.mp4', fingerprint: '', words };
  const map = { schema: 'tovix_audio_map_v1' as const, signature: '', files: [file] };
  const short = { ...clip, ranges: [{ start: 0.4, end: 0.83 }] };
  expect(sourceWords(short, map)).toEqual([words[1], words[2]]);
  expect(sourceWords(short, null)).toEqual([]);
});

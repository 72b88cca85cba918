/*
 * Checks how words timed on a joined reel come back as utterances and sound events of their
 * sources. Two sources, A and B, lie end to end on one reel; the cases put words on it, build the
 * map and compare what the files got in their own seconds. One case adds a second reel to check
 * merging, and the last table asks for the labels of sounds directly.
 */
import { expect, test } from 'vitest';
import type { ReelManifestRow } from '../../../common/bridge/scans.ts';
import { buildAudioMap, type HeardWord, mergeAudioMaps } from './audio-map.ts';
import { soundEventLabel } from './sound-events.ts';

const source = (name: string, place: Partial<ReelManifestRow>): ReelManifestRow => ({
  ...{ name, path: `/${name}`, tag: 'untagged', fingerprint: name },
  ...{ reelStart: 0, sourceStart: 0, duration: 100, sourceDuration: 100 },
  ...place,
});
/**
 * A fills the reel from 0 to 100 and B from 100 to 150. B's source lasts 80 seconds, so 30 are
 * left for another reel.
 */
const reel = [
  source('A.mp4', {}),
  source('B.mp4', { reelStart: 100, duration: 50, sourceDuration: 80 }),
];

const said = (
  start: number,
  end: number,
  text = 'yes',
  more: Partial<HeardWord> = {},
): HeardWord => ({
  ...{ start, end, text, speaker_id: 'ada' },
  ...more,
});
const heard = (...words: HeardWord[]) => buildAudioMap({ words }, reel, 'set').files;

// A pause may last 1.4 seconds: 10.4 to 11.7 is 1.3 and joins, 10.4 to 11.9 is 1.5 and splits. An
// utterance may span 14 seconds, so the word that ends at 15 opens a new one.
test.each<[string, HeardWord[], string[]]>([
  ['a short pause', [said(10, 10.4), said(11.7, 12, 'dear')], ['10-12 yes dear']],
  ['a long pause', [said(10, 10.4), said(11.9, 12.3)], ['10-10.4 yes', '11.9-12.3 yes']],
  ['another speaker', [said(1, 2), said(2, 3, 'no', { speaker_id: 'ben' })], ['1-2 yes', '2-3 no']],
  [
    'a speech without an end',
    Array.from({ length: 16 }, (_word, second) => said(second, second + 1, `${second}`)),
    ['0-14 0 1 2 3 4 5 6 7 8 9 10 11 12 13', '14-16 14 15'],
  ],
  [
    'blanks between the words',
    [said(1, 2), said(2, 2, ' ', { type: 'spacing' }), said(2, 3)],
    ['1-3 yes yes'],
  ],
])('speech is written down in utterances: %s', (_case, words, expected) => {
  const [{ utterances = [] } = {}] = heard(...words);
  expect(utterances.map(({ start, end, text }) => `${start}-${end} ${text}`)).toEqual(expected);
});

test('words stand at the time of their own source, also where two reels share it', () => {
  const [, second] = heard(said(103, 103.5));
  expect(second?.utterances).toEqual([{ start: 3, end: 3.5, speaker: 'ada', text: 'yes' }]);
  // The last 30 seconds lie on the next reel.
  const next = [source('B.mp4', { sourceStart: 50, duration: 30, sourceDuration: 80 })];
  // B goes on from its second 50 here, so the word at 1 lands at 51. The first map has no
  // language, so "en" comes from the second; one partial map makes the result partial.
  const merged = mergeAudioMaps(
    [
      buildAudioMap({ words: [said(103, 103.5)] }, reel),
      buildAudioMap({ words: [said(1, 2)], language_code: 'en', partial: true }, next),
    ],
    'set',
  );
  expect(merged).toMatchObject({ signature: 'set', language: 'en', partial: true });
  expect(
    merged.files.map(({ path, utterances }) => [path, utterances?.map(({ start }) => start)]),
  ).toEqual([
    ['/A.mp4', []],
    ['/B.mp4', [3, 51]],
  ]);
});

// Both words have their middle in A, which ends at 100. The end at 100.04 is within the allowed
// 0.05 seconds; the one at 100.2 is not, and that word is dropped.
test('a word that runs into the next source belongs to none', () => {
  expect(
    heard(said(99, 100.04), said(98, 100.2)).flatMap(({ utterances }) => utterances),
  ).toHaveLength(1);
});

test('guests are heard, music is not', () => {
  const sound = (text: string) => said(1, 2, text, { type: 'audio_event' });
  const [file] = heard(sound('(applause)'), sound('(music)'));
  expect(file?.events).toEqual([{ start: 1, end: 2, label: 'applause', text: '(applause)' }]);
});

// Claps win where laughter is named too, and an empty label keeps a sound out of the events.
test.each([
  ['[Crowd cheering]', 'cheering'],
  ['(laughter and claps)', 'applause'],
  ['מחיאות כפיים', 'applause'],
  ['צעקות של הקהל', 'cheering'],
  ['צעקות', ''],
  ['צחוקים', 'laughter'],
  ['door', ''],
])('the sound %j is labelled %j', (text, label) => {
  expect(soundEventLabel(text)).toBe(label);
});

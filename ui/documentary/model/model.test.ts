/*
 * Tests the model of the documentary board from end to end: a draft becomes an edit, the edit is
 * changed, merged with a new script and turned back into build input. The later tests cover words,
 * playback, reels and sound types on their own. The board tests share one edit and compare against
 * it by identity, so the functions under test must return new objects and leave it untouched.
 */
import { expect, test } from 'vitest';
import type {
  CoverShot,
  DocumentaryEdit,
  SpeechClip,
  TranscriptWord,
} from '../../../common/films/documentary.ts';
import { documentaryBuildInput } from './build-input.ts';
import { nextRangeStart } from './clips.ts';
import { documentaryEditFromDraft } from './edit.ts';
import {
  insertBrollShot,
  moveDocumentaryItem,
  removeDocumentaryItem,
  replaceBrollShot,
  trimBrollShot,
} from './edit-items.ts';
import { mergeDocumentaryPlan } from './merge-plan.ts';
import { chosenSoundTypes, soundTypesLabel, toggleSoundType } from './sound-types.ts';
import { fillWordSpeakers, sourceWordsFromReels } from './transcripts.ts';
import { clipFromWordSelection, clipFromWords } from './words.ts';

/**
 * One range over the whole clip, ten seconds unless told otherwise.
 */
const clip = (id: string, end = 10): SpeechClip => ({
  ...{ id, path: `/${id}.mp4`, text: id, start: 0, end },
  ranges: [{ start: 0, end }],
});
const shot = (file: string, start = 0, dur = 2): CoverShot => ({ file, start, dur });

/** Speech a, shots x and y, speech b; a picture lies over b. */
const edit = documentaryEditFromDraft({
  duration: 24,
  plan: { clips: [clip('a'), clip('b')] },
  breaths: [{ afterClip: 0, shots: [shot('/x.mp4'), shot('/y.mp4')] }],
  overlays: [{ ...shot('/z.mp4'), speechIndex: 1, offset: 3 }],
}) as DocumentaryEdit;
const idsOf = ({ items }: DocumentaryEdit) => items.map(({ id }) => id);

test('a built documentary becomes its speech with the shots after it, and back what is built', () => {
  expect(idsOf(edit)).toEqual(['speech-0', 'broll-0-0', 'broll-0-1', 'speech-1']);
  // Puts y before the first speech, so that the film opens with a shot.
  const opened = moveDocumentaryItem(edit, 'broll-0-1', 'speech-0');
  const { plan, manualSelection } = documentaryBuildInput(opened);
  expect(plan.clips.map(({ id }) => id)).toEqual(['a', 'b']);
  // Shots ahead of all speech come back under afterClip -1, while x stays behind clip 0.
  expect(manualSelection.breaths).toMatchObject([
    { afterClip: -1, shots: [{ file: '/y.mp4' }] },
    { afterClip: 0, shots: [{ file: '/x.mp4' }] },
  ]);
  // The position counts speech alone: 10 seconds of a plus the offset 3 make 13, although four
  // seconds of shots now lie before b as well.
  expect(manualSelection.overlays).toMatchObject([{ file: '/z.mp4', speechIndex: 1, at: 13 }]);
});

test('a change that cannot be made leaves the very same documentary', () => {
  // The source ends exactly dur seconds after the start at 5, so dur is all that there is to take.
  const long = (dur: number) => ({ ...shot('/new.mp4', 5, dur), sourceEnd: 5 + dur });
  // Compared with toBe, so an equal copy would fail. A source of 1.998 seconds is too short for
  // the 2-second shot, and y from 1.998 is turned down while broll-0-1 plays y from 0 to 2.
  for (const same of [
    moveDocumentaryItem(edit, 'speech-0', 'speech-0'),
    moveDocumentaryItem(edit, 'speech-0', 'gone'),
    removeDocumentaryItem(removeDocumentaryItem(edit, 'gone'), 'gone'),
    replaceBrollShot(edit, long(1.998), 'broll-0-0'),
    replaceBrollShot(edit, { ...shot('/y.mp4', 1.998) }, 'broll-0-0'),
    insertBrollShot(edit, shot('/new.mp4'), { beforeId: 'gone' }),
  ])
    expect(same).toBe(edit);
  // The last speech of a film cannot be taken out, even with shots still beside it.
  const alone = removeDocumentaryItem(edit, 'speech-1');
  expect(removeDocumentaryItem(alone, 'speech-0')).toBe(alone);
  // Half a millisecond too little is let through, and the shot keeps its full 2 seconds.
  const replaced = replaceBrollShot(edit, long(1.9995), 'broll-0-0');
  expect(replaced.items[1]).toMatchObject({ id: 'broll-0-0', shot: { file: '/new.mp4', dur: 2 } });
});

test('a slow shot is trimmed by its source, down to one frame of the film', () => {
  // At half speed the 4 seconds of film use source 0 to 2.
  const slow = insertBrollShot(edit, { ...shot('/slow.mp4', 0, 4), speed: 0.5 }, { id: 'slow' });
  const trim = (end: number) => trimBrollShot(slow, 'slow', { start: 1, end });
  // From 1 to 1.015 makes 0.03 seconds of film, less than a frame; 2.1 lies past the source's end
  // at 2. From 1 to 1.03 makes 0.06, which is enough.
  expect(() => trim(1.015)).toThrow('Outside shot range');
  expect(() => trim(2.1)).toThrow('Outside shot range');
  expect(trim(1.03).items.at(-1)).toMatchObject({ shot: { start: 1, dur: expect.closeTo(0.06) } });
});

test('a changed script keeps what the board did to speech that stayed', () => {
  // The board's cut of b to four seconds. Its end stays 10 and only the range is shorter, which
  // tells it from a clip of the script below.
  const short = { ...clip('b'), ranges: [{ start: 0, end: 4 }] };
  const changed: DocumentaryEdit = {
    ...edit,
    items: edit.items.map((item) => (item.id === 'speech-1' ? { ...item, clip: short } : item)),
  } as DocumentaryEdit;
  // The order changes and c is new, so the items are regrouped: b comes first with its cut, and a
  // brings its two shots along.
  const swapped = mergeDocumentaryPlan(changed, { clips: [clip('b'), clip('a'), clip('c')] });
  expect(idsOf(swapped).slice(0, 4)).toEqual(['speech-1', 'speech-0', 'broll-0-0', 'broll-0-1']);
  expect(swapped.items[0]).toMatchObject({ clip: short });
  expect(swapped.items.at(-1)).toMatchObject({ kind: 'speech', clip: { id: 'c' } });
  // The merge itself keeps this overlay, as the words of speech-1 are the same; it is the build
  // input that has none.
  expect(documentaryBuildInput(swapped).manualSelection.overlays).toEqual([]);

  // Here b itself was changed in the script, so the board's cut gives way to the new clip and the
  // picture over it goes.
  const rewritten = mergeDocumentaryPlan(changed, { clips: [clip('a'), clip('b', 8)] });
  expect(rewritten.items[3]).toMatchObject({ clip: { end: 8 } });
  expect(rewritten.overlays).toEqual([]);

  // Only the sound of b is new, so the cut and the overlay both stay.
  const recorded = { clips: [clip('a'), { ...clip('b'), audioPath: '/bed.m4a' }] };
  const heard = mergeDocumentaryPlan(changed, recorded);
  expect(heard.items[3]).toMatchObject({ clip: { ...short, audioPath: '/bed.m4a' } });
  expect(heard.overlays).toEqual(changed.overlays);

  // Speech a was in the earlier script and was removed on the board, so it stays out while c comes
  // in. Its shots x and y now open the film.
  const without = removeDocumentaryItem(edit, 'speech-0');
  const grown = mergeDocumentaryPlan(without, { clips: [clip('a'), clip('b'), clip('c')] });
  expect(grown.items.map((item) => item.kind === 'speech' && item.clip.id)).toEqual([
    ...[false, false, 'b', 'c'],
  ]);
});

test('words become ranges that are played', () => {
  const word = (start: number, sourceIndex?: number): TranscriptWord => ({
    ...{ text: `w${start}`, start, end: start + 0.5 },
    ...(sourceIndex !== undefined && { sourceIndex }),
  });
  const ranges = (words: TranscriptWord[]) => clipFromWords(clip('a'), words)?.ranges;
  // Places 3 and 4 are neighbours and join across the pause; place 7 is not, so a new range
  // begins.
  expect(ranges([word(3, 3), word(4, 4), word(7, 7)])).toEqual([
    { start: 3, end: 4.5 },
    { start: 7, end: 7.5 },
  ]);
  // Without places nothing shows that words were left out, and one range spans them all.
  expect(ranges([word(3), word(7)])).toEqual([{ start: 3, end: 7.5 }]);
  const all = [word(0), word(1), word(2)];
  const [first, , last] = all as [TranscriptWord, TranscriptWord, TranscriptWord];
  // Leaving out the middle word splits the ranges, while start and end still enclose both.
  expect(clipFromWordSelection(clip('a'), all, [first, last])).toMatchObject({
    ...{ text: 'w0 w2', wordIndices: [0, 2], start: 0, end: 2.5 },
    ranges: [
      { start: 0, end: 0.5 },
      { start: 2, end: 2.5 },
    ],
  });
  expect(clipFromWordSelection(clip('a'), all, [word(9)])).toBeNull();
});

// Between ranges the next start is given, inside one null. Half a millisecond before a start
// counts as inside, and half a millisecond before the last end counts as over.
test.each([
  [2.5, 5],
  [1.5, null],
  [4.9995, null],
  [5.9995, 'end'],
])('playing goes on from %d s at %s', (time, next) => {
  const ranges = [
    { start: 1, end: 2 },
    { start: 5, end: 6 },
  ];
  expect(nextRangeStart(ranges, time)).toBe(next);
});

test('words of a reel go to the files they were spoken in, with their speakers', () => {
  // Reel seconds 0 to 10 are source seconds 100 to 110 of a; b has no source start, so its time
  // begins at 0.
  const parts = [
    { path: '/a.mp4', reelStart: 0, duration: 10, sourceStart: 100, sourceDuration: 110 },
    { path: '/b.mp4', reelStart: 10, duration: 10 },
  ];
  // 'friends' ends 0.04 seconds past its part, within the allowed 0.05, and is cut to 110; 'lost'
  // ends 0.06 past it and is dropped.
  const words = sourceWordsFromReels(
    {
      words: [
        { text: ' Dear ', start: 1, end: 2, speaker_id: 'speaker_1' },
        { text: ' ', start: 2, end: 2.1, type: 'spacing' },
        { text: 'friends', start: 9.2, end: 10.04 },
        { text: 'lost', start: 9.2, end: 10.06 },
        { text: 'later', start: 11, end: 12, speaker: 'unknown' },
      ],
    },
    parts,
  );
  expect(Object.fromEntries(words)).toEqual({
    '/a.mp4': [
      { text: 'Dear', start: 101, end: 102, speaker: 'speaker_1' },
      { text: 'friends', start: expect.closeTo(109.2), end: 110 },
    ],
    '/b.mp4': [{ text: 'later', start: 1, end: 2 }],
  });
  const says = (speaker: string, start: number, end: number) => ({ speaker, start, end, text: '' });
  // 'friends' has its middle at 109.6, where only speaker_2 talks; 'Dear' keeps the speaker it
  // had.
  const map = fillWordSpeakers({
    ...{ schema: 'tovix_audio_map_v1' as const, signature: '' },
    files: [
      {
        ...{ path: '/a.mp4', fingerprint: '' },
        words: words.get('/a.mp4'),
        utterances: [says('speaker_1', 100, 103), says('speaker_2', 108, 111)],
      },
    ],
  });
  expect(map.files[0]?.words?.map(({ speaker }) => speaker)).toEqual(['speaker_1', 'speaker_2']);
});

test('a film has one type of sound at most', () => {
  expect(toggleSoundType(['Vows'], 'Vows', ['Vows'])).toEqual([]);
  // Interviews are not available, so the choice stays, cut down to its first type.
  expect(toggleSoundType(['Speeches', 'Vows'], 'Interviews', ['Vows'])).toEqual(['Speeches']);
  expect(chosenSoundTypes(['Interviews', 'Vows'])).toEqual(['Vows', 'Interviews']);
  expect(soundTypesLabel([])).toBe('Interviews');
});

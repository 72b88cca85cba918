/*
 * Checks small pure helpers for text, addresses, colours, file lists and drags, mostly with tables
 * of inputs and expected results that dwell on the edges.
 */
import { expect, test } from 'vitest';
import { softenColor } from '../kit/soften-color.ts';
import { formatBytes, formatMinutesSeconds } from '../shared/format.ts';
import { droppedFilePath, isAudioDrop } from './dropped-files.ts';
import { isAppleDoubleFile } from './file-kinds.ts';
import { mediaUrlToPath } from './media-url.ts';
import { mergeImportedFiles } from './merge-imported-files.ts';

// The unit is chosen before rounding: one byte short of 1024 × 1024 still reads as 1024 KB.
// Negative sizes and NaN read as zero.
test.each([
  [1_048_575, '1024 KB'],
  [1_048_576, '1.0 MB'],
  [1_610_612_736, '1.5 GB'],
  [-5, '0 KB'],
  [Number.NaN, '0 KB'],
])('%d bytes read %s', (bytes, text) => expect(formatBytes(bytes)).toBe(text));

// Seconds are cut off, not rounded, and minutes run on past the hour.
test.each([
  [59.9, '0:59'],
  [61, '1:01'],
  [3600, '60:00'],
  [-3, '0:00'],
  [null, '0:00'],
])('%s seconds read %s', (seconds, text) => expect(formatMinutesSeconds(seconds)).toBe(text));

// A drive letter loses the slash in front of it, while other paths keep theirs. Foreign hosts,
// broken escapes and bare paths give null instead of throwing.
test.each([
  ['media://localhost/C%3A/Films/a%20b.mov', 'C:/Films/a b.mov'],
  ['media://localhost/films/50%25%20%23.mov', '/films/50% #.mov'],
  ['file:///films/a.mov', '/films/a.mov'],
  ['https://localhost/films/a.mov', null],
  ['media://localhost/%E0%A4%A', null],
  ['films/a.mov', null],
])('%s is the file %s', (address, path) => expect(mediaUrlToPath(address)).toBe(path));

// Both extremes are pulled inwards, and a colour that is not written in hex passes through
// unchanged.
test.each([
  ['#000000', '#1a1c1f'],
  ['#FFFFFF', '#ebedf0'],
  ['red', 'red'],
])('%s softens to %s', (color, soft) => expect(softenColor(color)).toBe(soft));

const named = (...names: string[]) => names.map((name) => ({ name, path: `/${name}` }));

// A list that is in order stays so, with numbers compared as numbers: clip 2 before clip 10. One
// that was arranged by hand keeps its order and gets the new files at its end, sorted among
// themselves and without duplicates.
test.each([
  { current: ['clip 2', 'clip 10'], added: ['clip 1'], merged: ['clip 1', 'clip 2', 'clip 10'] },
  { current: ['clip 10', 'clip 2'], added: ['clip 1'], merged: ['clip 10', 'clip 2', 'clip 1'] },
  { current: ['b', 'a'], added: ['É', 'b', 'd', 'É'], merged: ['b', 'a', 'd', 'É'] },
])('$added joins $current as $merged', ({ current, added, merged }) =>
  expect(mergeImportedFiles(named(...current), named(...added))).toEqual(named(...merged)),
);

// toBe asks for the very same array, so callers can tell by reference that nothing changed.
test('a list without news stays the same list', () => {
  const current = named('b', 'a');
  expect(mergeImportedFiles(current, named('a'))).toBe(current);
});

type Dropped = Pick<DataTransfer, 'items' | 'files'>;
/**
 * Builds only the fields that are read of a drag. An item without a name answers null for its
 * file, like one that is not dropped yet.
 */
const drag = (items: [type: string, name?: string][], files: string[] = []): Dropped =>
  ({
    items: items.map(([type, name]) => ({
      kind: 'file',
      type,
      getAsFile: () => (name ? { name } : null),
    })),
    files: files.map((name) => ({ name })),
  }) as unknown as Dropped;

test.each([
  ['a song', drag([['audio/wav']]), true],
  ['a song and a film', drag([['audio/wav'], ['video/mp4']]), false],
  ['an untyped song', drag([['', 'song.MP3']]), true],
  ['an untyped file still in the air', drag([['']]), false],
  ['files without items', drag([], ['a.flac', 'b.aif']), true],
  ['nothing', drag([]), false],
])('a drag of %s', (_case, dragged, isAudio) => expect(isAudioDrop(dragged)).toBe(isAudio));

// Covers the three ways to the fallback: an empty answer, a bridge that throws, and no bridge at
// all, which ends in an empty string.
test('a dropped file’s path comes from the bridge, else from the file', () => {
  const file = { path: '/own.mp4' };
  expect(droppedFilePath(file, { getDroppedFilePath: () => '/real.mp4' })).toBe('/real.mp4');
  expect(droppedFilePath(file, { getDroppedFilePath: () => '' })).toBe('/own.mp4');
  const failing = () => {
    throw new Error('Not a file of this window');
  };
  expect(droppedFilePath(file, { getDroppedFilePath: failing })).toBe('/own.mp4');
  expect(droppedFilePath({}, undefined)).toBe('');
});

test('a Mac’s companion files are known by their name alone', () => {
  expect(['/d/._a.mov', 'C:\\d\\._a.mov'].every(isAppleDoubleFile)).toBe(true);
  // Only the last part of the path counts, so a folder with such a name does not hide the files in
  // it.
  expect(isAppleDoubleFile({ path: '/._d/a.mov' })).toBe(false);
});

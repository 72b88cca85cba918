/*
 * Indexes MP3s made by ffmpeg and compares their decoded samples with those of the original, byte
 * for byte. Input that is no whole MP3 has to give null.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { makeMedia } from '../../tests/support/media.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { indexMp3 } from './mp3-index.ts';

const folder = mkdtempSync(join(tmpdir(), 'mp3-'));
afterAll(() => removeFolder(folder));

/** Of one channel, two bytes each. */
const samplesOf = (file: string): Buffer =>
  execFileSync('ffmpeg', ['-v', 'error', '-i', file, '-f', 's16le', '-'], { maxBuffer: 2 ** 26 });

/** Silence and noise in turn: their frames differ in size. */
const noise = [
  '-f',
  'lavfi',
  '-i',
  'anoisesrc=d=6:a=0.4,volume=volume=mod(floor(t)\\,2):eval=frame',
];

// With `-write_xing 0` no frame in front tells of padding, so nothing is taken away and the loss
// is 0.
test.each([
  ['a changing bitrate', 47, ['-q:a', '4']],
  ['a steady bitrate', 47, ['-b:a', '192k']],
  ['a low rate', 47, ['-ar', '22050', '-q:a', '4']],
  ['nothing but frames', 0, ['-b:a', '128k', '-write_xing', '0', '-id3v2_version', '0']],
])(
  'an MP3 with %s sounds the same once it has an index, but for its first %d samples',
  async (_, lost, options) => {
    const song = await makeMedia(
      folder,
      'song.mp3',
      ...noise,
      '-metadata',
      'title=Song',
      ...options,
    );
    const parts = indexMp3(new Uint8Array(readFileSync(song)));
    const indexed = join(folder, 'indexed.mp4');
    writeFileSync(indexed, Buffer.concat(parts ?? []));
    // A sample has two bytes, so 47 lost samples are 94 bytes.
    const expected = samplesOf(song).subarray(lost * 2);
    // Only as much as was expected is compared: the indexed file may sound longer at its end, but
    // not shorter.
    expect(samplesOf(indexed).subarray(0, expected.length).equals(expected)).toBe(true);
  },
);

test.each([
  ['nothing', ''],
  ['noise', '\xff'.repeat(5000)],
  ['half a tag', 'ID3'],
  ['a single frame’s beginning', '\xff\xfb\x90\x64'],
])('%s is no MP3', (_, text) => {
  // Latin-1 keeps each letter one byte, where UTF-8 would make two of `\xff`. The last case has a
  // valid head of a 417 byte frame, but its 4 bytes are fewer than the 256 that are asked for.
  expect(indexMp3(new Uint8Array(Buffer.from(text, 'latin1')))).toBeNull();
});

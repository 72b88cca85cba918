/*
 * Checks how cuts get their place in a source, counted in frames of the sequence. Records first
 * receive the facts of their files, one probe serving all records that share a path; the timing
 * arithmetic then needs only a rate, a length and the cut's seconds. The effect for a changed
 * speed is tested apart from both.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { makeNumberedClip } from '../../../tests/support/clips.ts';
import { removeFolder } from '../../../tests/support/remove-folder.ts';
import { speedFilter } from '../xmeml/effects.ts';
import { clipTiming, preparePremiereTiming } from './premiere-timing.ts';
import { probeMedia } from './source-media.ts';

const folder = mkdtempSync(join(tmpdir(), 'tovix-timing-'));
afterAll(() => removeFolder(folder));

test('each file is read once, and the one that cannot be read is named', async () => {
  const read: string[] = [];
  const good = await makeNumberedClip(folder, 'good.mp4', { frames: 25 });
  const probe = (file: string) => {
    read.push(file);
    return probeMedia(file);
  };
  const records = [1, 2, 3].map((place) => ({ file: good, place }));
  const prepared = await preparePremiereTiming(records, { probe });
  expect(prepared.map(({ place, exportMedia }) => [place, exportMedia.fps])).toEqual([
    [1, 25],
    [2, 25],
    [3, 25],
  ]);
  expect(read).toEqual([good]);

  const bad = join(folder, 'a broken one.mp4');
  writeFileSync(bad, 'no film');
  await expect(preparePremiereTiming([...records, { file: bad }])).rejects.toThrow(
    'Cannot read original media: a broken one.mp4. The file is damaged or is no recording.',
  );
  // With the file gone, the same failed probe must advise reconnecting it; while it existed, the
  // advice spoke of damage.
  rmSync(bad);
  await expect(preparePremiereTiming([...records, { file: bad }])).rejects.toThrow(
    'Cannot read original media: a broken one.mp4. Reconnect the source and export again.',
  );
});

test('a cut is placed on the sequence’s clock as its source plays', () => {
  const media = { fps: 25, duration: 60 };
  // At double speed 10 s of source lie at 10 × 25 / 2 = 125. The 2 s on the timeline stay 50
  // frames, so the cut ends at 175.
  expect(clipTiming(media, 10, 2, 2)).toEqual({ input: 125, output: 175, duration: 750, speed: 2 });
  // 0.01 s is a quarter of a frame and would round to none; a cut keeps at least one.
  expect(clipTiming(media, 0, 0.01)).toMatchObject({ input: 0, output: 1 });
  for (const speed of [0, -1, Number.NaN])
    expect(() => clipTiming(media, 0, 1, speed)).toThrow('Invalid clip speed.');
});

test('only a changed speed needs an effect', () => {
  expect(speedFilter(1, false)).toBe('');
  expect(speedFilter(0.5, true)).toContain('<name>speed</name><value>50</value>');
  // The value is a percentage, kept to eight decimals so that a third drifts little over a long
  // clip.
  expect(speedFilter(1 / 3, false)).toContain('<value>33.33333333</value>');
});

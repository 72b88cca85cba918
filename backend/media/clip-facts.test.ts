/*
 * Runs the clip memory against a real clip and a real JSON file in a temporary folder. Each call
 * of `start` makes a new memory over the same JSON file, as a restart would, and `looks` counts
 * how often the clip itself had to be asked.
 */
import { mkdtempSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { createClipFacts } from './clip-facts.ts';

const folder = mkdtempSync(join(tmpdir(), 'tovix-facts-'));
afterAll(() => removeFolder(folder));

test('a clip is looked at once over all starts, until it changes; a look that failed is none', async () => {
  const file = join(folder, 'facts.json');
  const clip = join(folder, 'C0001.MP4');
  writeFileSync(clip, 'a wedding');
  let looks = 0;
  const start = () => {
    const ask = createClipFacts(file);
    return (rate: number) =>
      ask(clip, 'rate', async () => {
        looks += 1;
        if (!rate) throw new Error('The drive sleeps');
        return rate;
      });
  };
  const first = start();
  await expect(first(0)).rejects.toThrow('sleeps');
  // Asked at the same time, both share one look. With the failed one before, that makes two.
  const [rate, sameRate] = await Promise.all([first(25), first(30)]);
  expect(sameRate).toBe(rate);
  expect(looks).toBe(2);

  // The write is delayed, so the next start must wait until the file holds the clip.
  await expect.poll(() => readFileSync(file, 'utf8'), { timeout: 10_000 }).toContain(clip);
  expect(await start()(50)).toBe(rate);
  expect(looks).toBe(2);

  // The camera began its names anew, and the copy kept the length.
  utimesSync(clip, 1000, 1000);
  expect(await start()(50)).toBe(50);
  writeFileSync(file, '[["/half');
  expect(await start()(24)).toBe(24);
});

/*
 * Drives createAnalysisReuse against a Map for storage and a clock set by hand, so expiry,
 * restarts and simultaneous calls can be played through without waiting. Each test gets its own
 * setUp, and the run number in a result tells which computation produced it: a repeated number
 * means reuse, a higher one means new work. The last test covers analysisSourceKeys alone, with a
 * made-up stat.
 */
import { expect, test } from 'vitest';
import { analysisSourceKeys, createAnalysisReuse } from './analysis-reuse.ts';

const DAY = 24 * 3600 * 1000;

const setUp = () => {
  const stored = new Map<string, string>();
  const storage = {
    readItem: async (key: string) => stored.get(key) ?? null,
    writeItem: async (key: string, text: string) => void stored.set(key, text),
  };
  const clock = { now: 0 };
  let computed = 0;
  // Another instance over the same storage stands for a restart: it begins with no entries in
  // memory and must read what was written.
  const open = () => createAnalysisReuse({ storage, now: () => clock.now });
  const reuse = open();
  const ask = (sources: string[], more: object = {}, from = reuse) =>
    from.run({ owner: 'usr_1', kind: 'song-v1', sources, ...more }, async () => {
      computed += 1;
      return { run: computed, beats: [1] };
    });
  return { ask, clock, open, stored };
};

test('the same sources in any order share one computation, and nobody shares the result', async () => {
  const { ask } = setUp();
  // Neither call finds a stored entry, so the second joins the first one's running promise; each
  // gets a clone of the value.
  const [first, second] = await Promise.all([ask(['a', 'b']), ask(['b', 'a'])]);
  expect([first.run, second.run]).toEqual([1, 1]);
  first.beats.push(2);
  expect(second.beats).toEqual([1]);
  expect((await ask(['a', 'b'])).beats).toEqual([1]);
});

test('a result lasts a week, also over a restart', async () => {
  const { ask, clock, open } = setUp();
  await ask(['a']);
  // The entry was stored at 0, so its age here is one millisecond under the limit.
  clock.now = 7 * DAY - 1;
  expect((await ask(['a'], {}, open())).run).toBe(1);
  clock.now = 8 * DAY;
  expect((await ask(['a'])).run).toBe(2);
});

test('results that are found at the same moment are all kept', async () => {
  const { ask, open } = setUp();
  // All three read an empty list before any is written; change looks at the written entries again
  // after its read, or the last write would drop the others.
  await Promise.all([ask(['a']), ask(['b']), ask(['c'])]);
  const runs = await Promise.all(['a', 'b', 'c'].map((source) => ask([source], {}, open())));
  expect(runs.map(({ run }) => run)).toEqual([1, 2, 3]);
});

test('an analysis of more sources serves only where that was asked for', async () => {
  const { ask } = setUp();
  await ask(['a', 'b', 'c']);
  expect((await ask(['a', 'c'], { subset: true })).run).toBe(1);
  // Without subset the lengths must agree, and 2 is not 3.
  expect((await ask(['a', 'c'])).run).toBe(2);
});

test('what was not accepted, failed or nobody owns is computed again', async () => {
  const { ask, open, stored } = setUp();
  await ask(['a'], { accept: () => false });
  // The refused result was run 1; without an owner the computation runs directly, as run 2.
  expect((await ask(['a'], { owner: null })).run).toBe(2);
  const failing = () => Promise.reject(new Error('offline'));
  const query = { owner: 'usr_1', kind: 'song-v1', sources: ['a'] };
  const reuse = open();
  const both = await Promise.allSettled([reuse.run(query, failing), reuse.run(query, failing)]);
  expect(both.map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  expect(stored.size).toBe(0);
  // The failing computations never touch the counter, so the next one is 3.
  expect((await ask(['a'])).run).toBe(3);
});

test('the 41st result pushes out the oldest', async () => {
  const { ask } = setUp();
  // Indexes 0 to 40 make 41 results, and keeping the last 40 drops source 0. Source 1 is still run
  // 2, while source 0 is computed again as run 42.
  for (let index = 0; index <= 40; index++) await ask([`source ${index}`]);
  expect((await ask(['source 1'])).run).toBe(2);
  expect((await ask(['source 0'])).run).toBe(42);
});

test('a changed file has another key, an unreadable one fails', async () => {
  const key = (mtimeMs: number) =>
    analysisSourceKeys([{ path: '/song.mp3' }], async () => ({ size: 10, mtimeMs }));
  expect(await key(1)).toEqual(['["/song.mp3","",10,1]']);
  expect(await key(2)).not.toEqual(await key(1));
  await expect(analysisSourceKeys([{ path: '/gone.mp3' }], async () => null)).rejects.toThrow(
    'Unable to read the source files',
  );
});

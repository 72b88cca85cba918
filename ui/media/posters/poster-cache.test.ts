/*
 * Tests the poster cache by itself and together with a bridge that makes posters. The first tests
 * cover its order of use, its delayed saves and the limits on what is stored and restored, with a
 * storage in memory and a faked clock. The later ones load through producers and stubbed bridges,
 * and count the calls to see when a poster is made again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { FileStamp } from '../../../common/bridge/media.ts';
import { createPosterLru, loadPoster, posterCacheKey } from './poster-cache.ts';

const DAY = 24 * 60 * 60 * 1000;

/**
 * A storage with a single text, whatever the key; it counts writes, and a test can hand it to
 * several caches in turn to play a restart.
 */
const memoryStorage = (text: string | null = null) => {
  const stored = { text, writes: 0 };
  const storage = {
    getItem: () => stored.text,
    setItem: (_key: string, value: string) => {
      stored.text = value;
      stored.writes++;
    },
  };
  return { stored, storage };
};

const keysIn = (text: string | null): string[] =>
  JSON.parse(text ?? '').entries.map(([key]: [string]) => key);

// The clock stands still unless a test moves it, so expiry times can be compared exactly.
beforeEach(() => vi.useFakeTimers({ now: 1_000_000_000_000 }));
afterEach(() => vi.useRealTimers());

test('the least recently used poster makes room, and only a get counts as use', async () => {
  const cache = createPosterLru(3);
  for (const key of ['a', 'b', 'c']) cache.set(key, `${key}.jpg`);
  cache.get('a');
  cache.has('b');
  // The poster of b is known, so the producer is not run and b keeps its place. The order is then
  // b, c, a, and the fourth entry pushes out b.
  await cache.load('b', async () => null);
  cache.set('d', 'd.jpg');
  expect(['a', 'b', 'c', 'd'].filter(cache.has)).toEqual(['a', 'c', 'd']);
});

test('changes are saved together and are there at the next start, for 30 days', () => {
  const { stored, storage } = memoryStorage();
  const cache = createPosterLru(10, { storage });
  cache.set('a', 'a.jpg');
  cache.set('b', 'b.jpg');
  cache.delete('a');
  // The first change starts the timer of 150 ms and the other two find it running, so three
  // changes make one write.
  vi.advanceTimersByTime(150);
  expect(stored.writes).toBe(1);
  expect(createPosterLru(10, { storage }).get('b')).toBe('b.jpg');
  // The record expires 30 days after its save, which is exactly now, and it must expire later than
  // now to be taken.
  vi.advanceTimersByTime(30 * DAY);
  expect(createPosterLru(10, { storage }).has('b')).toBe(false);
});

// The expiry of 2e12 lies beyond the faked 1e12, so the records that have one are turned down for
// their other flaw. The long one has over 600 characters, counted as two bytes each, against a
// limit of 1000.
test.each([
  ['no JSON', '{'],
  ['no list', JSON.stringify({ expires: 2e12, entries: 'a' })],
  ['too long', JSON.stringify({ expires: 2e12, entries: [['a', 'x'.repeat(600)]] })],
])('a stored record that is %s is ignored', (_case, text) => {
  const { storage } = memoryStorage(text);
  expect(createPosterLru(10, { storage, maxBytes: 1000 }).has('a')).toBe(false);
});

test('what does not fit is left out of the save, the oldest first', () => {
  const { stored, storage } = memoryStorage();
  const save = (maxBytes: number): string => {
    const cache = createPosterLru(10, { storage, maxBytes });
    for (const key of ['a', 'b', 'c']) cache.set(key, 'x'.repeat(50));
    // Writes at once, in place of the timer, which would not fire on the faked clock.
    cache.flush();
    return stored.text ?? '';
  };
  const whole = save(10_000);
  expect(keysIn(whole)).toEqual(['a', 'b', 'c']);
  // A new cache reads the storage when it is created, so it is emptied for each save.
  stored.text = null;
  // A size equal to the limit still fits. The whole is 214 characters, or 428 bytes.
  expect(save(whole.length * 2)).toBe(whole);
  stored.text = null;
  // With 427 bytes, c and b take the size to 310, and a would make it 428.
  expect(keysIn(save(whole.length * 2 - 1))).toEqual(['b', 'c']);
  stored.text = null;
  // The empty record takes 76 bytes and an entry 116 more, so a valid record without entries is
  // written.
  expect(keysIn(save(80))).toEqual([]);
});

test('one producer runs for all who ask, and only a poster is kept', async () => {
  const cache = createPosterLru();
  const producer = vi.fn(async () => 'a.jpg');
  await expect(
    Promise.all([cache.load('a', producer), cache.load('a', producer)]),
  ).resolves.toEqual(['a.jpg', 'a.jpg']);
  expect(producer).toHaveBeenCalledOnce();
  await expect(cache.load('b', async () => null)).resolves.toBeNull();
  // Neither null nor a failure is remembered, so the next call for b runs its own producer.
  await expect(cache.load('b', async () => Promise.reject(new Error('gone')))).rejects.toThrow();
  await expect(cache.load('b', async () => 'b.jpg')).resolves.toBe('b.jpg');
});

test('a poster is loaded through the bridge under its own key', async () => {
  const cache = createPosterLru();
  const generatePoster = vi.fn(async () => ({ posterPath: '/cache/poster_4.jpg' }));
  const bridge = { generatePoster, pathToFileUrl: async (path: string) => `media:${path}` };
  const request = { path: '/a.mp4', at: 4 };
  await expect(loadPoster(cache, bridge, request)).resolves.toBe('media:/cache/poster_4.jpg');
  expect(generatePoster).toHaveBeenCalledWith('/a.mp4', '/a.mp4@4', 4, null);
  expect(cache.has(posterCacheKey('/a.mp4', 4, null))).toBe(true);
  await expect(loadPoster(createPosterLru(), undefined, request)).resolves.toBeNull();
});

test('a new recording under an old name gets its own poster at its own address', async () => {
  const cache = createPosterLru();
  const generatePoster = vi.fn(async () => ({ posterPath: '/cache/poster.jpg' }));
  let stamp: FileStamp | null = { size: 7, mtimeMs: 1 };
  const bridge = {
    generatePoster,
    pathToFileUrl: async (path: string) => `media:${path}`,
    statFile: async () => stamp,
  };
  const load = () => loadPoster(cache, bridge, { path: '/card/C0001.MP4', at: 0 });
  const first = await load();
  expect(await load()).toBe(first);
  // A file that cannot be read now has no version to compare, so its poster stays.
  stamp = null;
  expect(await load()).toBe(first);
  expect(generatePoster).toHaveBeenCalledOnce();
  stamp = { size: 7, mtimeMs: 2 };
  const second = await load();
  // The bridge answers the same poster path both times; the addresses differ by the version added
  // at their end.
  expect(second).not.toBe(first);
  expect(await load()).toBe(second);
  expect(generatePoster).toHaveBeenCalledTimes(2);
});

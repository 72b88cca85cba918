/*
 * Tests the queue that makes posters, against a stubbed back-end whose answers each test gives by
 * hand. A test queues paths, lets the timers run with settle, finishes posters through the making
 * map and compares the order in which they were asked for. The queue and its cache live as long as
 * the module, so each test uses paths of its own and leaves nothing running.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { posterCacheKey } from './poster-cache.ts';
import { prefetchBrollPosters, queuePoster } from './poster-queue.ts';

/** Posters under way at the back-end, by file, with the way to finish each. */
let making: Map<string, (made: boolean) => Promise<void>>;
let asked: string[];

/** Lets the queue take the frame and the timer that it waits for before it starts. */
const settle = async () => {
  // The stubbed frame and the timer after it take two turns; the third leaves time for the
  // promises that follow.
  for (let turn = 0; turn < 3; turn++) await new Promise((resolve) => setTimeout(resolve));
};

beforeEach(() => {
  making = new Map();
  asked = [];
  vi.stubGlobal('requestAnimationFrame', (callback: () => void) => setTimeout(callback));
  vi.stubGlobal('window', {
    desktopBridge: {
      generatePoster: (path: string) => {
        asked.push(path);
        return new Promise((resolve) => {
          // Finishing a poster also waits until the queue has given the free place to the next
          // one.
          making.set(path, async (made) => {
            making.delete(path);
            resolve(made ? { posterPath: `${path}.jpg` } : null);
            await settle();
          });
        });
      },
      pathToFileUrl: async (path: string) => `media:${path}`,
    },
  });
});
afterEach(async () => {
  // Each one finished can let a waiting one start, so this goes on until none is left; a request
  // still running would keep its place from the next test.
  while (making.size) for (const finish of making.values()) await finish(false);
  vi.unstubAllGlobals();
});

const queue = (path: string, priority = false) =>
  queuePoster(posterCacheKey(path, 0, null), path, path, 0, null, priority);

test('two at a time, tiles in sight first', async () => {
  const [, , third] = ['/1', '/2', '/3', '/4'].map((path) => queue(path));
  queue('/5', true);
  // The fourth was in sight, and is only wanted ahead now.
  queue('/4', true).cancel();
  await settle();
  // The urgent one goes first, then the oldest of the others.
  expect(asked).toEqual(['/5', '/1']);
  third?.promote();
  await making.get('/5')?.(true);
  expect(asked).toEqual(['/5', '/1', '/3']);
  await making.get('/1')?.(true);
  expect(asked).toEqual(['/5', '/1', '/3', '/2']);
});

test('tiles of one poster share a request until the last of them has gone', async () => {
  const [first, second, third] = [queue('/shared'), queue('/shared'), queue('/shared')];
  const gone = [queue('/gone'), queue('/gone')];
  first.cancel();
  // A second cancel of the same tile must not count, or with the one below it would use up all
  // three consumers and drop the request under the third.
  first.cancel();
  second.cancel();
  for (const tile of gone) tile.cancel();
  await expect(gone[0]?.promise).resolves.toBeNull();
  await settle();
  expect(asked).toEqual(['/shared']);
  await making.get('/shared')?.(true);
  await expect(third.promise).resolves.toBe('media:/shared.jpg');

  // The request is over by now, so this answer comes from the cache.
  await expect(queue('/shared').promise).resolves.toBe('media:/shared.jpg');
  expect(asked).toEqual(['/shared']);
});

test('a poster that could not be made is asked for again', async () => {
  const failed = queue('/late');
  await settle();
  await making.get('/late')?.(false);
  await expect(failed.promise).resolves.toBeNull();
  // The failure left neither a cached address nor a request, so this one starts afresh.
  queue('/late');
  await settle();
  expect(asked).toEqual(['/late', '/late']);
});

test('posters made ahead can be given up together', async () => {
  const cancel = prefetchBrollPosters([{ path: '/a' }, { path: '/b', at: 3 }, { path: '/c' }]);
  await settle();
  // The first two hold both places and run on; only /c is still waiting and can be dropped.
  cancel();
  await making.get('/a')?.(true);
  await making.get('/b')?.(true);
  expect(asked).toEqual(['/a', '/b']);
});

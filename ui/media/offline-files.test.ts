/*
 * Drives the shared lookup of files with a faked back-end and faked timers: watchers register, a
 * common question goes out one tick later, and its answers reach the listeners and the set of
 * replaced paths. The watchers are module state, so each test stops its own before it ends.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { openCloudPage } from '../../tests/support/cloud-page.ts';
import { resolveMediaUrl } from './media-address.ts';
import { findReplaced, watchFiles, watchOfflineFiles } from './offline-files.ts';
import { isReplaced } from './replaced-files.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a file of another wedding in a film’s place is no file for any page, but for a film that knows it', async () => {
  vi.useFakeTimers();
  openCloudPage({
    resolveMediaPaths: async (paths, marks = []) =>
      paths.map((path, at) => {
        // The mark decides the answer: a film that noted 1 byte finds a stranger in the place, one
        // that noted 2 finds its file.
        const isOther = marks[at]?.bytes === 1;
        return { path, exists: !isOther, ...(isOther && { isOther }) };
      }),
    pathToFileUrl: async (path) => path,
  });
  Object.assign(window, { addEventListener() {}, removeEventListener() {} });
  const away: string[] = [];
  const watch = (bytes: number) =>
    watchOfflineFiles(
      () => [{ path: '/party/C1.mp4', bytes }],
      (offline) => away.push(`${bytes}: ${[...offline]}`),
    );
  const stop = watch(1);
  await vi.advanceTimersByTimeAsync(1);
  expect([away, await resolveMediaUrl('/party/C1.mp4')]).toEqual([['1: /party/C1.mp4'], null]);
  // One path is now asked for under both marks. A marked file that exists outweighs the other
  // film's stranger, so the path gets an address again.
  const stopOther = watch(2);
  await vi.advanceTimersByTimeAsync(1);
  expect(await resolveMediaUrl('/party/C1.mp4')).toContain('/party/C1.mp4');
  // The first film hears the same list as before and the second an empty one, so neither is told
  // anything.
  expect(away).toHaveLength(1);
  stop();
  stopOther();
});

test('a look that began earlier says nothing of files that it did not ask for', async () => {
  vi.useFakeTimers();
  let answer = () => {};
  let finish = () => {};
  openCloudPage({
    resolveMediaPaths: async (paths, marks) => {
      // Only the question without marks hangs; the marked one is answered at once and puts its
      // path among the replaced.
      if (!marks)
        await new Promise<void>((resolve) => {
          answer = resolve;
        });
      return paths.map((path) => ({ path, exists: !marks, ...(marks && { isOther: true }) }));
    },
  });
  Object.assign(window, { addEventListener() {}, removeEventListener() {} });
  const busy = watchFiles(
    () => [{ path: '/party/C1.mp4', bytes: 1 }],
    () =>
      new Promise<void>((resolve) => {
        finish = resolve;
      }),
  );
  await vi.advanceTimersByTimeAsync(1);
  const other = watchFiles(
    () => ['/songs/1.mp3'],
    () => {},
  );
  await vi.advanceTimersByTimeAsync(1);
  // The first watcher is free again before the answer comes, yet its file was not part of that
  // question, so its path has to stay replaced.
  finish();
  // Another film is opened.
  await findReplaced([{ path: '/dance/C1.mp4', bytes: 1 }]);
  answer();
  await vi.advanceTimersByTimeAsync(1);
  expect(['/party/C1.mp4', '/dance/C1.mp4'].map(isReplaced)).toEqual([true, true]);
  busy.stop();
  other.stop();
});

test('however many ask, files are looked for in one go, and each hears of its own', async () => {
  vi.useFakeTimers();
  const questions: string[][] = [];
  const drives = new Set(['/a', '/b', '/b 1']);
  openCloudPage({
    resolveMediaPaths: async (paths) => {
      questions.push(paths);
      // A path that is gone comes back under another name, which exists for /b alone.
      return paths.map((path) =>
        drives.has(path) ? { path, exists: true } : { path: `${path} 1`, exists: path === '/b' },
      );
    },
  });
  Object.assign(window, { addEventListener() {}, removeEventListener() {} });
  const away: string[][] = [[], []];
  let finish = () => {};
  const slow: string[][] = [];
  const stops = [
    watchOfflineFiles(
      () => ['/a', '', '/b'],
      (offline) => away[0]?.push([...offline].join()),
    ),
    watchOfflineFiles(
      () => ['/b'],
      (offline) => away[1]?.push([...offline].join()),
    ),
    watchFiles(
      () => ['/c'],
      (asked) => {
        slow.push(asked);
        return new Promise<void>((resolve) => {
          finish = resolve;
        });
      },
    ).stop,
  ];
  await vi.advanceTimersByTimeAsync(1);
  expect([questions, away, slow.length]).toEqual([[['/a', '/b', '/c']], [[], []], 1]);

  // Under another name it is not where it was.
  drives.delete('/b');
  await vi.advanceTimersByTimeAsync(3000);
  drives.delete('/a');
  await vi.advanceTimersByTimeAsync(3000);
  // The loss of /b reaches both of its watchers; the later loss of /a changes only the first one's
  // list, so the second stays silent.
  expect(away).toEqual([['/b', '/a,/b'], ['/b']]);
  // Who is still at work with the last answer is not asked.
  expect([questions.at(-1), slow.length]).toEqual([['/a', '/b'], 1]);
  finish();
  await vi.advanceTimersByTimeAsync(3000);
  expect(slow).toHaveLength(2);

  for (const stop of stops) stop();
  const { length } = questions;
  // Three intervals pass without a question, since the last stop clears the shared timer.
  await vi.advanceTimersByTimeAsync(9000);
  expect(questions).toHaveLength(length);
});

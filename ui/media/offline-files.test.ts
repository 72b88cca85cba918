import { afterEach, expect, test, vi } from 'vitest';
import { openCloudPage } from '../../tests/support/cloud-page.ts';
import { watchFiles, watchOfflineFiles } from './offline-files.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('however many ask, files are looked for in one go, and each hears of its own', async () => {
  vi.useFakeTimers();
  const questions: string[][] = [];
  const drives = new Set(['/a', '/b', '/b 1']);
  openCloudPage({
    resolveMediaPaths: async (paths) => {
      questions.push(paths);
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
  expect(away).toEqual([['/b', '/a,/b'], ['/b']]);
  // Who is still at work with the last answer is not asked.
  expect([questions.at(-1), slow.length]).toEqual([['/a', '/b'], 1]);
  finish();
  await vi.advanceTimersByTimeAsync(3000);
  expect(slow).toHaveLength(2);

  for (const stop of stops) stop();
  const { length } = questions;
  await vi.advanceTimersByTimeAsync(9000);
  expect(questions).toHaveLength(length);
});

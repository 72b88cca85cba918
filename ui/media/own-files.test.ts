/*
 * Lets a lookup hang past the longest first wait and then answers it, to see that recordings count
 * as own until the late answer says otherwise.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { ResolvedPath } from '../../common/bridge/media.ts';
import { openCloudPage } from '../../tests/support/cloud-page.ts';
import { watchOwnFiles } from './own-files.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('pictures do not wait for a drive that sleeps, and go when another wedding’s clip is found there', async () => {
  vi.useFakeTimers();
  let wakeUp = (_found: ResolvedPath[]) => {};
  openCloudPage({
    resolveMediaPaths: () =>
      new Promise((resolve) => {
        wakeUp = resolve;
      }),
  });
  Object.assign(window, { addEventListener() {}, removeEventListener() {} });
  const told: boolean[] = [];
  const path = '/party/C1.mp4';
  const stop = watchOwnFiles([{ path, bytes: 1 }], (areOwn) => told.push(areOwn));
  // The wait ends after 3 seconds. The interval's later ticks ask nothing while the first question
  // is open, so wakeUp still belongs to that one.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(told).toEqual([true]);
  wakeUp([{ path, exists: false, isOther: true }]);
  await vi.advanceTimersByTimeAsync(1);
  expect(told).toEqual([true, false]);
  stop();
});

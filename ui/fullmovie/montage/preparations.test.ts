/*
 * Checks that footage which could not be reached at first is scanned after its drive returns, with
 * no change to the files themselves. The fake flow holds just what followPreparations touches, and
 * its `confirm` answers from the same store that the test switches.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { Flow } from '../../veloran/flow/flow.ts';
import { followPreparations } from './preparations.ts';

afterEach(() => vi.useRealTimers());

test('footage whose drive was away is looked at once that is back', async () => {
  vi.useFakeTimers();
  const footage = createStore(() => ({ reach: 'offline' }));
  const ensureDupScan = vi.fn();
  const stop = followPreparations({
    film: createStore(() => ({ files: [{}], sections: [], review: null })),
    footage: { state: footage, confirm: async () => footage.getState().reach === 'online' },
    footageScan: { ensureDupScan },
    soundScan: { ensureSoundScan: vi.fn() },
    making: createStore(() => ({ what: null })),
    cutMap: { state: createStore(() => ({ status: 'idle' })) },
  } as unknown as Flow);
  // Runs out the first scan timer; `confirm` answers false, so no scan begins.
  await vi.runAllTimersAsync();
  expect(ensureDupScan).not.toHaveBeenCalled();
  // The step from offline to online starts a new timer.
  footage.setState({ reach: 'online' });
  await vi.runAllTimersAsync();
  expect(ensureDupScan).toHaveBeenCalledTimes(1);
  stop();
});

/*
 * Checks `reportPointer` with two bare event targets as windows and a stubbed bridge that records
 * what it is told. Repeated states must be told once, and a move without buttons must end the
 * hold.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { reportPointer } from './report-pointer.ts';

afterEach(() => {
  vi.unstubAllGlobals();
});

test('a button that is released outside of both windows is not held for ever', () => {
  const told: boolean[] = [];
  vi.stubGlobal('window', {
    desktopBridge: { storageWindowPointer: (isDown: boolean) => told.push(isDown) },
  });
  const [main, own] = [new EventTarget(), new EventTarget()];
  const closing = new AbortController();
  reportPointer([main, own] as Window[], closing.signal);
  const happens = (view: EventTarget, type: string, buttons: number) =>
    view.dispatchEvent(Object.assign(new Event(type), { buttons }));
  happens(own, 'pointerdown', 1);
  happens(own, 'pointermove', 1);
  expect(told).toEqual([true]);
  happens(main, 'pointermove', 0);
  happens(main, 'pointermove', 0);
  expect(told).toEqual([true, false]);
  happens(main, 'pointerdown', 1);
  // Ending the listeners during a hold must still report the release, hence the last false.
  closing.abort();
  expect(told).toEqual([true, false, true, false]);
});

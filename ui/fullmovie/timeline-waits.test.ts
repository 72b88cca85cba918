/*
 * Runs kinds of replies through `tellIfTimelineWaits` and looks at the toast store they share,
 * emptied after each case.
 */
import { afterEach, expect, test } from 'vitest';
import { useToastList } from '../kit/toasts.tsx';
import { tellIfTimelineWaits } from './timeline-waits.ts';

afterEach(() => useToastList.setState([], true));

// The last number counts toasts: a bare `false` gives one, `ok: false` gives none.
test.each([
  ['an editor that opened', { ok: true, opened: true, file: '/cut.xml' }, 0],
  ['no editor', { ok: true, opened: false, file: '/cut.xml' }, 1],
  ['nothing that could open it', false, 1],
  ['a failure, which is told elsewhere', { ok: false, error: 'The disk is full.' }, 0],
] as const)('after %s its user hears where the timeline is, or nothing', (_what, reply, told) => {
  tellIfTimelineWaits(reply);
  expect(useToastList.getState()).toHaveLength(told);
});

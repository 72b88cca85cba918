/*
 * Checks which members customerData removes, renames or shortens in a nested selection record, and
 * that it leaves its argument unchanged.
 */
import { expect, test } from 'vitest';
import { customerData } from './customer-data.ts';

test('a selection record loses the service’s inner workings, a plain record keeps its members', () => {
  const stored = {
    summary: 'kept',
    review: {
      schema: 'Maker_SELECTION_v7',
      selections: [{ file: 'a.mp4', qualityReviewKey: '' }],
      summary: 'cut',
      learning: {},
      elapsed_seconds: 4,
      selector: { name: 'x', moment_policy: 'm', window_seconds: 2 },
      tovix_edit: { cuts: [1], model: 'x', raw: 'x', prompt: 'x', usage: {} },
      allin1: { beats: [1, 2] },
      last: true,
    },
    qualityReviewKey: 'a long signature',
  };
  const before = structuredClone(stored);
  // Compared as text, so the order counts too: window_seconds comes first, as in the list of kept
  // selector members, and music_analysis last, because it is added once the copy is made.
  expect(JSON.stringify(customerData(stored))).toBe(
    JSON.stringify({
      summary: 'kept',
      review: {
        schema: 'tovix_selection_v1',
        selections: [{ file: 'a.mp4', qualityReviewKey: '' }],
        selector: { window_seconds: 2, moment_policy: 'm' },
        tovix_edit: { cuts: [1] },
        last: true,
        music_analysis: { beats: [1, 2] },
      },
      qualityReviewKey: true,
    }),
  );
  expect(stored).toEqual(before);
});

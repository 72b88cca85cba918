/*
 * Feeds each result of `nextRows` back in until nothing changes, checking portion size, final rows
 * and how soon those in sight are covered.
 */
import { expect, test } from 'vitest';
import { nextRows, type Rows } from './rows.ts';

test.each<[string, Rows, Rows, Rows]>([
  ['from the top', { first: 0, end: 0 }, { first: 0, end: 9 }, { first: 0, end: 4 }],
  ['after a leap', { first: 0, end: 9 }, { first: 50, end: 70 }, { first: 57, end: 63 }],
  ['one row on', { first: 50, end: 70 }, { first: 51, end: 71 }, { first: 58, end: 64 }],
])('rows are drawn a few at a time, those in sight first: %s', (_case, drawn, wanted, sight) => {
  const most = 2;
  const steps = [drawn];
  for (let rows = drawn; steps.length < 20; steps.push(rows)) {
    const next = nextRows(rows, wanted, sight, most);
    if (next.first === rows.first && next.end === rows.end) break;
    // Ranges apart would overlap negatively, hence the zero: from 0–9 to 57–59 none is kept and
    // two are new.
    const kept = Math.max(0, Math.min(rows.end, next.end) - Math.max(rows.first, next.first));
    expect(next.end - next.first - kept).toBeLessThanOrEqual(most);
    rows = next;
  }
  expect(steps.at(-1)).toEqual(wanted);
  const inSight = steps.findIndex(({ first, end }) => first <= sight.first && end >= sight.end);
  // Step 0 is the start, so the index counts calls: 57–63 takes three, two rows each.
  expect(inSight).toBeLessThanOrEqual(Math.ceil((sight.end - sight.first) / most));
});

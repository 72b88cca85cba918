/*
 * Runs `describeRun` over reports where several signals compete, and checks which one decides the
 * status, the word and the percentage.
 */
import { expect, test } from 'vitest';
import { describeRun, type RunReport } from './describe-run.ts';

// After the report come the revision flag and the expected status, word and percent. Null means
// moving without a known amount, undefined means no bar. 104.6 rounds to 105 and is capped at 100;
// NaN is not finite, so it does not count as an upload.
test.each<[string, RunReport, boolean, string, string, number | null | undefined]>([
  [
    'a revision, whatever the product does',
    { status: 'idle' },
    true,
    'processing',
    'Processing',
    null,
  ],
  [
    'a revision during an upload',
    { status: 'processing', uploadProgress: 12 },
    true,
    'processing',
    'Processing',
    null,
  ],
  ['a scan', { status: 'idle', scanStatus: 'preparing' }, false, 'processing', 'Analyzing', null],
  [
    'an upload that counts too far',
    { status: 'processing', uploadProgress: 104.6 },
    false,
    'processing',
    'Uploading',
    100,
  ],
  [
    'an upload that cannot be counted',
    { status: 'processing', uploadProgress: Number.NaN },
    false,
    'processing',
    'Processing',
    undefined,
  ],
  [
    'a full movie that does not upload',
    { status: 'done', uploadOnlyActivity: true, indeterminateActivity: true },
    false,
    'done',
    '—',
    undefined,
  ],
])('%s', (_what, report, isRevising, status, word, percent) => {
  expect(describeRun(report, isRevising)).toEqual({ status, activity: { word, percent } });
});

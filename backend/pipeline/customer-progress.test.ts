/*
 * Pins by a table what passes from a pipeline's output: progress fields and one stage, but no
 * paths or error text, even when output is missing.
 */
import { expect, test } from 'vitest';
import { customerProgress } from './customer-progress.ts';

test.each([
  ['PROGRESS_PCT:97.5 הושלם', 'PROGRESS_PCT:97.5\nTOVIX_STAGE:Complete\nProcessing…'],
  [
    'ffmpeg -i /secret time=00:01:02.50 x PROGRESS_TOTAL_SEC:90 סורק',
    'time=00:01:02.50\nPROGRESS_TOTAL_SEC:90\nTOVIX_STAGE:Scanning\nProcessing…',
  ],
  ['Traceback: something', 'Processing…'],
  [undefined, 'Processing…'],
])('of the output %j the pages see only progress', (output, shown) =>
  expect(customerProgress(output)).toBe(shown),
);

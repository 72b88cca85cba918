/*
 * Checks the wording of the progress line for uploads and renders, and the limit on a render's
 * percentage, with bare reports and no page.
 */
import { expect, test } from 'vitest';
import { progressText, renderPercent } from './run-status-text.ts';

const MIB = 1024 * 1024;

// The second row's totalBytes of 1 only switches the byte wording on; no share is worked out from
// it.
test.each([
  [{ phase: 'upload', pct: 42.4, fileIndex: 3, filesTotal: 12 }, '42% · 3 of 12 files uploaded'],
  [{ phase: 'upload', pct: 7, uploadedBytes: 700 * MIB, totalBytes: 1 }, '7% · 700.0 MB prepared'],
  [{ phase: 'upload', pct: 0 }, 'Preparing the first files'],
  [{ phase: 'render', pct: 99.7, stage: 'Saving the film' }, '99% · Saving the film'],
  [{ phase: 'render', pct: 10 }, '10% · Building the film'],
])('%j reads %j', (report, text) => {
  expect(progressText({ running: true, ...report })).toBe(text);
});

test('a film is complete only when it says so', () => {
  expect(renderPercent({ pct: 100, stage: 'Saving the film' })).toBe(99);
  expect(renderPercent({ pct: 100, stage: 'Film ready' })).toBe(100);
});

/*
 * Pins the weighted progress arithmetic down with exact reports. Callbacks push what they receive
 * into an array, which is then compared as a whole, so an extra or absent report fails too.
 */
import { expect, test } from 'vitest';
import { documentaryWorkWeights } from './documentary-work.ts';
import { createFilmProgress } from './film-progress.ts';
import { createWorkProgress, type WorkReport } from './work-progress.ts';

test('passes count by their weight and never lose what they reached', () => {
  const reports: WorkReport[] = [];
  // The throw must stay inside the update, or the first call would end the test.
  const update = createWorkProgress({ a: 3, b: 1, broken: Number.NaN }, (report) => {
    reports.push(report);
    throw new Error('The page went away');
  });
  update('a', 0.5, { stage: 'Cutting' });
  update('a', 0.2);
  update('a', Number.NaN);
  update('unknown', 1);
  update('b', 7);
  // The weights add up to 4, as NaN counts 0: 1.5 / 4 = 0.375, then b, held to 1, gives 2.5 / 4 =
  // 0.625.
  expect(reports).toEqual([
    { fraction: 0.375, stage: 'Cutting' },
    { fraction: 0.375 },
    { fraction: 0.375 },
    { fraction: 0.625 },
  ]);
});

test('work without weight stays at 0', () => {
  const reports: WorkReport[] = [];
  createWorkProgress({ a: 0 }, (report) => reports.push(report))('a', 1);
  expect(reports).toEqual([{ fraction: 0 }]);
});

test('a film with a documentary is half done when its picture is', () => {
  const shown: [number, string][] = [];
  const film = createFilmProgress({
    documentary: { clips: [{}] },
    progressId: 'p',
    report: ({ pct, stage }) => shown.push([Math.round(pct), stage]),
  });
  const event = { fraction: 1, progressId: 'p', scope: 'film' } as const;
  film.accept({ ...event, scope: 'highlights' });
  film.accept({ ...event, progressId: 'another' });
  film.accept(event);
  film.update('publish', 1, 'Saving');
  film.close();
  film.finish();
  // The other scope, the other id, close and finish leave no entry.
  expect(shown).toEqual([
    [50, 'Building the film'],
    [99, 'Saving'],
  ]);
});

test('documentary passes weigh their whole frames', () => {
  const range = (end: number) => ({ start: 0, end });
  const clips = [{ ranges: [range(0.04), range(0.041), range(0)] }];
  const breaths = [{ shots: [{ dur: 0 }, { duration: 2 }] }];
  const selection = { breaths, overlays: [{ dur: 0.6 }] };
  const { speech, broll } = documentaryWorkWeights({ clips }, selection);
  // Fits steps of 0.04: 0.04 + 0.08 + 0.04, the empty range counting one.
  expect(speech).toBeCloseTo(0.16, 6);
  expect(broll).toBeCloseTo(2.64, 6);
});

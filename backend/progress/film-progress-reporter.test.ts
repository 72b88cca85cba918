/*
 * Runs two real encodes at once and checks the one percentage that is shown for both. Each pass
 * updates a shared work progress, whose reporter pushes to the page; the pushed payloads are then
 * played in order into a film progress, which turns them into percentages.
 */
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { createFilmProgress } from '../../common/progress/film-progress.ts';
import { createWorkProgress } from '../../common/progress/work-progress.ts';
import { testApplication, testCaller } from '../../tests/support/application.ts';
import { publishFile } from '../files/publish.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';
import { filmProgressReporter } from './film-progress-reporter.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;

test('an encode of two passes shows one figure that never falls', async () => {
  const { page, pushed } = testCaller();
  const shown: number[] = [];
  const film = createFilmProgress({ progressId: 'p1', report: ({ pct }) => shown.push(pct) });
  const update = createWorkProgress(
    { long: 8, short: 4 },
    filmProgressReporter(page, 'p1', 'film'),
  );
  // The closing 1 is given once publishFile has resolved, not when the last frame is encoded.
  const pass = (key: string, seconds: number) =>
    publishFile(join(folder, `${key}.mp4`), async (work) => {
      const lavfi = `testsrc2=size=640x360:rate=25:duration=${seconds}`;
      const output = ['-stats_period', '0.05', work];
      const onProgress = (fraction: number) => update(key, fraction);
      await runFFmpeg({ inputs: [{ lavfi }], output, seconds, onProgress });
    }).then(() => update(key, 1, { stage: 'Joining' }));
  await Promise.all([pass('long', 8), pass('short', 4)]);

  const reports = pushed.map(([, payload]) => payload as Parameters<typeof film.accept>[0]);
  for (const report of reports) film.accept(report);
  expect(reports.length).toBeGreaterThan(4);
  const fractions = reports.map(({ fraction }) => fraction);
  // Against a sorted copy, equal neighbours pass and a single fall does not.
  expect(fractions).toEqual([...fractions].sort((a, b) => a - b));
  expect(reports.at(-1)).toMatchObject({ fraction: 1, stage: 'Joining', progressId: 'p1' });
  // A fraction of 1 still shows as 99, because 100 waits for finish.
  expect(shown.at(-1)).toBe(99);
  film.finish();
  film.finish();
  film.accept(reports[0] as (typeof reports)[0]);
  // After one figure for each report there is a single 100: the second finish and the late report
  // add nothing.
  expect(shown.slice(reports.length)).toEqual([100]);
});

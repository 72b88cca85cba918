/*
 * Checks how FFmpeg's progress output becomes fractions, and that an encode which did not end well
 * rejects. The first test feeds text to the reader; the others run real encodes. With two passes,
 * a fraction goes from runFFmpeg to the shared work progress, through the reporter into the pushed
 * messages, and from there into the film progress that gives the percentage.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { PassThrough } from 'node:stream';
import { afterAll, expect, test } from 'vitest';
import { createFilmProgress } from '../../common/progress/film-progress.ts';
import { createWorkProgress } from '../../common/progress/work-progress.ts';
import { testApplication, testCaller } from '../../tests/support/application.ts';
import { tone, video } from '../../tests/support/media.ts';
import { publishFile } from '../files/publish.ts';
import { observeFFmpegProgress, runFFmpeg } from './ffmpeg-progress.ts';
import { filmProgressReporter } from './film-progress-reporter.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;

test('only encoded time counts, rising and below 1', () => {
  const stream = new PassThrough();
  const fractions: number[] = [];
  observeFFmpegProgress(stream, 10, (fraction) => {
    fractions.push(fraction);
    // Thrown after the fraction is noted: the reader has to swallow it, or the first report would
    // stop the later ones.
    throw new Error('The page went away');
  });
  const heard = (...chunks: string[]) => {
    for (const chunk of chunks) stream.write(chunk);
    return fractions.splice(0);
  };
  // The line is cut within its number and again between \r and \n. Joined, it tells 5000000
  // microseconds, 5 s of 10, so 0.5; out_time_ms is passed over, or 0.9 would follow.
  expect(heard('frame=3\nout_time_us=50', '00000\r', '\nout_time_ms=9000000\n')).toEqual([0.5]);
  expect(heard('out_time_us=5000000\nout_time_us=4000000\nout_time_us=N/A\n')).toEqual([]);
  expect(heard('out_time_us=12000000\nprogress=end\n')).toEqual([0.999]);
});

test('an encode of two passes shows one figure that never falls', async () => {
  const { page, pushed } = testCaller();
  const shown: number[] = [];
  const film = createFilmProgress({ progressId: 'p1', report: ({ pct }) => shown.push(pct) });
  const update = createWorkProgress(
    { long: 8, short: 4 },
    filmProgressReporter(page, 'p1', 'film'),
  );
  const pass = (key: string, seconds: number) =>
    publishFile(join(folder, `${key}.mp4`), async (work) => {
      // Progress comes every 0.05 s, so that even short encodes give the more than four reports
      // asked for below.
      const often = ['-v', 'error', '-y', '-stats_period', '0.05'];
      const args = [...often, ...video(seconds, '640x360'), work];
      await runFFmpeg('ffmpeg', args, seconds, (fraction) => update(key, fraction));
    }).then(() => update(key, 1, { stage: 'Joining' }));
  await Promise.all([pass('long', 8), pass('short', 4)]);

  const reports = pushed.map(([, payload]) => payload as Parameters<typeof film.accept>[0]);
  for (const report of reports) film.accept(report);
  expect(reports.length).toBeGreaterThan(4);
  const fractions = reports.map(({ fraction }) => fraction);
  expect(fractions).toEqual([...fractions].sort((a, b) => a - b));
  expect(reports.at(-1)).toMatchObject({ fraction: 1, stage: 'Joining', progressId: 'p1' });
  expect(shown.at(-1)).toBe(99);
  film.finish();
  film.finish();
  film.accept(reports[0] as (typeof reports)[0]);
  expect(shown.slice(reports.length)).toEqual([100]);
});

test.each(['SIGKILL', 'SIGTERM'])('an encode ended by %s is no finished film', async (signal) => {
  const film = join(folder, `${signal}.mp4`);
  const pid = join(folder, `${signal}.pid`);
  const encoder = join(folder, `${signal}.sh`);
  // exec keeps the process id that the shell has just written down, so the signal hits FFmpeg
  // itself.
  writeFileSync(encoder, `#!/bin/sh\necho $$ > '${pid}'\nexec ffmpeg "$@"\n`, { mode: 0o755 });
  const end = () => process.kill(Number(readFileSync(pid, 'utf8')), signal);
  // With -re the 60 s of video are read in real time, so the encode is still running when its
  // first fraction calls end.
  const made = publishFile(film, (work) =>
    runFFmpeg(encoder, ['-v', 'error', '-re', ...video(60), '-tune', 'zerolatency', work], 60, end),
  );
  // The code is null when the signal killed the process, and 255 when FFmpeg caught it and exited
  // by itself.
  await expect(made).rejects.toThrow(/^ffmpeg exited with code (null|255)$/);
  expect(readdirSync(folder).filter((name) => name.includes(`${signal}.mp4`))).toEqual([]);
});

test.runIf(existsSync('/dev/full'))(
  'a full disk fails the encode that FFmpeg calls done',
  async () => {
    const args = ['-v', 'error', '-y', ...tone(1), '-f', 'mp3', '/dev/full'];
    // The exit code does not tell this failure; runFFmpeg finds it in the error text.
    await expect(runFFmpeg('ffmpeg', args, 1)).rejects.toThrow('No space left on device');
  },
);

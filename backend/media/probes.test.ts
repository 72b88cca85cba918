/*
 * Makes small real media files in the test application's folder, asks the probe channels about
 * them and compares durations, playability and capture times with a table. The files are made once
 * before the first test and shared afterwards, so a test must not change them. Expected answers
 * are derived from the `samples` rows: a new kind of file needs a row there and, unless it is
 * meant to be absent, a line in the setup.
 */
import { copyFileSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeMedia, tone, video } from '../../tests/support/media.ts';
import { probeMediaDurationSeconds } from './probe-duration.ts';
import { probeChannels } from './probes.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;
const at = (name: string): string => join(folder, name);
const call = callerOf(app, probeChannels);

const stamp = ['-metadata', 'creation_time=2024-01-01T00:00:00Z'];

beforeAll(async () => {
  await Promise.all([
    makeMedia(folder, 'film.mov', ...video(2), ...stamp),
    makeMedia(folder, 'old.mp4', ...video(1), '-metadata', 'creation_time=1999-01-01T00:00:00Z'),
    makeMedia(folder, 'card.mkv', ...video(1)),
    makeMedia(folder, 'sound.mp4', ...tone(1)),
    makeMedia(folder, 'still.png', ...video(1), '-frames:v', '1'),
    makeMedia(folder, 'cut-off.mp4', ...tone(3), ...video(1)),
  ]);
  // Copies keep the bytes and change the name: film.m4v must answer as film.mov does, while
  // still.mov is a picture under a film's name and must not count as playing.
  copyFileSync(at('film.mov'), at('film.m4v'));
  copyFileSync(at('still.png'), at('still.mov'));
  writeFileSync(at('empty.mp4'), '');
  writeFileSync(at('text.mp4'), 'Dear diary, this is no film at all');
  // Times here are in seconds, so both files are modified at 1,000,000 ms. It has to come after
  // the files are made, since writing them sets the present time.
  utimesSync(at('film.mov'), 1000, 1000);
  utimesSync(at('card.mkv'), 1000, 1000);
});

/**
 * The moment of `stamp`, in milliseconds. old.mp4 carries a stamp too, but one before 2000, so its
 * row expects null.
 */
const NEW_YEAR_2024 = 1_704_067_200_000;

/** Seconds, whether it plays as a film, and when the camera says it was recorded. */
const samples: [name: string, seconds: number, plays: boolean, recorded: number | null][] = [
  ['film.mov', 2, true, NEW_YEAR_2024],
  ['film.m4v', 2, true, NEW_YEAR_2024],
  ['old.mp4', 1, true, null],
  ['card.mkv', 1, true, null],
  ['sound.mp4', 1, false, null],
  ['still.mov', 0, false, null],
  ['still.png', 0, false, null],
  ['empty.mp4', 0, false, null],
  ['text.mp4', 0, false, null],
  ['gone.mp4', 0, false, null],
  ['gone.mkv', 0, false, null],
];

test('every kind of file is told for what it is', async () => {
  const paths = samples.map(([name]) => at(name));
  // The empty string and the repeated paths must be dropped. Otherwise the eleven samples would
  // not come back as four valid and seven invalid paths.
  const filePaths = [...paths, '', ...paths];
  const [durations, checked, inspected, ...each] = await Promise.all([
    call('probe-durations', { filePaths }),
    call('validate-video-files', { filePaths }),
    call('inspect-ceremony-files', { filePaths }),
    ...paths.map((path) => call('get-video-duration', path)),
  ]);
  expect(durations.durationsByPath).toEqual(
    Object.fromEntries(samples.map(([name, seconds]) => [at(name), seconds])),
  );
  // A single file of unknown length gives null, where the list of durations above gives 0.
  expect(each).toEqual(samples.map(([, seconds]) => seconds || null));
  const playing = samples.filter(([, , plays]) => plays).map(([name]) => at(name));
  // A camera's files stay in the order in which they were added.
  expect(checked.validPaths).toEqual(playing);
  expect(checked.invalidPaths).toHaveLength(samples.length - playing.length);
  expect(inspected.files).toEqual(
    Object.fromEntries(
      samples.map(([name, seconds, , captureTime]) => [
        at(name),
        { duration: seconds || null, captureTime },
      ]),
    ),
  );
});

test('clips are ordered by when they were recorded, else by their file', async () => {
  // gone.mov is not made, so neither a stamp nor a modification time can be read.
  const paths = [at('film.mov'), at('card.mkv'), at('gone.mov')];
  const [film, card, gone] = paths as [string, string, string];
  expect(await call('get-capture-times', paths)).toEqual({
    [film]: NEW_YEAR_2024,
    [card]: 1_000_000,
    [gone]: null,
  });
  expect(await call('get-capture-times', [card], { fallbackToModified: false })).toEqual({
    [card]: null,
  });
});

test('a picture that ends before its sound is noticed', async () => {
  expect(await probeMediaDurationSeconds(at('cut-off.mp4'))).toBeCloseTo(3, 1);
  expect(await probeMediaDurationSeconds(at('cut-off.mp4'), true)).toBe(1);
});

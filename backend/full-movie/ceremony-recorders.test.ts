/*
 * Checks how several recorder files become one track, first through the page's own channels with
 * sound made from a known speech pattern, then on the two calculations alone. The channel tests
 * share one application folder, and the first also counts what its calls left there. The later
 * tests give solveClocks and audioPlan bare numbers, so their expected values can be worked out by
 * hand.
 */
import { readdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { alignRecorders } from '../../common/sound/align-recorders.ts';
import { solveClocks } from '../../common/sound/source-clocks.ts';
import { createReference } from '../../common/sound/sync-reference.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeEndlessFile } from '../../tests/support/endless-file.ts';
import { heardFar, record, speechLoudness } from '../../tests/support/speech.ts';
import { soundEnvelope } from '../tools/sound-envelope.ts';
import { audioPlan } from './audio-plan.ts';
import { ceremonyRecorderChannels, SYNC_ERROR } from './ceremony-recorders.ts';

const app = testApplication();
afterAll(app.remove);
const call = callerOf(app, ceremonyRecorderChannels);
const folder = app.folders.application;

test('recorder files with a break between them become one track, with the camera in the break', async () => {
  const said = speechLoudness(90, 4);
  // The pattern has 100 values a second, so the files hold seconds 5 to 40 and 43 to 90 of it. The
  // camera runs from 15 to 75 and thus covers the break, which lies at 35 to 38 of the joined
  // track.
  const recorders = [
    await record(folder, 'a.wav', said.subarray(500, 4000)),
    await record(folder, 'b.wav', said.subarray(4300, 9000)),
  ];
  const camera = await record(folder, 'c.m4a', heardFar(said, { from: 15, seconds: 60 }));
  const reply = await call('ceremony-recorders-prepare', { recorders, files: [camera] });
  if (!reply.ok) throw new Error(reply.error);
  expect(readdirSync(dirname(reply.audioFile)).sort()).toEqual([
    ...['alignment.json', 'ceremony-recorder.wav'],
  ]);
  const joined = await soundEnvelope(reply.audioFile);
  expect(joined.length / 100).toBeCloseTo(85, 1);
  // Both ends and the break, each by itself.
  for (const from of [0, 32, 70]) {
    // The track begins at second 5 of the speech, so a window cut at 32 has to be found at 37. Its
    // 15 seconds reach from the break into the second file.
    const words = joined.slice(from * 100, (from + 15) * 100);
    const { offset } = alignRecorders(words, [createReference(said)]);
    expect(Math.abs(offset - from - 5)).toBeLessThan(0.04);
  }

  const alone = await call('ceremony-recorders-prepare', { recorders, files: [] });
  expect(alone).toEqual({ ok: false, error: SYNC_ERROR });
  // One file named twice needs no join: the reply gives its own path.
  const single = { recorders: [recorders[0], recorders[0]] as string[], files: [] };
  expect(await call('ceremony-recorders-prepare', single)).toEqual({
    ...{ ok: true, audioFile: recorders[0] },
  });
  // The failed call removed its folder, so the one left is that of the first join.
  expect(readdirSync(join(app.folders.userData, 'ceremony-recorders'))).toHaveLength(1);
});

test('a join that its page gives up ends at once', async () => {
  const endless = join(folder, 'endless.wav');
  makeEndlessFile(endless);
  // Both paths exist and so pass the check of the input. The reply is not awaited before the
  // cancel, which finds the work by the same key.
  const request = { key: 'a', recorders: [endless, __filename], files: [] };
  const reply = call('ceremony-recorders-prepare', request);
  await call('ceremony-recorders-cancel', 'a');
  expect(await reply).toEqual({ ok: false, error: SYNC_ERROR });
});

test('recorders that are not there, or too many, are refused', async () => {
  const error = 'Choose up to 5 recorder files and connect the drive with your footage.';
  // None, one that is missing, and six that exist, where only their number is too high.
  for (const recorders of [[], ['/gone.wav'], Array<string>(6).fill(__filename)])
    expect(await call('ceremony-recorders-prepare', { recorders, files: [] })).toEqual({
      ...{ ok: false, error },
    });
});

test('one clock is told by cameras that ran beside several recorders, and by none that contradict', () => {
  const [camera, first, second] = [2, 0, 1];
  const edges = [
    { a: first, b: camera, offset: 50, rate: 1.0002 },
    { a: camera, b: second, offset: 20, rate: 1 },
  ];
  // The second recorder starts 20 camera seconds after the camera, which itself starts at 50: 50 +
  // 20 * 1.0002 = 70.004. Without the second edge nothing ties it to the first.
  const clocks = solveClocks(3, edges);
  expect(clocks[second]?.start).toBeCloseTo(70.004, 6);
  expect(clocks[second]?.scale).toBeCloseTo(1.0002, 9);
  expect(solveClocks(3, edges.slice(0, 1))[second]).toBeUndefined();
  // The two other edges put this start at 70.004, about 0.3 seconds earlier.
  const contradiction = { a: first, b: second, offset: 70.3, rate: 1.0002 };
  expect(() => solveClocks(3, [...edges, contradiction])).toThrow('contradict');
});

test('the recorder that was named first is heard where two ran, from the earliest beginning on', () => {
  const source = (file: string, start: number, duration: number) => ({
    ...{ file, start, duration, scale: 1 },
  });
  const { slices, duration } = audioPlan(
    [source('a', 0, 60), source('b', -30, 70), source('c', 65, 10)],
    [source('camera', 50, 100)],
  );
  // From b's start at -30 to c's end at 75; the camera runs on to 150 but does not lengthen the
  // track. It fills 60 to 65, which is 90 in the track and 10 into its own file.
  expect(duration).toBe(105);
  expect(slices.map(({ file, start, srcIn }) => [file, start, srcIn])).toEqual([
    ['b', 0, 0],
    ['a', 30, 0],
    ['camera', 90, 10],
    ['c', 95, 0],
  ]);
});

test('where a recorder fell silent another one is heard, or else a camera', () => {
  const recorder = { file: 'a', start: 0, duration: 60, scale: 1 };
  const silences = [
    { start: 10, end: 20 },
    { start: 40, end: 60 },
  ];
  // b already runs at 35 but is heard only from 40, when a falls silent, and so 5 seconds into its
  // file. From 55 on the camera has ended too, and the silent recorder is taken again.
  const { slices } = audioPlan(
    [
      { ...recorder, silences },
      { ...recorder, file: 'b', start: 35, duration: 10 },
    ],
    [{ ...recorder, file: 'camera', start: 5, duration: 50 }],
  );
  expect(slices.map(({ file, start, srcIn }) => [file, start, srcIn])).toEqual([
    ['a', 0, 0],
    ['camera', 10, 5],
    ['a', 20, 20],
    ['b', 40, 5],
    ['camera', 45, 40],
    // Nobody else ran.
    ['a', 55, 55],
  ]);
});

/*
 * Plays one wedding day to the channel: two recorders and a camera take different stretches of the
 * same made-up speech, so the right offsets are known beforehand. One long test then repeats the
 * request while the files are unplugged, replaced by others, moved, and put back. Its steps depend
 * on each other: the later ones rely on the rows and beds that the first call left in the folder.
 */
import {
  copyFileSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { alignRecorders } from '../../common/sound/align-recorders.ts';
import { createReference } from '../../common/sound/sync-reference.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeMedia } from '../../tests/support/media.ts';
import { loudnessOfFilm } from '../../tests/support/play-sound.ts';
import { heardFar, record, speechLoudness } from '../../tests/support/speech.ts';
import { probe } from '../media/probe-recording.ts';
import { soundEnvelope } from '../tools/sound-envelope.ts';
import { recorderBedChannels } from './recorder-beds.ts';

const app = testApplication();
afterAll(app.remove);
const call = callerOf(app, recorderBedChannels);
const folder = app.folders.application;
const PICTURE = ['-f', 'lavfi', '-i', 'color=teal:size=64x36:rate=25'];

test('a camera is heard from each recorder while that ran, on its own clock', async () => {
  // There are a hundred values a second. Recorder a has seconds 10 to 50 of the speech, b has 85
  // to 140.
  const said = speechLoudness(140, 21);
  const [a, b, broken] = [
    await record(folder, 'a.wav', said.subarray(1000, 5000)),
    await record(folder, 'b.wav', said.subarray(8500, 14000)),
    join(folder, 'c.wav'),
  ];
  writeFileSync(broken, 'no sound');
  // The speech film begins at second 20 and lasts 90, so a covers its first 30 seconds and b its
  // last 25. The other film gets different words, which no recorder heard.
  const film = (name: string, from: number, seconds: number, words = said) =>
    record(folder, name, heardFar(words, { from, seconds }), ...PICTURE);
  const speech = await film('speech.mp4', 20, 90);
  const other = await film('other.mp4', 5, 20, speechLoudness(30, 22));
  const silent = await makeMedia(folder, 'silent.mp4', ...PICTURE, '-t', '1');
  const files = [speech, other, silent].map((path) => ({ path, name: `${path}'s name` }));

  // Given out of order and with b twice; the answer must name each once, a before b.
  const request = { files, recorders: [b, broken, a, b] };
  const { prepared, report } = await call('documentary-recorders-prepare', request);
  expect(report.map(({ path, status }) => [path, status])).toEqual([
    [broken, 'unreadable-recorder'],
    [speech, 'synced'],
    [other, 'camera-audio'],
    [silent, 'no-reference-audio'],
  ]);
  expect(prepared).toHaveLength(1);
  const { path = '', duration = 0, matches = [] } = prepared[0] ?? {};
  expect(matches.map(({ recorder }) => recorder)).toEqual([a, b]);
  // The camera's start at 20 is second 10 of a, and lies 65 seconds before b began at 85.
  expect(matches[0]?.offset).toBeCloseTo(10, 1);
  expect(matches[1]?.offset).toBeCloseTo(-65, 1);
  expect((await probe(path)).duration).toBeCloseTo(duration, 1);
  const bed = await soundEnvelope(path);
  // One stretch under a, one between the recorders where the camera itself must be heard, and one
  // under b. All three have to lie at their own second of the speech, 20 later than in the film.
  for (const from of [0, 35, 72]) {
    const words = bed.slice(from * 100, (from + 15) * 100);
    const { offset } = alignRecorders(words, [createReference(said)]);
    expect(Math.abs(offset - from - 20)).toBeLessThan(0.04);
  }
  const levelOf = async (file: string, from: number) => {
    const levels = (await loudnessOfFilm(file)).slice(from * 10, (from + 15) * 10);
    return levels.reduce((sum, level) => sum + level, 0);
  };
  // An editor plays the recorder itself.
  expect((await levelOf(path, 0)) / (await levelOf(a, 10))).toBeCloseTo(1, 1);
  const row = JSON.parse(readFileSync(path.replace(/m4a$/, 'json'), 'utf8'));
  expect(row).toMatchObject(prepared[0] ?? {});

  const again = await call('documentary-recorders-prepare', request);
  expect(again.prepared).toEqual(prepared);
  // The matches are reported when a bed is new. This one was stored, so they are left out.
  expect(again.report[1]).toEqual({ path: speech, status: 'synced' });

  // Their drive is away: what was heard of them is on this computer, of a new one nothing.
  const away = (file: string) => `${file}.away`;
  for (const file of [a, b, speech]) renameSync(file, away(file));
  const unplugged = await call('documentary-recorders-prepare', request);
  // The rows of the first call are enough to recognise the three files and to find the bed again.
  expect(unplugged.prepared).toEqual(prepared);
  const fresh = { files: request.files, recorders: [b, join(folder, 'new.wav')] };
  const unknown = await call('documentary-recorders-prepare', fresh);
  expect(unknown.report).toContainEqual(
    expect.objectContaining({ path: fresh.recorders[1], status: 'away' }),
  );
  // Another wedding's card was copied there: none of its sound is theirs.
  const sources = [a, b, speech].map((path) => ({ path, bytes: statSync(away(path)).size }));
  for (const { path } of sources) copyFileSync(other, path);
  // The broken recorder holds more than 1 byte, so it counts as replaced too and is reported as
  // away, no longer as unreadable.
  const known = [...sources, { path: broken, bytes: 1 }];
  const replaced = await call('documentary-recorders-prepare', { ...request, known });
  expect(replaced.prepared).toEqual(prepared);
  expect(replaced.report[0]).toMatchObject({ path: broken, status: 'away' });
  // Nor is it listened to where what was heard of theirs was lost.
  rmSync(join(dirname(path), 'envelopes'), { recursive: true });
  const lost = await call('documentary-recorders-prepare', { ...request, known });
  // These are the two recorders and the broken one. With no recorder left the cameras are not
  // looked at, so they add no lines.
  expect(lost.report.map(({ status }) => status)).toEqual(['away', 'away', 'away']);
  for (const file of [a, b, speech]) renameSync(away(file), file);

  // The whole day was moved.
  const archive = join(folder, 'archive');
  mkdirSync(archive);
  const place = (file: string) => join(archive, basename(file));
  for (const file of [a, b, speech]) renameSync(file, place(file));
  const moved = await call('documentary-recorders-prepare', {
    files: [{ path: place(speech), name: 'speech' }],
    recorders: [place(a), place(b)],
  });
  // The bed is the old file, while the camera and the recorders are named by their new places.
  expect(moved.prepared).toMatchObject([
    {
      path,
      originalPath: place(speech),
      matches: [{ recorder: place(a) }, { recorder: place(b) }],
    },
  ]);
  for (const file of [a, b, speech]) renameSync(place(file), file);

  // The row is still there but its bed is not, so the bed has to be made again.
  rmSync(path);
  await call('documentary-recorders-prepare', request);
  expect((await probe(path)).duration).toBeCloseTo(duration, 1);
});

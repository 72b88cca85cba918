/*
 * Measures a made-up voice and silent music, then damages the stored record and asks again. The
 * second answer must equal the first, and the file must be whole again.
 */
import { readdirSync, readFileSync, truncateSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { testApplication } from '../../../tests/support/application.ts';
import { makeMedia } from '../../../tests/support/media.ts';
import { mixEvidence } from './mix-evidence.ts';

const app = testApplication();
afterAll(app.remove);

test('a documentary is measured once; half a record is no record', async () => {
  const { application } = app.folders;
  // Silent but from second 6 to 8.
  const voice = "aevalsrc='0.1*sin(440*2*PI*t)*between(t,6,8)':d=12:s=48000";
  // A tone of two seconds between silences gives findSpeech one window with known edges.
  const path = await makeMedia(application, 'speech.wav', '-f', 'lavfi', '-i', voice);
  const music = await makeMedia(
    application,
    'calm.wav',
    '-f',
    'lavfi',
    '-i',
    'anullsrc',
    '-t',
    '5',
  );
  const documentary = { path, duration: 12, plan: { music, clips: [] } };

  const folder = join(application, 'evidence');
  const evidence = await mixEvidence(documentary, folder);
  expect(evidence).toEqual({
    speechWindows: [{ start: expect.closeTo(6, 1), end: expect.closeTo(8, 1) }],
    voiceLift: expect.arrayContaining([{ time: 6.25, gain: expect.closeTo(1.5, 0) }]),
    musicDuration: 5,
    // Silence has no loudness.
    musicLift: [],
  });
  // The name is a hash, so it is read from the folder, where the one measurement has left a single
  // record.
  const [name = ''] = readdirSync(folder);
  const record = join(folder, name);
  const stored = readFileSync(record, 'utf8');
  // Forty bytes are too few for the whole JSON, as if writing had been broken off.
  truncateSync(record, 40);
  expect(await mixEvidence(documentary, folder)).toEqual(evidence);
  expect(readFileSync(record, 'utf8')).toBe(stored);
});

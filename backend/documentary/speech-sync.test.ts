/*
 * Films clips whose flashes can be checked against their sound, cuts them by ranges that do not
 * fit the frames, and checks that picture and sound stay together. The first test sends the same
 * ranges through the finished build and through the preview channel, so both have to agree with
 * the film. The second takes one range that runs to the end of the clip.
 */
import { join } from 'node:path';
import { afterAll, test } from 'vitest';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { BEAT, expectInSync, filmFlashes } from '../../tests/support/lip-sync.ts';
import { makeMedia } from '../../tests/support/media.ts';
import { buildDocumentary } from './documentary-build.ts';
import { documentaryChannels } from './documentary-channels.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;

/** Each holds a flash and ends between two frames. */
const ranges = Array.from({ length: 5 }, (_, index) => {
  // Past its beat each range starts 0.021 s later than the one before, at 0.213, 0.234, 0.255,
  // 0.276 and 0.297. A frame lasts 0.04 s at 25 fps, so the cuts meet the frames at differing
  // points.
  const start = index * BEAT + 0.213 + index * 0.021;
  return { start, end: start + 0.51 };
});

test.each([
  { name: 'speech.mov', encoder: ['-c:a', 'pcm_s16le'], bed: 'recorder.m4a' },
  { name: '00001.MTS', encoder: ['-c:a', 'ac3', '-f', 'mpegts'] },
])('in $name every word stays under its picture, to the last range', async (speech) => {
  const file = await filmFlashes(folder, speech.name, ...speech.encoder);
  // The bed is the film's own sound without the picture, so the same ranges fit both files.
  // Without a bed the path stays undefined.
  const audioPath = speech.bed && (await makeMedia(folder, speech.bed, '-i', file, '-vn'));
  const documentary = await buildDocumentary(
    { plan: { clips: [{ path: file, audioPath, text: '', ranges }] } },
    { canvas: { width: 64, height: 36 }, fps: 25, folder: join(folder, 'made'), report: () => {} },
  );
  const call = callerOf(app, documentaryChannels);
  const preview = await call('documentary-preview', { file, audioFile: audioPath, ranges });
  await expectInSync(documentary.path ?? '', ranges.length);
  await expectInSync(preview, ranges.length);
});

test('a speech to its clip’s end has its picture at its words', async () => {
  const file = await filmFlashes(folder, 'whole.mov', '-c:a', 'pcm_s16le');
  // It ends within a frame of the film, which has one more than the clip has left.
  const ranges = [{ start: 4.248, end: 9.009 }];
  // The range lasts 4.761 s, which is 119.025 frames at 25 fps.
  const documentary = await buildDocumentary(
    { plan: { clips: [{ path: file, text: '', ranges }] } },
    { canvas: { width: 64, height: 36 }, fps: 25, folder: join(folder, 'made'), report: () => {} },
  );
  await expectInSync(documentary.path ?? '', 5);
});

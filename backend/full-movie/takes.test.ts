import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { ChapterFilm } from '../../common/bridge/full-movie.ts';
import { alignRecorders } from '../../common/sound/align-recorders.ts';
import { createReference } from '../../common/sound/sync-reference.ts';
import { testApplication } from '../../tests/support/application.ts';
import { heardFar, record, speechLoudness } from '../../tests/support/speech.ts';
import { fullMovieSlices } from '../timelines/full-movie/full-movie-timeline.ts';
import { soundEnvelope } from '../tools/sound-envelope.ts';
import { joinChapters } from './join-chapters.ts';
import { prepareLive } from './prepare-live.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;
const work = { signal: new AbortController().signal, onProgress: () => {} };

const SAID = speechLoudness(60, 11);
/** What a camera filmed of a speech, from one second to another. */
const film = (name: string, from: number, to: number, source = 'testsrc2') => {
  const picture = `${source}=size=144x90:rate=30:duration=${to},trim=start=${from},setpts=PTS-STARTPTS`;
  const sound = heardFar(SAID, { from, seconds: to - from });
  return record(folder, name, sound, '-f', 'lavfi', '-i', picture);
};

test.each([
  { name: 'goes on in the next file', begins: 13, withRecorder: false },
  { name: 'begins the next file before it ends one', begins: 10.5, withRecorder: true },
])('a speech whose camera $name is heard as it was said', async ({ begins, withRecorder }) => {
  const files = [
    await film(`${begins}-1.mp4`, 3, 13),
    await film(`${begins}-2.mp4`, begins, 23),
    await film(`${begins}-3.mp4`, 42, 50, 'smptebars'),
  ];
  const recorders = withRecorder ? [await record(folder, 'recorder.wav', SAID)] : [];
  const outputDir = join(folder, String(begins));
  const chapter = await prepareLive({ files, recorders, outputDir }, work);

  const films = chapter.video.map(
    ({ file, tlStart, tlEnd, shared }): ChapterFilm => ({
      ...{ name: '', path: file },
      segments: [{ sourceStart: 0, duration: tlEnd - tlStart, shared }],
    }),
  );
  const target = join(folder, `${begins}.mp4`);
  await joinChapters(films, { ...work, target });
  const heard = await soundEnvelope(target);
  // Of the last recording, another moment, half of what a second leaves lies over the speech.
  const overlap = 3.48;
  const seconds = 20 - overlap;
  const { offset } = alignRecorders(heard.slice(0, 100 * seconds), [createReference(SAID)]);
  expect(offset).toBeCloseTo(3, 1);

  const { total } = await fullMovieSlices([{ ...chapter, kind: 'uncut', name: 'Toasts' }], {
    buildLive: async () => ({ ok: false }),
  });
  expect(heard.length / 100).toBeCloseTo(total, 1);
  expect(Math.abs(total - (20 + 8 - overlap))).toBeLessThan(0.1);
});

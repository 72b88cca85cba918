/*
 * Checks how prepareLive treats a camera that splits a speech over two files, with and without an
 * overlap, and that the joined film and its timeline then last equally long. The recordings share
 * one loudness curve and generated pictures, so each file holds just the seconds of the speech
 * that it is asked for.
 */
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
  // The picture runs from 0 and is trimmed, so two files that cover the same second show the same
  // pattern there; setpts then starts each file at 0.
  const picture = `${source}=size=144x90:rate=30:duration=${to},trim=start=${from},setpts=PTS-STARTPTS`;
  const sound = heardFar(SAID, { from, seconds: to - from });
  return record(folder, name, sound, '-f', 'lavfi', '-i', picture);
};

/** A speech in two files, and another moment. */
const speechInTwoFiles = async (begins: number) => [
  await film(`${begins}-1.mp4`, 3, 11),
  await film(`${begins}-2.mp4`, begins, 19),
  await film(`${begins}-3.mp4`, 42, 46, 'smptebars'),
];

// Without a recorder the pictures decide: the first file ends at 11 where the second begins, so 0
// seconds are shared, and the bars of the third are another moment.
test('a camera that begins a new file in the middle of a speech loses no word of it', async () => {
  const files = await speechInTwoFiles(11);
  const { video } = await prepareLive({ files, recorders: [], outputDir: folder }, work);
  expect(video.map(({ shared }) => shared)).toEqual([undefined, 0, undefined]);
});

// Here the files cover 3 to 11 and 9 to 19, so 2 seconds were filmed twice and the speech lasts 16
// seconds, not 18.
test('a speech whose camera begins the next file before it ends one is heard as it was said', async () => {
  const files = await speechInTwoFiles(9);
  const recorders = [await record(folder, 'recorder.wav', SAID)];
  const chapter = await prepareLive({ files, recorders, outputDir: folder }, work);
  const films = chapter.video.map(
    ({ file, tlStart, tlEnd, shared }): ChapterFilm => ({
      ...{ name: '', path: file },
      segments: [{ sourceStart: 0, duration: tlEnd - tlStart, shared }],
    }),
  );
  const target = join(folder, 'whole.mp4');
  await joinChapters(films, { ...work, target });
  const heard = await soundEnvelope(target);
  // Of the last recording, another moment, half of what a second leaves lies over the speech.
  const overlap = 1.48;
  // The envelope has 100 values a second, so the first 14.52 seconds are compared, before the last
  // recording comes in. The film starts 3 seconds into the speech, which is the offset to be
  // found.
  const { offset } = alignRecorders(heard.slice(0, 100 * (16 - overlap)), [createReference(SAID)]);
  expect(offset).toBeCloseTo(3, 1);

  const { total } = await fullMovieSlices([{ ...chapter, kind: 'uncut', name: 'Toasts' }], {
    buildLive: async () => ({ ok: false }),
  });
  expect(heard.length / 100).toBeCloseTo(total, 1);
  // The expected length is 16 + 4 - 1.48 = 18.52 seconds.
  expect(Math.abs(total - (16 + 4 - overlap))).toBeLessThan(0.1);
});

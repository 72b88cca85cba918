/*
 * Checks that an editor's timeline shows the same pictures as the rendered draft. The setup makes
 * sources that differ in frame rate, channels, rotation and speed, renders them once as a draft
 * and keeps its frames. Each editor then gets a timeline of the same cuts, which is checked for
 * structure, played and compared frame by frame.
 */
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeNumberedClip } from '../../tests/support/clips.ts';
import { fcpxmlFaults } from '../../tests/support/fcpxml-structure.ts';
import { makeMedia, tone } from '../../tests/support/media.ts';
import { differenceOf, framesOfFilm, framesOfTimeline } from '../../tests/support/play-timeline.ts';
import { readFcpxml, readXmeml } from '../../tests/support/read-timeline.ts';
import { xmemlFaults } from '../../tests/support/xmeml-structure.ts';
import { draftChannels } from '../renders/drafts.ts';
import { type EditableFilmRequest, openEditableFilm } from './editable-film.ts';

const app = testApplication();
afterAll(app.remove);

/**
 * The picture ends at 4.8 seconds, the sum of the four cuts. The blackout from 2.2 to 2.6 falls
 * inside the second cut, which runs from 1.2 to 3.2.
 */
const songEnding = {
  ...{ schema: 1, fps: 25, video_end: 4.8, audio_end: 5, output_end: 5.2 },
  join_blackouts: [{ start: 2.2, end: 2.6 }],
};

let film: Buffer[];
let request: Omit<EditableFilmRequest, 'editor'>;

beforeAll(async () => {
  // Ampersand, space, Hebrew letters and # need escaping in XML or in file addresses, so a path
  // written raw would show up here.
  const folder = join(app.folders.application, 'Tag & חתונה #1');
  mkdirSync(folder);
  const camera = async (name: string, fps: number, channels: number, rotation = 0) => {
    const silent = await makeNumberedClip(folder, `${channels}.mp4`, {
      ...{ fps, frames: Math.round(5 * fps), rotation },
    });
    // The numbered pictures are copied unchanged while sound is added. The timecode starts at ten
    // hours, so a timeline that takes every source to begin at zero can be caught.
    const sound = ['-c:v', 'copy', '-c:a', 'aac', '-ac', `${channels}`];
    return makeMedia(folder, name, '-i', silent, ...tone(5), ...sound, '-timecode', '10:00:00:00');
  };
  const [even, fast, american] = [
    await camera('Über 25.mov', 25, 2),
    await camera('50 fps.mov', 50, 1),
    await camera('29,97.mov', 30_000 / 1001, 4),
  ];
  const songPath = await makeMedia(folder, 'song.wav', ...tone(6));
  // Durations are seconds of the film: the second cut lasts 2 seconds but uses only 1 of its
  // source, the last lasts 0.8 and uses 1.6.
  const cuts = [
    { file: even, start: 1, dur: 1.2, speed: 1 },
    { file: fast, start: 0.52, dur: 2, speed: 0.5 },
    { file: american, start: 2.002, dur: 0.8, speed: 1, rotation: 180 },
    { file: even, start: 3.04, dur: 0.8, speed: 2, rotation: 0 },
  ];
  const { path } = await callerOf(app, draftChannels)('veloran-build-draft', {
    ...{ cuts, songPath, songEnding, round: 1 },
  });
  film = await framesOfFilm(path);
  // The same cuts in the request's own terms. outSec is the start plus the film's duration, not
  // scaled by speed: 0.52 + 2 = 2.52 for the slow cut.
  request = {
    clips: cuts.map(({ start, dur, ...cut }) => ({
      ...{ ...cut, inSec: start, outSec: start + dur, duration: dur },
    })),
    songs: [{ path: songPath, inSec: 0, outSec: songEnding.audio_end }],
    songEnding,
  };
});

test.each([
  ['premiere', readXmeml, xmemlFaults],
  ['resolve', readXmeml, xmemlFaults],
  ['fcp', readFcpxml, fcpxmlFaults],
] as const)('the timeline for %s plays what the round shows', async (editor, read, faultsOf) => {
  const result = await openEditableFilm(app, { ...request, editor });
  if (!result.ok) throw new Error(result.error);
  const text = readFileSync(result.file, 'utf8');
  expect(faultsOf(text)).toEqual([]);
  const shown = await framesOfTimeline(read(text));
  expect(shown).toHaveLength(4.8 * 25);
  // Collects the indexes of differing frames, so a failure names where the two part. A small
  // difference is allowed.
  const strange = shown.flatMap((frame, index) =>
    differenceOf(frame, film[index] ?? Buffer.alloc(0)) > 0.005 ? [index] : [],
  );
  expect(strange).toEqual([]);
});

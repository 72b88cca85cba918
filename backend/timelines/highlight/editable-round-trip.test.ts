/*
 * Builds one round with the real draft builder, exports the same round as an editor timeline, and
 * compares the two frame by frame and by loudness. The setup makes the cameras, song and
 * documentary once and leaves the round's path, its decoded frames and the matching export request
 * in shared variables. Each test then adds an editor to that request, reads the written file back
 * and plays it from the original sources, so agreement covers cutting, speed, rotation and gain
 * together.
 */
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { callerOf, testApplication } from '../../../tests/support/application.ts';
import { makeNumberedClip } from '../../../tests/support/clips.ts';
import { fcpxmlFaults } from '../../../tests/support/fcpxml-structure.ts';
import { makeMedia, tone } from '../../../tests/support/media.ts';
import { loudnessOfFilm, loudnessOfTimeline } from '../../../tests/support/play-sound.ts';
import {
  differenceOf,
  framesOfFilm,
  framesOfTimeline,
} from '../../../tests/support/play-timeline.ts';
import { readFcpxml, readXmeml } from '../../../tests/support/read-timeline.ts';
import { xmemlFaults } from '../../../tests/support/xmeml-structure.ts';
import { draftChannels } from '../../renders/drafts.ts';
import { type EditableFilmRequest, openEditableFilm } from './editable-film.ts';

const app = testApplication();
afterAll(app.remove);

const songEnding = {
  ...{ schema: 1, fps: 25, video_end: 4.8, audio_end: 5, output_end: 5.2 },
  join_blackouts: [{ start: 2.2, end: 2.6 }],
};

let path: string;
let film: Buffer[];
let request: Omit<EditableFilmRequest, 'editor'>;

beforeAll(async () => {
  const folder = join(app.folders.application, 'Tag & חתונה #1');
  // Ampersand, space, Hebrew letters and a hash sign all need care in XML or in file URLs, so each
  // source path in the timeline puts the escaping to the test.
  mkdirSync(folder);
  const camera = async (name: string, fps: number, channels: number, rotation = 0) => {
    // The cameras are made at the same time in one folder, so the silent clip is named by its
    // channel count. A second camera with the same count would overwrite the first.
    const silent = await makeNumberedClip(folder, `${channels}.mp4`, {
      ...{ fps, frames: Math.round(5 * fps), rotation },
    });
    const sound = ['-c:v', 'copy', '-c:a', 'aac', '-ac', `${channels}`];
    return makeMedia(folder, name, '-i', silent, ...tone(5), ...sound, '-timecode', '10:00:00:00');
  };
  const [even, fast, drone] = await Promise.all([
    camera('Über 25.mov', 25, 2),
    camera('50 fps.mov', 50, 1),
    camera('30.mov', 30, 4),
  ]);
  // The song beeps for the first half of each second, so a shift in time shows up as a change of
  // loudness. The commas are escaped because a bare one would end the filter.
  const beats = 'aevalsrc=0.3*sin(660*2*PI*t)*lt(mod(t\\,1)\\,0.5):s=48000:d=6';
  const songPath = await makeMedia(folder, 'song.wav', '-f', 'lavfi', '-i', beats);
  // Film seconds, not source seconds: 1.2 + 2 + 0.8 + 0.8 gives the 4.8 of video_end. Two of the
  // cameras do not run at 25 fps, and the start 2.002 falls between frames.
  const cuts = [
    { file: even, start: 1, dur: 1.2, speed: 1 },
    { file: fast, start: 0.52, dur: 2, speed: 0.5 },
    { file: drone, start: 2.002, dur: 0.8, speed: 1, rotation: 180 },
    { file: even, start: 3.04, dur: 0.8, speed: 2, rotation: 0 },
  ];
  const liveAudio = [
    {
      ...{ path: fast, kind: 'live' as const, inSec: 1, outSec: 4, tlStartSec: 1.5 },
      ...{ fadeInSec: 1, fadeOutSec: 0.5 },
    },
  ];
  const music = await makeMedia(folder, "Ruth's waltz.wav", ...tone(3));
  const speech = { path: even, text: 'Dear all', ranges: [{ start: 0.4, end: 2.4 }] };
  const broll = { file: drone, start: 1.001, dur: 0.8 };
  // Words begin between two frames.
  const answer = { ...speech, ranges: [{ start: 2.594, end: 4.354 }] };
  const round = await callerOf(app, draftChannels)('veloran-build-draft', {
    ...{ cuts, songPath, songEnding, liveAudio, round: 1 },
    documentary: {
      plan: { music, clips: [speech, answer] },
      manualSelection: {
        breaths: [
          { afterClip: -1, shots: [broll] },
          { afterClip: 0, shots: [{ ...broll, start: 3.003, rotation: 180 }] },
        ],
        overlays: [{ file: fast, start: 0.52, dur: 0.6, speed: 0.5, speechIndex: 1, offset: 0.4 }],
      },
    },
  });
  ({ path } = round);
  film = await framesOfFilm(path);
  // Taken from the very cuts that built the round, so the two cannot drift apart. The duration is
  // passed along because with a speed other than 1 it is the length in the film that counts.
  request = {
    clips: cuts.map(({ start, dur, ...cut }) => ({
      ...{ ...cut, inSec: start, outSec: start + dur, duration: dur },
    })),
    songs: [{ path: songPath, inSec: 0, outSec: songEnding.audio_end }, ...liveAudio],
    songEnding,
    documentary: round.documentary,
  };
});

test.each([
  ['premiere', (text: string) => readXmeml(text), xmemlFaults],
  ['resolve', (text: string) => readXmeml(text, 'frame'), xmemlFaults],
  ['fcp', readFcpxml, fcpxmlFaults],
] as const)('the timeline for %s plays what the round shows', async (editor, read, faultsOf) => {
  const result = await openEditableFilm(app, { ...request, editor });
  if (!result.ok) throw new Error(result.error);
  const text = readFileSync(result.file, 'utf8');
  expect(faultsOf(text)).toEqual([]);
  const shown = await framesOfTimeline(read(text));
  // The documentary lasts 2 + 1.76 seconds of speech and two shots of 0.8, which is 5.36; the
  // overlay covers speech and adds nothing. With 4.8 of highlights that makes 254 frames.
  expect(shown).toHaveLength((5.36 + 4.8) * 25);
  // Collects the index of each frame that differs, so a failure shows where the timeline strays
  // and not just that it does.
  const strange = shown.flatMap((frame, index) =>
    differenceOf(frame, film[index] ?? Buffer.alloc(0)) > 0.005 ? [index] : [],
  );
  expect(strange).toEqual([]);
});

/** Second from which on only the highlights are heard. */
const HANDED_OVER = 8;

test('song and live sound are heard where the round has them, as loud as there', async () => {
  const result = await openEditableFilm(app, { ...request, editor: 'premiere' });
  if (!result.ok) throw new Error(result.error);
  const timeline = await loudnessOfTimeline(readXmeml(readFileSync(result.file, 'utf8')));
  const round = await loudnessOfFilm(path);
  // Two silent sides would agree with each other, so the round must first prove to be audible.
  expect(Math.max(...round)).toBeGreaterThan(0.1);
  // Under the speeches lies music of their own tone, which adds to them or takes from them.
  const digitsAt = (place: number) => (place < 10 * HANDED_OVER ? 1 : 2);
  // Levels come ten to a second. The join fade is 2.5 seconds here, half of the 5 that the
  // highlights sound, so it ends at 5.36 + 2.5 = 7.86. From second 8 on the tolerance narrows from
  // 0.05 to 0.005.
  expect(timeline).toEqual(
    round.slice(0, timeline.length).map((level, place) => expect.closeTo(level, digitsAt(place))),
  );
});

/*
 * Builds real films out of single-coloured clips and reads the colours back, so that each
 * expectation says which clip is seen from which frame to which. The speeches have sound and are
 * clips 0 and 1; the shots that go between and over them are clips 2 to 6. Requests go through the
 * same channels that the application calls, except for the table of refused requests, which calls
 * the build directly. The media are made once and shared by the tests.
 */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type {
  CoverShot,
  DocumentaryBuildRequest,
  DocumentaryPlan,
  SpeechClip,
} from '../../common/films/documentary.ts';
import { makeColourClips, readColourShots } from '../../scripts/sample/colour-clips.ts';
import { callerOf, testApplication, testCaller } from '../../tests/support/application.ts';
import { filmPaper, makeMedia, readGreys, tone } from '../../tests/support/media.ts';
import { draftChannels } from '../renders/drafts.ts';
import { probeMedia } from '../tools/probe-media.ts';
import { buildDocumentary } from './documentary-build.ts';
import { documentaryChannels } from './documentary-channels.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;

let speakers: string[];
let shots: string[];
let song: string;

beforeAll(async () => {
  mkdirSync(folder, { recursive: true });
  speakers = await makeColourClips(folder, 2, { seconds: 3, hasSound: true });
  // Their colours are numbered on from the two speakers', so candidate 0 is read back as clip 2.
  shots = await makeColourClips(folder, 5, { seconds: 2, after: 2 });
  song = await makeMedia(folder, 'song.wav', ...tone(4));
});

const said = (path: string, ...ranges: [start: number, end: number][]): SpeechClip => ({
  ...{ path, text: '', ranges: ranges.map(([start, end]) => ({ start, end })) },
});

/**
 * Each call makes a new request, because a test may change the one it got. The first speech has
 * 1.41 seconds in two ranges, the second 1.2; three shots of 0.4 seconds go between them and one
 * lies over the second.
 */
const spoken = (): DocumentaryBuildRequest & { plan: DocumentaryPlan } => {
  const [a = '', b = ''] = speakers;
  const breath = [0, 1, 2].map((candidate) => ({ candidate, duration: 0.4 }));
  return {
    plan: {
      clips: [said(a, [0, 0.81], [1.4, 2]), said(b, [0.5, 1.7])],
      ...{ types: ['Speeches'], music: song },
    },
    candidates: shots.map((file) => ({ file, start: 0.2, dur: 0.83, speed: 1 })),
    selection: {
      breaths: [{ afterClip: 0, shots: breath }],
      overlays: [{ clip: 1, candidate: 3, offset: 0.31, duration: 0.45 }],
    },
  };
};

/**
 * Without its documentary the round is a single cut of 0.8 seconds from the last shot: 20 frames
 * of clip 6.
 */
const buildRound = (documentary: DocumentaryBuildRequest | null) =>
  callerOf(app, draftChannels)('veloran-build-draft', {
    ...{ cuts: [{ file: shots[4] ?? '', start: 0, dur: 0.8 }], songPath: song, round: 1 },
    ...{ requestKey: 'saved:job:1', documentary },
  });

test('a round begins with its speeches, and with the shots between and over them', async () => {
  const documentary = spoken();
  const made = await buildRound(documentary);
  // In frames of a 25th of a second: 36 for the first speech, three times 10 for the shots
  // between, 30 for the second speech. That makes 96, or 3.84 seconds.
  expect(made).toMatchObject({ soundUnavailable: false, documentary: { duration: 3.84 } });
  // The overlay begins 0.31 seconds into the second speech, which is 8 frames after 66, and stays
  // for 11. The speaker is seen again from 85 until the speech ends at 96.
  expect(await readColourShots(made.path)).toEqual([
    { clip: 0, from: 0, to: 36 },
    { clip: 2, from: 36, to: 46 },
    { clip: 3, from: 46, to: 56 },
    { clip: 4, from: 56, to: 66 },
    { clip: 1, from: 66, to: 74 },
    { clip: 5, from: 74, to: 85 },
    { clip: 1, from: 85, to: 96 },
    { clip: 6, from: 96, to: 116 },
  ]);

  const pieces = () => readdirSync(join(app.folders.userData, 'documentary-build-v1/pictures'));
  // Counted before both the repeated and the changed request: the first may add nothing, and a
  // shorter second range may add one picture. The other pictures have to be used again.
  const before = pieces().length;
  expect(await buildRound(documentary)).toMatchObject({ path: made.path, cached: true });
  documentary.plan.clips[0] = said(speakers[0] ?? '', [0, 0.81], [1.4, 1.8]);
  const changed = await buildRound(documentary);
  expect(pieces()).toHaveLength(before + 1);
  // A speech whose file is gone does not fail the round: its cut is still built, and the answer
  // says that the speeches and their sound are missing.
  const lost = await buildRound({ plan: { clips: [said('/gone.mp4', [0, 1])] } });
  expect(lost).toMatchObject({ documentary: null, soundUnavailable: true });
  expect(await readColourShots(lost.path)).toEqual([{ clip: 6, from: 0, to: 20 }]);
  // A round that lost its speeches must not share a file with one that never had any, or the one
  // would be answered with the other.
  expect(new Set([made.path, changed.path, lost.path, (await buildRound(null)).path]).size).toBe(4);
});

/**
 * Answers the fields that take the place of the valid request's own, so that each case below is
 * wrong in one respect.
 */
type Change = (request: ReturnType<typeof spoken>) => Partial<ReturnType<typeof spoken>>;

const shotOf = (more: Partial<CoverShot>) => ({ file: shots[0] ?? '', start: 0, dur: 1, ...more });

const arranged =
  (afterClip: number, more: Partial<CoverShot>): Change =>
  () => ({
    manualSelection: { breaths: [{ afterClip, shots: [shotOf(more)] }], overlays: [] },
  });

const chosen =
  (breath: object, overlay: object): Change =>
  ({ selection }) => ({
    selection: {
      breaths: selection?.breaths.map((one) => ({ ...one, ...breath })) ?? [],
      overlays: selection?.overlays.map((one) => ({ ...one, ...overlay })) ?? [],
    },
  });

const planned =
  (more: Partial<DocumentaryPlan>): Change =>
  ({ plan }) => ({
    plan: { ...plan, ...more },
  });

// Two speeches allow a breath after clip 0 but not after clip 1, the last. Candidate 9 does not
// exist, and candidate 0 is already seen between the speeches. An overlay may not start with its
// speech, and from 0.8 its 0.45 seconds would end at 1.25, behind a speech of 1.2. The last case
// has a valid place, before the first speech: there a shot of one second from 1.05 runs over the
// end of a clip of two.
test.each<[string, Change]>([
  ['Invalid documentary music or clips', planned({ music: 'calm.mp3' })],
  ['Invalid source range', planned({ clips: [said('/a.mp4', [2, 1])] })],
  ['Interview coverage requires verified rescue evidence', planned({ types: ['Interviews'] })],
  ['Documentary transitions are not ready', () => ({ selection: undefined })],
  ['Invalid transition', chosen({ afterClip: 1 }, {})],
  ['Invalid transition', chosen({ shots: [] }, {})],
  ['Invalid transition shot', chosen({ shots: Array(3).fill({ candidate: 9, duration: 1 }) }, {})],
  ['Invalid speech coverage', chosen({}, { candidate: 0 })],
  ['Invalid speech coverage', chosen({}, { offset: 0 })],
  ['Invalid speech coverage', chosen({}, { offset: 0.8 })],
  ['Invalid documentary breath', arranged(2, {})],
  ['Invalid documentary shot', arranged(1, { speed: 2 })],
  ['Outside shot range', arranged(-1, { start: 1.05 })],
])('%s', async (message, change) => {
  const request = spoken();
  const format = { canvas: { width: 64, height: 36 }, fps: 25, folder, report: () => {} };
  const build = buildDocumentary({ ...request, ...change(request) }, format);
  await expect(build).rejects.toThrow(message);
});

test('a last word that is said behind the last picture is heard under that', async () => {
  // The copied picture ends after 2 seconds while the tone goes on to 2.1, so the second range
  // lies wholly behind the picture.
  const sound = ['-i', shots[0] ?? '', ...tone(2.1), '-c:v', 'copy'];
  const file = await makeMedia(folder, 'last word.mp4', ...sound);
  const plan = { clips: [said(file, [1.5, 1.74], [2.02, 2.1])] };
  const made = await buildRound({ plan });
  // Ranges of 0.24 and 0.08 seconds are 6 and 2 frames, and the same colour has to fill all 8.
  expect(made).toMatchObject({ soundUnavailable: false, documentary: { duration: 0.32 } });
  expect((await readColourShots(made.path))[0]).toEqual({ clip: 2, from: 0, to: 8 });
});

test('the service sees three moments of every shot that may go between the speeches', async () => {
  const { plan, candidates = [] } = spoken();
  // Goes round the five candidates until there are eleven, one more than the first sheet holds.
  const many = Array.from({ length: 11 }, (_, index) => candidates[index % 5]).flatMap(
    (candidate) => candidate ?? [],
  );
  const sent = { plan, candidates: many, fps: 25, progressId: 'p' };
  const caller = testCaller();
  const made = await callerOf(app, documentaryChannels, caller)('documentary-broll-prepare', sent);
  // The lengths are those of whole frames: 36 and 30 of them at 25 a second.
  expect(made.clips.map(({ source, duration }) => [source, duration])).toEqual([
    [0, 1.44],
    [1, 1.2],
  ]);
  const sheets = made.images.map((image, index) => {
    const file = join(folder, `sheet-${index}.jpg`);
    writeFileSync(file, image, 'base64');
    return file;
  });
  const sizes = sheets.map((file) => probeMedia(file, ['-show_entries', 'stream=width,height']));
  // A shot takes a row 180 high with its three moments side by side. Ten rows fill the first
  // sheet, and the eleventh shot has the second to itself.
  expect((await Promise.all(sizes)).map(({ streams }) => streams[0])).toEqual([
    { width: 960, height: 1800 },
    { width: 960, height: 180 },
  ]);
  expect(caller.pushed.at(-1)?.[1]).toMatchObject({ scope: 'preparation', fraction: 1 });
});

test('paper that a phone filmed is white where the service sees it', async () => {
  // FFmpeg's name for the HLG curve. Shown without conversion, white paper in HLG would come out
  // grey.
  const file = await filmPaper(folder, 'arib-std-b67');
  const sent = {
    plan: spoken().plan,
    candidates: [{ file, start: 0, dur: 0.9, speed: 1 }],
    fps: 25,
  };
  const { images } = await callerOf(app, documentaryChannels)('documentary-broll-prepare', sent);
  const sheet = join(folder, 'paper.jpg');
  writeFileSync(sheet, images[0] ?? '', 'base64');
  expect(Math.min(...(await readGreys(sheet)))).toBeGreaterThan(240);
});

test('speeches can go before a film that is there already', async () => {
  const clips = [said(speakers[0] ?? '', [0, 0.4])];
  const highlights = speakers[1] ?? '';
  const sent = { plan: { clips, music: song }, highlights };
  const made = await callerOf(app, documentaryChannels)('documentary-build', sent);
  // The speech takes 10 frames, and the 3 seconds of the film that was there already follow with
  // 75.
  expect(await readColourShots(made.path)).toEqual([
    { clip: 0, from: 0, to: 10 },
    { clip: 1, from: 10, to: 85 },
  ]);
  expect(made.documentary).toMatchObject({ duration: 0.4, highlightsPath: highlights });
});

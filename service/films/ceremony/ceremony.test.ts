/*
 * Checks the ceremony film from end to end, on recordings whose speech, colours and times are
 * known beforehand. Each camera films a single colour and hears a stretch of the same speech, so
 * the finished film tells frame by frame which camera is seen, and its sound tells where in the
 * speech it begins. The recordings are made once and shared by the tests that go through the
 * house; two others call the placing of cameras and the planning of the cut directly, with times
 * that can be worked out by hand.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { runFFmpeg } from '../../../backend/tools/run-ffmpeg.ts';
import { soundEnvelope } from '../../../backend/tools/sound-envelope.ts';
import type { MulticamCutList, MulticamSyncMap } from '../../../common/films/multicam-cut.ts';
import { alignRecorders } from '../../../common/sound/align-recorders.ts';
import { ENVELOPE_RATE } from '../../../common/sound/envelope.ts';
import { createReference } from '../../../common/sound/sync-reference.ts';
import { heardFar, record, speechLoudness } from '../../../tests/support/speech.ts';
import { generateFilm, openTestHouse, type TestHouse } from '../../test-client.ts';
import { placeCameras } from './place-cameras.ts';
import { type PlacedCamera, planCut } from './plan-cut.ts';

const SAID = speechLoudness(60, 41);
const [A, B, C, RECORDER] = [
  ...[
    'zaze-c1-f1-C0001.mp4',
    'zaze-c2-f1-C0001.mp4',
    'zaze-c2-f2-C0002.mp4',
    'zaze-recorder-R.wav',
  ],
] as [string, string, string, string];

let house: TestHouse;
let token: string;
let uploads: string[];
beforeAll(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  house = await openTestHouse();
  token = await house.signIn('ada@example.com');
  // A film's `from` is also its place on the recorder's clock, as the recorder holds SAID from its
  // beginning: A runs from 5 to 50 and B from 12 to 42.
  const film = (name: string, colour: string, from: number, seconds: number, words = SAID) => {
    const picture = `color=${colour}:size=64x36:rate=25`;
    const sound = heardFar(words, { from, seconds });
    return record(house.dataFolder, name, sound, '-f', 'lavfi', '-i', picture);
  };
  // A has to stay first, since the test of the short recorder uploads only the first of these. C
  // hears other words than the rest, so it has no place on their clock.
  uploads = [
    await film(A, 'red', 5, 45),
    await addRoom(await film(`dry-${B}`, 'lime', 12, 30)),
    await film(C, 'blue', 0, 15, speechLoudness(20, 42)),
    await record(house.dataFolder, RECORDER, SAID),
  ];
});
afterAll(() => house.end());

const CAMERAS = [
  { id: '1', name: 'Main', role: 'primary', files: [A] },
  { id: '2', name: 'Wide', role: 'wide', files: [B, C] },
];

/** Hertz of what only the wide camera hears. */
const ROOM = 1500;

/**
 * Lays a steady tone under the film's sound and keeps its picture as it is. The result takes the
 * name B, which is why the film without the tone is recorded under another one.
 */
const addRoom = async (film: string): Promise<string> => {
  const target = join(house.dataFolder, B);
  // The sine has no end of its own, so the mix must stop with its first input. Without normalize=0
  // the speech would become quieter as well.
  const mix = '[1]volume=0.3[room];[0:a][room]amix=normalize=0:duration=first[a]';
  await runFFmpeg({
    inputs: [{ file: film }, { lavfi: `sine=${ROOM}:sample_rate=8000` }],
    output: ['-filter_complex', mix, '-map', '0:v', '-map', '[a]', '-c:v', 'copy', target],
  });
  return target;
};

/**
 * Measures one frequency by summing the samples against a cosine and a sine of it; taking both
 * makes the phase irrelevant. The sum grows with the length of the sound, so only values from the
 * same film can be compared.
 */
const loudnessAt = async (film: string, hertz: number): Promise<number> => {
  const output = ['-vn', '-ac', '1', '-ar', '8000', '-f', 's16le', '-'];
  const { output: sound } = await runFFmpeg({ inputs: [{ file: film }], output });
  let [cosine, sine] = [0, 0];
  for (let at = 0; 2 * at + 1 < sound.length; at++) {
    const angle = (2 * Math.PI * hertz * at) / 8000;
    cosine += sound.readInt16LE(2 * at) * Math.cos(angle);
    sine += sound.readInt16LE(2 * at) * Math.sin(angle);
  }
  return Math.hypot(cosine, sine);
};

const read = async <T>(url: string): Promise<T> => (await fetch(url)).json() as Promise<T>;

// Both films begin 5 seconds into the speech. On the recorder's clock A starts at 5, which becomes
// t0; without a recorder A is the clock itself and starts at 0, but what it hears there is already
// the fifth second.
test.each([
  {
    name: 'its recorder, over the tone of the room',
    sound: { zazeAudio: RECORDER, zazeAmbience: [B] },
    begins: 5,
    hasRoom: true,
  },
  {
    name: 'its main camera',
    sound: { zazeAudio: null, zazeCameraAudio: [A] },
    begins: 5,
    hasRoom: false,
  },
])('a ceremony changes between the cameras that ran, on the sound of $name', async (wish) => {
  const settings = { mode: 'zaze', zazeKind: 'ceremony', zazeCameras: CAMERAS, ...wish.sound };
  const done = await generateFilm(house, token, uploads, settings);
  // The lists must be equally long to match, so this also shows that no other range is to be
  // reviewed.
  expect(done).toMatchObject({
    status: 'done',
    reviewRanges: [{ start: 0, reason: expect.stringContaining('Footage of Wide is left out') }],
  });
  const edl = await read<MulticamCutList>(done.edlUrl);
  const sync = await read<MulticamSyncMap>(done.syncUrl);
  expect(sync.syncRejected).toEqual({ [C]: true });
  expect(new Set(edl.map(({ src }) => src))).toEqual(new Set([A, B]));

  const { t0 = 0, offsets = {}, fps = 0 } = sync;
  let position = 0;
  const planned: string[] = [];
  for (const { src, dur, in: start } of edl) {
    expect(dur).toBeGreaterThanOrEqual(4);
    // A shot must begin where its camera was at that moment of the clock. With t0 at 5 and B at
    // 12, a shot of B that comes 10 seconds into the film starts at 5 + 10 - 12 = 3 seconds of B.
    expect(Math.abs(t0 + position - (offsets[src] ?? 0) - start)).toBeLessThan(0.02);
    position += dur;
    planned.push(...Array<string>(Math.round(dur * fps)).fill(src === A ? 'red' : 'lime'));
  }
  const film = join(house.dataFolder, 'film.mp4');
  await writeFile(film, Buffer.from(await (await fetch(done.resultUrl)).arrayBuffer()));
  // Each frame shrinks to one pixel of three bytes, so frame n has its red at 3n and its green at
  // 3n + 1.
  const { output } = await runFFmpeg({
    inputs: [{ file: film }],
    output: ['-an', '-vf', 'scale=1:1,format=rgb24', '-f', 'rawvideo', '-'],
  });
  const seen = planned.map((_, frame) =>
    (output[3 * frame] ?? 0) > (output[3 * frame + 1] ?? 0) ? 'red' : 'lime',
  );
  // A frame lost or gained by rounding at any cut would show here.
  expect(output.length / 3).toBe(planned.length);
  expect(seen).toEqual(planned);
  const { offset } = alignRecorders(await soundEnvelope(film), [createReference(SAID)]);
  expect(Math.abs(offset - wish.begins)).toBeLessThan(0.04);
  // The tone is measured against a frequency 50 hertz beside it, because speech has some strength
  // at both and a fixed limit would depend on the film's length.
  const [room, beside] = [await loudnessAt(film, ROOM), await loudnessAt(film, ROOM + 50)];
  expect(room > 5 * beside).toBe(wish.hasRoom);
});

test('the sound of a camera that stopped and began again is heard from its first file on', async () => {
  // The first file ends at 26 and the second begins at 32, so they share no sound; the wide
  // camera, from 5 to 55, overlaps both.
  const film = (name: string, from: number, seconds: number) =>
    record(house.dataFolder, name, heardFar(SAID, { from, seconds }));
  const [first, second, wide] = await Promise.all([
    film('first.wav', 2, 24),
    film('second.wav', 32, 24),
    film('wide.wav', 5, 50),
  ]);
  // The later file comes first in both lists, so the clock has to be moved back to the file that
  // really began first.
  const wish = {
    cameras: [
      { name: 'Main', isMain: true, files: [second, first] },
      { name: 'Wide', isMain: false, files: [wide] },
    ],
    ...{ recorder: null, cameraAudio: [second, first], ambience: [] },
    ...{ isParty: false, isCeremony: true },
  };
  const { signal } = new AbortController();
  const { map, loudness } = await placeCameras(
    wish,
    (path) => path,
    () => {},
    signal,
  );
  expect(map.offsets[first]).toBeCloseTo(0, 1);
  expect(map.offsets[second]).toBeCloseTo(30, 1);
  // The second file starts at 30 on the clock and lasts 24 seconds, which makes 54 with the silent
  // gap between the two.
  expect(loudness.length / ENVELOPE_RATE).toBeCloseTo(54, 0);
});

test('a chapter beside the ceremony says that its recorder ended before its cameras', async () => {
  // Half of the speech is 30 seconds, while A runs until 50: the 20 seconds without sound are
  // enough for a warning.
  const short = await record(
    house.dataFolder,
    'zaze-recorder-S.wav',
    SAID.slice(0, SAID.length / 2),
  );
  // The wide camera's files are not uploaded, so it drops out of the wish and adds no warning of
  // its own. The chapter's id is what makes this no ceremony, although its kind says so.
  const done = await generateFilm(house, token, [...uploads.slice(0, 1), short], {
    ...{
      mode: 'zaze',
      zazeKind: 'ceremony',
      zazeCameras: CAMERAS,
      zazeAudio: 'zaze-recorder-S.wav',
    },
    fullMovieChapter: { id: 'party', name: 'Party', parentProjectId: 'zaze_1' },
  });
  expect(done.reviewRanges).toMatchObject([
    { reason: expect.stringContaining('before the main camera, and the film ends with it') },
  ]);
});

test('cameras of another hour are refused in words', async () => {
  const cameras = [{ role: 'primary', files: [C] }];
  const settings = { mode: 'zaze', zazeCameras: cameras, zazeAudio: RECORDER };
  const done = await generateFilm(house, token, uploads, settings);
  expect(done.errorMessage).toContain('No camera could be matched');
});

// Nobody films from 120 to 130 on the clock. As the cut begins at 10, that gap is reported at 110
// to 120 of the film.
test('no camera is seen while it did not run, and what nobody filmed is to be reviewed', () => {
  const file = (name: string, start: number, end: number) => ({
    ...{ file: name, start, end, scale: 1, isUnsure: name === 'unsure' },
  });
  const cameras: PlacedCamera[] = [
    { isMain: true, files: [file('main', 10, 100), file('main2', 130, 300)] },
    { isMain: false, files: [file('side', 40, 120)] },
    { isMain: false, files: [file('unsure', 200, 260)] },
  ];
  const { t0, segments, reviewRanges } = planCut({
    ...{ cameras, fps: 25, loudness: speechLoudness(280, 5) },
  });
  expect(t0).toBe(10);
  const files = cameras.flatMap((camera) => camera.files);
  let time = t0;
  for (const [index, { src, dur, black, ...segment }] of segments.entries()) {
    const shown = files.find((one) => one.file === src);
    if (black) expect([time, time + dur]).toEqual([120, 130]);
    else {
      expect(segment.in).toBeCloseTo(time - (shown?.start ?? 0), 6);
      expect(time + dur).toBeLessThanOrEqual((shown?.end ?? 0) + 1e-6);
      // Two shots in a row from one file would be no cut at all; the plan has to join them into
      // one.
      expect(segments[index + 1]?.src).not.toBe(src);
    }
    time += dur;
  }
  // The main camera runs until 300, but the sound ends at 280 and the film with it.
  expect(time).toBeCloseTo(280, 1);
  expect(reviewRanges.filter(({ severity }) => severity === 'error')).toMatchObject([
    { start: 110, end: 120 },
  ]);
  expect(reviewRanges.some(({ severity }) => severity === 'warning')).toBe(true);
});

/*
 * Runs whole film jobs through a test server and reads the finished films back. The clips carry a
 * number in each picture, so a test can tell exactly which source frame is shown where. One test
 * compares the small film with the one made at full size from the originals, one checks rotation
 * and marked moments, and the last checks the messages of refused films. All share one folder,
 * server and sign-in, and the refusals use U.mp4 and song.wav as the test before them left them,
 * so the order of the tests matters.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { encodeProxy } from '../../../backend/cloud/proxy-encoder.ts';
import { hdFilmChannels } from '../../../backend/renders/hd-films.ts';
import { probeMedia } from '../../../backend/tools/probe-media.ts';
import { makeSong } from '../../../scripts/sample/song.ts';
import { callerOf, testApplication } from '../../../tests/support/application.ts';
import { makeNumberedClip, readNumbers } from '../../../tests/support/clips.ts';
import { generateFilm, openTestHouse, type TestHouse } from '../../test-client.ts';

const app = testApplication();
const folder = app.folders.application;
let house: TestHouse;
let token: string;
beforeAll(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  house = await openTestHouse();
  token = await house.signIn('ada@example.com');
});
afterAll(async () => {
  await house.end();
  app.remove();
});

const call = async (method: string, path: string, body?: unknown) =>
  (await house.call(method, path, body, token)).data;

const generate = (uploads: string[], settings: object) =>
  generateFilm(house, token, uploads, settings);

/**
 * Each download overwrites the one before, so a film has to be read before the next is fetched.
 */
const download = async (url: string): Promise<string> => {
  const film = join(folder, 'small.mp4');
  await writeFile(film, Buffer.from(await (await fetch(url)).arrayBuffer()));
  return film;
};

/**
 * One rate equals the film's 25, one is its double, and two do not divide evenly, where rounding
 * could move a cut by a frame.
 */
const RATES = { 'A.mp4': 25, 'B.mp4': 50, 'C.mp4': 30_000 / 1001, 'D.mp4': 24 };

test('the film at full size has the cuts of the small one to the frame, as both lists say', async () => {
  const clips = await Promise.all(
    Object.entries(RATES).map(([name, fps]) =>
      makeNumberedClip(folder, name, { fps, frames: Math.round(7 * fps), bFrames: 2 }),
    ),
  );
  await mkdir(join(folder, 'copies'));
  const copies = await Promise.all(
    clips.map(async (source) => {
      // The copy keeps its file name, since sections and the render plan know clips by name alone.
      const target = join(folder, 'copies', basename(source));
      await encodeProxy({ source, target, seconds: 7 });
      return target;
    }),
  );
  const songs = [
    await makeSong(folder, 'first.wav', { bpm: 124, seconds: 6 }),
    await makeSong(folder, 'second.wav', { bpm: 142, seconds: 5, key: 5 }),
  ];
  const done = await generate([...copies, ...songs], {
    ...{ songFilename: 'first.wav', song2Filename: 'second.wav', crossfadeDuration: 1 },
    ...{ song2TrimStart: 1, song2TrimEnd: 4, sectionOrder: ['preparation', 'reception', 'party'] },
    sectionClips: { preparation: ['A.mp4', 'B.mp4'], reception: [], party: ['C.mp4', 'D.mp4'] },
    sectionMeta: { preparation: { pct: 60 }, party: { pct: 40 } },
  });
  expect(done.errorMessage).toBeNull();

  const outPath = join(folder, 'full.mp4');
  // The plan was made with the small copies; here its names lead to the originals instead.
  const request = {
    spec: await call('GET', done.renderSpecUrl),
    clipMap: Object.fromEntries(clips.map((path) => [basename(path), path])),
    ...{ song1Path: songs[0], song2Path: songs[1], outPath },
  };
  expect(await callerOf(app, hdFilmChannels)('render-from-spec', request)).toMatchObject({
    ok: true,
  });
  // The film lasts 6 + 3 - 1 = 8 seconds, which at 25 frames a second are 200 frames.
  const { streams } = await probeMedia(outPath, ['-show_streams']);
  // Two songs of 6 and 3 seconds, one of them shared.
  expect(streams[0]).toMatchObject({ width: 1920, height: 1080, nb_frames: '200' });

  const small = await download(done.resultUrl);
  const full = await readNumbers(outPath);
  expect(full).toEqual(await readNumbers(small));
  let frame = 0;
  const rows = await call('GET', done.selectedClipsUrl);
  for (const { file, start_in_file, duration } of rows) {
    const fps = RATES[file as keyof typeof RATES];
    const shown = full.slice(frame, frame + Math.round(duration * 25));
    // The listed second leads back to the exact source frame: frame 101 at 50 a second is listed
    // as 2.02, and 2.02 * 50 is 101 again.
    expect(shown[0]).toBe(Math.round(start_in_file * fps));
    // Editors count in the film's frames: no timeline could name a picture between two of them.
    if (fps % 25 === 0) expect(start_in_file * 25).toBeCloseTo(Math.round(start_in_file * 25), 2);
    // The last picture begins one film frame, 0.04 s, before the cut ends. A precision of -0.5
    // allows a difference of about 1.58 source frames, as rates other than 25 do not meet the
    // film's frames exactly.
    expect(shown.at(-1)).toBeCloseTo((start_in_file + duration - 0.04) * fps, -0.5);
    frame += shown.length;
  }
  // After the last cut there is only black, which reads as 0.
  expect(full.slice(frame)).toEqual(full.slice(frame).map(() => 0));
  // The reception has no clips and so no rows, but it keeps its place 1: the party is still 2.
  expect(new Set(rows.map((row: { section_idx: number }) => row.section_idx))).toEqual(
    new Set([0, 2]),
  );
});

test('a clip filmed upright stands, and shows the moments that were marked in it', async () => {
  const clip = await makeNumberedClip(folder, 'U.mp4', { frames: 600 });
  const song = await makeSong(folder, 'song.wav', { bpm: 124, seconds: 8 });
  const done = await generate([clip, song], {
    ...{ songFilename: 'song.wav', sectionOrder: ['party'], sectionClips: { party: ['U.mp4'] } },
    ...{ rotTags: { 'U.mp4': 90 }, momentPicks: { 'U.mp4': [4, 17] } },
  });
  // Turned back again, without the black at its sides.
  const numbers = await readNumbers(
    await download(done.resultUrl),
    'crop=2*round(ih*9/32):ih,transpose=2',
  );
  // At 25 frames a second the marks at 4 and 17 s are frames 100 and 425. The crop keeps the
  // upright 9:16 middle, 270 of 854 pixels at a height of 480, and transpose=2 undoes the
  // clockwise quarter turn.
  expect(numbers).toEqual(expect.arrayContaining([100, 425]));
});

// Each row's settings are spread last, over a set that is otherwise complete, so a row names only
// what differs.
test.each<[string, string[], object]>([
  ['This film has no song.', ['U.mp4'], {}],
  ['song.wav could not be read.', ['U.mp4', 'broken/song.wav'], {}],
  ['may last 20 minutes at most', ['U.mp4', 'song.wav'], { song1StartTime: 1e12 }],
  ['No clips are in the sections', ['U.mp4', 'song.wav'], { sectionClips: { party: ['X.mp4'] } }],
  ['The clips in Dancing could not be read.', ['broken/U.mp4', 'song.wav'], {}],
])('a film is refused: %s', async (message, uploads, settings) => {
  // This runs again for every row, and without the recursive option it would fail once the folder
  // exists.
  await mkdir(join(folder, 'broken'), { recursive: true });
  for (const name of ['U.mp4', 'song.wav']) await writeFile(join(folder, 'broken', name), 'broken');
  const { status, errorMessage } = await generate(
    uploads.map((name) => join(folder, name)),
    {
      ...{ songFilename: 'song.wav', sectionOrder: ['party'] },
      ...{ sectionClips: { party: ['U.mp4'] }, sectionMeta: { party: { customName: 'Dancing' } } },
      ...settings,
    },
  );
  expect(status).toBe('error');
  expect(errorMessage).toContain(message);
});

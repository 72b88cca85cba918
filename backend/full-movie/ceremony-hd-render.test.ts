/*
 * Renders real ceremony films from made-up cameras and a recorder, then measures the pictures and
 * sound that come out. Each camera's grey tells its own second and its blue tells which camera it
 * is, while all of them hear the same speech from different moments. The render tests share these
 * files, one page and one application, and run one after another because a second render would be
 * refused. The last tests check the planning of sound and the finding of files without rendering.
 */
import { copyFileSync, existsSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { SOURCES_AWAY } from '../../common/bridge/renders.ts';
import type { MulticamSyncMap } from '../../common/films/multicam-cut.ts';
import type { AskedFile } from '../../common/media/source.ts';
import { alignRecorders } from '../../common/sound/align-recorders.ts';
import { createReference } from '../../common/sound/sync-reference.ts';
import type { ShellWindow } from '../../shell/types.ts';
import { callerOf, testApplication, testCaller } from '../../tests/support/application.ts';
import { makeNumberedClip, readNumbers } from '../../tests/support/clips.ts';
import { heardFar, record, speechLoudness } from '../../tests/support/speech.ts';
import { isFilmThere } from '../deliveries/written-films.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';
import { soundEnvelope } from '../tools/sound-envelope.ts';
import { ceremonyHdRenderChannels } from './ceremony-hd-render.ts';
import { mainSound, recorderSpans } from './ceremony-sound.ts';
import { findCutFiles } from './cut-files.ts';
import { localSourcePath } from './multicam-sources.ts';

const page = testCaller();
const nextPage = testCaller(2);
/**
 * Messages go to this second page once the first is no longer alive.
 */
const app = testApplication({ mainWindow: () => ({ page: nextPage.page }) as ShellWindow });
afterAll(app.remove);
const call = callerOf(app, ceremonyHdRenderChannels, page);
const folder = app.folders.application;
const SAID = speechLoudness(40, 31);

/**
 * Filled in `beforeAll`, so tables of tests, which are built earlier, cannot use these paths.
 */
let localFiles: string[];
beforeAll(async () => {
  // Its grey tells the second, up to 25.
  const camera = (name: string, from: number, colour: string, size: string) => {
    // Second 6 gets a light of 16 + 8 * 6 = 64. A blue of 128 is neutral, and 160 marks the other
    // camera.
    const grey = `color=black:size=${size}:rate=25,geq=lum='16+8*floor(T)':cb=${colour}:cr=128`;
    // Each camera starts to hear the speech at second `from`, which is its offset in `sync`: 4 for
    // `a.mp4` and 8 for `b.mp4`.
    const loudness = heardFar(SAID, { from, seconds: 25 });
    return record(folder, name, loudness, '-f', 'lavfi', '-i', grey);
  };
  localFiles = [
    await camera('a.mp4', 4, '128', '64x36'),
    await camera('b.mp4', 8, '160', '36x64'),
    await record(folder, 'r.wav', SAID),
  ];
});

interface Refused {
  without?: string;
  localFiles?: string[];
  edl?: unknown;
  sync?: unknown;
}

const delivered = () => {
  const films = join(app.folders.downloads, 'Tovix — ceremony');
  return existsSync(films) ? readdirSync(films) : [];
};

const A = 'zaze-c1-f1-a.mp4';
const B = 'zaze-c2-f1-b.mp4';
/**
 * A camera's second plus its offset is the recorder's second. The cut begins at 6.01 in A, thus at
 * 10.01 of the recorder, which agrees with `t0`.
 */
const sync: MulticamSyncMap = {
  ...{ fps: 25, recorder: 'zaze-recorder-r.wav', t0: 10, offsets: { [A]: 4, [B]: 8 } },
  durations: { [A]: 25, [B]: 25 },
};
/**
 * The lengths add up to 14 seconds, or 350 frames, though most do not end on a frame of 0.04
 * seconds. The black second still takes its time, so the last piece goes on at 14.08 + 4 = 18.08
 * of the recorder.
 */
const edl = [
  { src: A, in: 6.01, dur: 3.03 },
  { src: B, in: 5.05, dur: 4.03, straighten: 90 },
  { src: '', in: 0, dur: 1, black: true },
  { src: A, in: 14.08, dur: 5.94 },
];

/** Of each frame its middle: how light and how blue. */
const look = async (film: string): Promise<[light: number, blue: number][]> => {
  // The 8 by 8 square around 960,540 is the middle of a picture of 1920 by 1080. Scaled to one
  // pixel without colour subsampling, each frame gives three bytes: light, blue and red.
  const filters = 'crop=8:8:956:536,scale=1:1,format=yuv444p';
  const { output } = await runFFmpeg({
    inputs: [{ file: film }],
    output: ['-an', '-vf', filters, '-f', 'rawvideo', '-'],
  });
  return Array.from({ length: output.length / 3 }, (_, frame) => [
    ...([output[3 * frame] as number, output[3 * frame + 1] as number] as const),
  ]);
};

test('a cut shows the right camera at the right time, on the sound of the recorder', async () => {
  const made = await call('zaze-render-hd', { edl, sync, localFiles, jobId: 'job_1' });
  if (!('outPath' in made)) throw new Error(JSON.stringify(made));
  const frames = await look(made.outPath);
  expect(frames).toHaveLength(350);
  // Turns the colours back into a second and a camera; 144 lies halfway between the two blues. At
  // 3.12 B is at 5.05 + 0.09, so second 5 is seen, and black reads as second 0 of `a`.
  const seen = (at: number) => {
    const [light, blue] = frames[Math.round(at * 25)] as [number, number];
    return [Math.round((light - 16) / 8), blue > 144 ? 'b' : 'a'];
  };
  // Around each cut, and where a camera's own second changes.
  expect([0, 0.96, 1.1, 3, 3.12, 7, 7.5, 8.12, 13.9].map(seen)).toEqual([
    ...[
      [6, 'a'],
      [6, 'a'],
      [7, 'a'],
      [9, 'a'],
      [5, 'b'],
      [9, 'b'],
      [0, 'a'],
      [14, 'a'],
      [19, 'a'],
    ],
  ]);
  const heard = await soundEnvelope(made.outPath);
  // At its beginning and at its end.
  for (const from of [0, 5]) {
    // The envelope has 100 values a second. The two stretches of nine seconds, from 0 and from 5,
    // reach to the end of the film and should lie at 10 and 15 in the speech.
    const words = heard.slice(from * 100, (from + 9) * 100);
    const { offset } = alignRecorders(words, [createReference(SAID)]);
    expect(Math.abs(offset - from - 10)).toBeLessThan(0.02);
  }
  const isFilmOf = (jobId: string) =>
    isFilmThere(app.folders, { path: made.outPath, madeFor: [jobId] });
  expect([await isFilmOf('job_1'), await isFilmOf('job_2')]).toEqual([true, false]);
  // Of other files it is another film; one that is away tells nothing.
  const isOf = (sources: AskedFile[]) =>
    isFilmThere(app.folders, { path: made.outPath, madeFor: ['job_1'], sources });
  const [a = '', b = '', r = ''] = localFiles;
  expect(await Promise.all([isOf([a, b, r]), isOf([a, '/gone.mp4', r]), isOf([b, b, r])])).toEqual([
    ...[true, true, false],
  ]);
  // It stays theirs while another wedding's file lies there, and is another's where that was taken for it.
  const { size: bytes } = statSync(a);
  // The size that is asked for decides. With the size of `a` the film is still theirs although `b`
  // lies at that path; one byte more makes it another film, whether a file is there or not.
  const own = [{ path: b, bytes }, b, r];
  const others = [{ path: a, bytes: bytes + 1 }, b, r];
  const away = [{ path: '/gone.mp4', bytes: bytes + 1 }, b, r];
  expect(await Promise.all([own, others, away].map(isOf))).toEqual([true, false, false]);
  expect(page.pushed.at(-1)).toEqual([
    ...['zaze-hd-progress', { jobId: 'job_1', phase: 'done', pct: 100, outPath: made.outPath }],
  ]);
});

test('a cut that asks for a frame more than its camera has begins one earlier, as on its timeline', async () => {
  const camera = await makeNumberedClip(folder, 'numbered.mp4', { frames: 50 });
  const request = {
    edl: [{ src: 'zaze-c1-f1-numbered.mp4', in: 1.64, dur: 0.4 }],
    ...{ sync, localFiles: [camera, localFiles[2] ?? ''], label: 'Last' },
  };
  const made = await call('zaze-render-hd', request);
  if (!('outPath' in made)) throw new Error(JSON.stringify(made));
  // At 25 frames a second 1.64 is frame 41, and ten frames from there would need frame 50. The
  // clip ends at 49, so frames 40 to 49 are shown.
  const numbers = Array.from({ length: 10 }, (_, frame) => 40 + frame);
  expect(await readNumbers(made.outPath)).toEqual(numbers);
});

test('without a recorder the chosen camera is heard, whichever is seen, over the tone of the room', async () => {
  // Both rounds follow one another in the recorder's time: 6 + 4 = 10 and 8 + 8 = 16.
  const rounds = [
    { src: A, in: 6, dur: 6, recIn: 10 },
    { src: B, in: 8, dur: 6, recIn: 16 },
  ];
  // Only B may be heard as the main sound, although A is seen first. A lends just the tone of the
  // room.
  const cameras = { ...sync, recorder: undefined, cameraAudio: [B], ambience: [A] };
  const made = await call('zaze-render-hd', { edl: rounds, sync: cameras, localFiles });
  if (!('outPath' in made)) throw new Error(JSON.stringify(made));
  const { offset } = alignRecorders(await soundEnvelope(made.outPath), [createReference(SAID)]);
  expect(Math.abs(offset - 10)).toBeLessThan(0.04);
});

// With only A in the cut, losing `a.mp4` leaves no source at all; losing B of two asks for the
// drive. Paths that are given but lead nowhere count as a drive that is away.
test.each([
  ['No local source files were found for this cut', { edl: edl.slice(0, 1), without: 'a.mp4' }],
  ['Connect the drive with the original files.', { without: 'b.mp4' }],
  ['Connect the drive with the original files.', { localFiles: ['/a.mp4', '/b.mp4', '/r.wav'] }],
  ['The recorder audio file was not found on this computer', { without: 'r.wav' }],
  ['The cut list of this ceremony cannot be read.', { sync: { ...sync, fps: '25,movie=/a.mp4' } }],
])('refuses with "%s", and makes nothing', async (error, { without, ...request }: Refused) => {
  const before = delivered();
  const left = localFiles.filter((file) => !without || !file.endsWith(without));
  // The row's own values come last, so that they replace the usual cut, sync or files.
  const reply = await call('zaze-render-hd', { edl, sync, localFiles: left, ...request });
  expect(reply).toEqual({ ok: false, error });
  // No job was named, so the message carries no `jobId`.
  expect(page.pushed.at(-1)?.[1]).toEqual({ phase: 'cancelled' });
  expect(delivered()).toEqual(before);
});

test('a recorder that goes away while the pictures are made is still asked for its sound', () => {
  const recorder = join(folder, 'leaves.wav');
  writeFileSync(recorder, '');
  const aliases = { [sync.recorder ?? '']: recorder };
  // The file is there during the search and gone when `fileOf` is asked, which must still give its
  // path and not the `r.wav` among the local files.
  const { fileOf } = findCutFiles({ edl, sync }, { localFiles, aliases });
  rmSync(recorder);
  expect(fileOf(sync.recorder)).toBe(recorder);
});

test('no film has the sound of a recorder that came to the place of its own while its pictures were made', async () => {
  const recorder = join(folder, 'replaced.wav');
  const [a = '', b = '', r = ''] = localFiles;
  copyFileSync(r, recorder);
  const aliases = { [A]: a, [B]: b, [sync.recorder ?? '']: recorder };
  const render = call('zaze-render-hd', { edl, sync, localFiles: [a, b, recorder], aliases });
  // Progress above 0 shows that the render is under way, so the recorder is replaced in its midst
  // and not before.
  await expect.poll(async () => (await call('zaze-hd-status')).pct).toBeGreaterThan(0);
  copyFileSync(a, recorder);
  expect(await render).toEqual({ ok: false, error: SOURCES_AWAY });
});

test('one film is rendered at a time, and a cancelled one leaves nothing, also after a reload', async () => {
  const before = delivered();
  // Left unawaited, so that the next request meets a running render.
  const render = call('zaze-render-hd', { edl, sync, localFiles, jobId: 'job_2' });
  expect(await call('zaze-render-hd', { edl, sync, localFiles })).toEqual({
    ...{ ok: false, error: 'A render is already running' },
  });
  await expect.poll(async () => (await call('zaze-hd-status')).pct).toBeGreaterThan(0);
  expect(await call('zaze-hd-status')).toMatchObject({ active: true, jobId: 'job_2' });
  // From here the page counts as reloaded, and the end must reach the main window's page instead.
  Object.assign(page.page, { alive: false });
  await call('zaze-render-hd-cancel');
  expect(await render).toEqual({ ok: false, code: 'cancelled' });
  expect(nextPage.pushed.at(-1)?.[1]).toEqual({ jobId: 'job_2', phase: 'cancelled' });
  expect(delivered()).toEqual(before);
  expect(existsSync(join(app.folders.userData, 'ceremony-hd'))).toBe(false);
});

test('sound goes on while the recorder does, and breaks between rounds', () => {
  const segment = (recIn: number, dur: number, round = 1) => ({ src: A, in: 0, dur, recIn, round });
  // 10 to 15 and 15 to 20 join into one span of ten seconds. The third starts after a gap; the
  // fourth follows without one but belongs to another round.
  const segments = [segment(10, 5), segment(15, 5), segment(30, 5), segment(35, 5, 2)];
  expect(recorderSpans(segments).map(({ start, dur }) => [start, dur])).toEqual([
    ...[
      [0, 10],
      [10, 5],
      [15, 5],
    ],
  ]);
});

test('while the camera that is heard stood still another one is', () => {
  // On the common clock `a1` lasts from 0 to 20, `a2` from 30 to 50 and `b` from 5 to 45. The gap
  // is filled from `b`, at 20 - 5 = 15 of its own seconds.
  const files = {
    offsets: { a1: 0, a2: 30, b: 5 },
    durations: { a1: 20, a2: 20, b: 40 },
    ...{ cameraAudio: ['a1', 'a2'], mains: ['a1', 'a2'], backups: ['b'] },
  };
  const segments = [{ src: 'a1', in: 0, dur: 50, recIn: 0 }];
  const heard = mainSound({ segments, sync: files, fileOf: (name = '') => name }, 50);
  expect(heard.map(({ file, start, end, srcIn }) => [file, start, end, srcIn])).toEqual([
    ['a1', 0, 20, 0],
    ['b', 20, 30, 15],
    ['a2', 30, 50, 0],
  ]);
});

test('files of one name on two cards are told apart by their names at the service', () => {
  const localFiles = ['/1/C0001.MP4', '/2/C0001.MP4', '/other/R.WAV'];
  // Only the first card's file has an alias. The other name must get the file that is left, not
  // the first with a matching ending.
  const aliases = { 'zaze-c1-f1-C0001.MP4': '/1/C0001.MP4' };
  const find = (name: string) => localSourcePath(name, { localFiles, aliases });
  expect(find('zaze-c1-f1-C0001.MP4')).toBe('/1/C0001.MP4');
  expect(find('zaze-c2-f1-C0001.MP4')).toBe('/2/C0001.MP4');
  expect(find('zaze-recorder-R.WAV')).toBe('/other/R.WAV');
  expect(find('zaze-c3-f1-gone.MP4')).toBeNull();
});

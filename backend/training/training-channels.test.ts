/*
 * Runs the training channels against a test application with real clips, a small local server and
 * a mocked viewer. The clips are made once before the tests and shared by them, and a base request
 * is varied for each case. Tests that render into the hidden folder remove their pair again,
 * because later ones expect that folder to hold no files.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { ShotFeedbackPairRequest } from '../../common/bridge/training.ts';
import { makeColourClips, readColourShots } from '../../scripts/sample/colour-clips.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { filmPaper, makeMedia, readGreys } from '../../tests/support/media.ts';
import { probeMedia } from '../tools/probe-media.ts';
import { folderName, safeTrainingName } from './folder-names.ts';
import { trainingChannels } from './training-channels.ts';

/**
 * The empty text means that the picture was opened; any other text is taken as a failure.
 */
const openPath = vi.fn(async (_path: string) => '');
const app = testApplication({ desktop: { ...testApplication().desktop, openPath } });
afterAll(app.remove);
const call = callerOf(app, trainingChannels);

let clips: string[];
beforeAll(async () => {
  const folder = app.folders.application;
  clips = await makeColourClips(folder, 2, { seconds: 3, fps: 50 });
  // The first clip is repacked with its streams copied, so that the pairs are also cut from a
  // camcorder's container.
  clips[0] = await makeMedia(folder, 'camcorder.mts', '-i', clips[0] as string, '-c', 'copy');
});

/**
 * The slash and colon in the project's name and the blank in the key have to be replaced in paths.
 * There is no section name, so the section's id names the folder.
 */
const pairOf = (changes: Partial<ShotFeedbackPairRequest> = {}): ShotFeedbackPairRequest => ({
  projectName: 'Dana / Omer: חתונה',
  boardIdentity: 'job_1',
  sectionId: 'party',
  feedbackKey: 'rank 7',
  keepLocalCopy: false,
  enabled: true,
  bad: { file: clips[0] as string, start: 0.5 },
  // This clip ends a second early, and holds its last picture.
  good: { file: clips[1] as string, start: 2 },
  ...changes,
});

const hidden = join(app.folders.userData, 'training_feedback');
const visible = join(app.folders.desktop, 'Tovix Training');
/**
 * Counts only names with an extension, because removing a pair leaves its empty folders behind.
 */
const filesIn = (folder: string) =>
  existsSync(folder)
    ? readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((name) =>
        /\.\w+$/.test(name),
      )
    : [];

test('a pair holds two seconds of each shot, until the mark is taken back', async () => {
  const saved = await call('save-shot-feedback-pair', pairOf());
  const root = join(hidden, 'Dana - Omer- חתונה/party');
  const pairId = expect.stringMatching(/^rank_7_[\da-f]{8}$/);
  expect(saved).toMatchObject({ ok: true, root, pairId });
  for (const [clip, kind] of ['Bad', 'Good'].entries()) {
    const file = join(root, kind, `${saved.pairId}.mp4`);
    // Two seconds at 25 pictures a second are 50 pictures of one colour. The good clip has only
    // the second from 2 to 3, and its last picture fills the other 25.
    expect(await readColourShots(file)).toEqual([{ clip, from: 0, to: 50 }]);
    const { streams } = await probeMedia(file, ['-show_streams']);
    expect(streams).toMatchObject([{ width: 1280, height: 720, avg_frame_rate: '25/1' }]);
  }
  // Both requests are sent before either is answered. They share an id, so the removal waits for
  // the render and then deletes what it wrote; run side by side, they could leave files behind.
  const again = [pairOf(), pairOf({ enabled: false })].map((pair) =>
    call('save-shot-feedback-pair', pair),
  );
  expect(await Promise.all(again)).toMatchObject([{ ok: true }, { ok: true, removed: true, root }]);
  expect(filesIn(hidden)).toEqual([]);
  expect(filesIn(visible)).toEqual([]);
});

test('paper that a phone filmed is white in a pair', async () => {
  // This is the transfer curve of HLG video, whose white comes out grey when it is read as
  // ordinary video.
  const file = await filmPaper(app.folders.application, 'arib-std-b67');
  const saved = await call('save-shot-feedback-pair', pairOf({ bad: { file, start: 0 } }));
  const film = join(hidden, 'Dana - Omer- חתונה/party/Bad', `${saved.pairId}.mp4`);
  // Even the darkest value has to be near white, so one grey spot fails the test.
  expect(Math.min(...(await readGreys(film)))).toBeGreaterThan(240);
  await call('save-shot-feedback-pair', pairOf({ enabled: false }));
});

test('copies on the desktop are for the maintainer, and for films without a service', async () => {
  // Either change is enough by itself to move the pair to the desktop.
  for (const change of [{ keepLocalCopy: true }, { boardIdentity: 'local' }]) {
    const saved = await call('save-shot-feedback-pair', pairOf(change));
    expect(saved).toMatchObject({ ok: true, root: expect.stringContaining(visible) });
    // The removal needs the same change, since the folder to delete from is worked out from the
    // request again.
    await call('save-shot-feedback-pair', pairOf({ ...change, enabled: false }));
  }
  expect(filesIn(hidden)).toEqual([]);
});

// In the first two cases the bad clip is rendered before the good one fails, so the empty folder
// shows that it was removed. The third is refused before anything is rendered.
test.each([
  ['Feedback source file not found', { good: { file: '/gone.mp4', start: 0 } }],
  ['Feedback clip render failed', { good: { file: import.meta.filename, start: 0 } }],
  ['No matching good/bad pair', { good: null }],
])('half a pair is none: %s', async (error, change) => {
  const failed = await call('save-shot-feedback-pair', pairOf(change));
  expect(failed).toMatchObject({ ok: false, error });
  expect(filesIn(hidden)).toEqual([]);
});

test('a shot from behind its clip’s end is no empty film', async () => {
  // The clip lasts three seconds, so a start at 60 leaves no picture to hold.
  const good = { file: clips[1] as string, start: 60 };
  const failed = await call('save-shot-feedback-pair', pairOf({ good }));
  expect(failed).toMatchObject({ ok: false, error: 'Feedback clip render failed' });
});

test.each([
  ['Dana: 1/2', 'Dana- 1-2'],
  ['Dana  &\tTom ', 'Dana & Tom'],
  ['   ', 'job'],
  ['..', 'job'],
  ['../..', '..-..'],
])('%j names the folder %s', (value, name) => {
  // Names of nothing but dots, and empty ones, are passed over, which is how "job" is reached
  // behind ".". In "../.." the slash turns into a hyphen first, so it is no longer dots alone and
  // stays.
  expect(folderName([value, '.', 'job'], 'Local project')).toBe(name);
  expect(safeTrainingName('', 'shot')).toBe('shot');
});

test('the backup is mirrored once, and what failed the next time', async () => {
  const broken = new Set(['/good']);
  const server = createServer(({ url = '' }, response) => {
    // The body is the path itself, so "/bad" has the four bytes that its pair states.
    response.writeHead(broken.has(url) ? 500 : 200).end(url);
  });
  await new Promise<void>((resolve) => server.listen(0, 'localhost', resolve));
  const address = `http://localhost:${(server.address() as AddressInfo).port}`;
  const pair = {
    projectName: '..',
    pairId: '../rank 7',
    badUrl: `${address}/bad`,
    badSize: 4,
    goodUrl: `${address}/good`,
  };
  // The second pair's clip is in neither count of the results below.
  const pairs = [pair, { pairId: 'far', badUrl: 'http://192.168.0.1/bad' }];
  const sync = () => call('sync-training-backup', { pairs });
  const root = join(visible, 'Cloud');
  try {
    expect(await sync()).toEqual({ ok: true, root, downloaded: 1, skipped: 0 });
    broken.clear();
    // The bad clip is there with its four bytes and is skipped; the good one, refused the first
    // time, now arrives.
    expect(await sync()).toEqual({ ok: true, root, downloaded: 1, skipped: 1 });
    const folder = join(root, 'Project/Unsorted');
    expect(filesIn(root)).toHaveLength(2);
    // "half" also has four bytes, so it passes for the bad clip: the size is compared, not the
    // content. The empty good file counts as not there and is fetched again.
    writeFileSync(join(folder, 'Bad/.._rank_7.mp4'), 'half');
    writeFileSync(join(folder, 'Good/.._rank_7.mp4'), '');
    expect(await sync()).toMatchObject({ downloaded: 1, skipped: 1 });
    // Of 2500 pairs the first 2000 are taken, and with two clips each, already there, 4000 are
    // skipped.
    const many = Array.from({ length: 2500 }, () => pair);
    expect(await call('sync-training-backup', { pairs: many })).toMatchObject({ skipped: 4000 });
  } finally {
    server.close();
  }
});

test('an attached picture opens from a file of its own, and nothing else does', async () => {
  const text = Buffer.from('picture').toString('base64');
  await call('open-correction-image', { data: `data:image/jpeg;base64,${text}` });
  const file = openPath.mock.calls[0]?.[0] as string;
  expect(dirname(file)).toBe(join(app.folders.temp, 'tovix-attachments'));
  expect([file.endsWith('.jpg'), readFileSync(file, 'utf8')]).toEqual([true, 'picture']);
  // Two types that are not accepted, a line break after the text, a text four characters over the
  // limit, and a plain path instead of a data URL.
  for (const data of [
    `data:image/gif;base64,${text}`,
    `data:image/svg+xml;base64,${text}`,
    `data:image/png;base64,${text}\n`,
    `data:image/png;base64,${'A'.repeat(12 * 1024 * 1024 + 4)}`,
    file,
  ])
    await expect(call('open-correction-image', { data })).rejects.toThrow('Unsupported image');
  // For the next call only, the viewer answers with a text, which has to surface as an error.
  openPath.mockResolvedValueOnce('no viewer');
  const unopened = call('open-correction-image', { data: `data:image/png;base64,${text}` });
  await expect(unopened).rejects.toThrow('Could not open image');
});

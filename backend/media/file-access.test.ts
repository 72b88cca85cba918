import {
  mkdirSync,
  readFileSync,
  renameSync,
  statSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { stat } from 'node:fs/promises';
import { basename, delimiter, dirname, join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import type { SourceMark } from '../../common/media/source.ts';
import type { Desktop, ShellWindow } from '../../shell/types.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeMedia, tone, video } from '../../tests/support/media.ts';
import { readVersion } from '../renders/sources.ts';
import { fileAccessChannels } from './file-access.ts';
import { posterChannels } from './posters.ts';

/** Nobody hears from this drive. */
const ASLEEP = '/mnt/asleep/';
const { waiting } = vi.hoisted(() => ({ waiting: new Set<object>() }));
vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>();
  const stat = (path: string, tell: never) =>
    path.startsWith(ASLEEP) ? waiting.add(tell) : fs.stat(path, tell);
  return { ...fs, stat };
});

const revealed: string[] = [];
const desktop: Desktop = {
  openAddress: async () => {},
  openPath: async (path) => (path.endsWith('.avi') ? 'No program for this file' : ''),
  revealPath: async (path) => {
    revealed.push(path);
  },
  quickLook: async () => false,
  userPresence: null,
};
const app = testApplication({ desktop, mainWindow: () => ({}) as ShellWindow });
afterAll(app.remove);
const call = callerOf(app, fileAccessChannels);
const make = (name: string, text = '0123456789'): string => {
  const path = join(app.folders.application, name);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, text);
  return path;
};
const clip = make('clip.MOV');
const notes = make('notes.txt');
const gone = join(app.folders.application, 'gone.mov');

test.each([
  [clip, 2, 3, '234'],
  [clip, 8, 100, '89'],
  [clip, 10, 5, ''],
  [clip, 0, undefined, ''],
  [notes, 0, 5, undefined],
  [gone, 0, 5, undefined],
])('%s from %d, %s bytes', async (filePath, offset, size, text) => {
  const chunk = await call('read-file-chunk', { filePath, offset, size: size as number });
  expect(chunk && Buffer.from(chunk).toString()).toBe(text ?? null);
});

test('pages learn of media files, and of others only whether they are there', async () => {
  const { size, mtimeMs } = statSync(clip);
  expect(await call('stat-file', clip)).toEqual({ size, mtimeMs });
  // No page plays it, but each emptied card begins with one of that name.
  expect(await call('stat-file', make('00000.MTS'))).toMatchObject({ size: 10 });
  expect(await call('stat-file', notes)).toBeNull();
  expect(await call('stat-file', gone)).toBeNull();
  expect(await call('get-file-stats', notes)).toEqual({ size: 10, exists: true });
  expect(await call('get-file-stats', gone)).toEqual({ size: 0, exists: false });
  const paths = [clip, gone, '', 7 as unknown as string];
  expect(await call('check-files-exist', { paths })).toEqual([true, false, false, false]);
  expect(await call('resolve-media-paths', paths)).toEqual([]);
  expect(await call('resolve-media-paths', [gone, clip])).toEqual([
    { path: gone, exists: false },
    { path: clip, exists: true },
  ]);
});

test('a sound of many hours, which is counted in another way, is there while all of it is', async () => {
  const format = ['-c:a', 'pcm_s24le', '-rf64', 'always'];
  mkdirSync(app.folders.userData, { recursive: true });
  const sound = await makeMedia(app.folders.userData, 'recorder.wav', ...tone(1), ...format);
  expect(await call('check-files-exist', { paths: [sound] })).toEqual([true]);
  truncateSync(sound, statSync(sound).size >> 1);
  expect(await call('check-files-exist', { paths: [sound] })).toEqual([false]);
});

test('another file of a source’s name is told from it: by its size, or by its length where no size was noted', async () => {
  const folder = join(app.folders.application, 'party');
  mkdirSync(folder);
  const film = async (name: string, seconds: number) => {
    const path = await makeMedia(folder, name, ...video(seconds));
    // As copied a while ago.
    utimesSync(path, 1, 1);
    return path;
  };
  const paths = [await film('C1.mp4', 1), await film('C2.mp4', 1)];
  const sizes = paths.map((path) => statSync(path).size);
  const find = (marks: SourceMark[]) => call('resolve-media-paths', paths, marks);
  const there = paths.map((path) => ({ path, exists: true }));
  const noted = sizes.map((bytes) => ({ bytes }));
  const older = [{ duration: 1 }, {}];
  // Older records learn the sizes.
  expect(await find(older)).toEqual(there.map((file, at) => ({ ...file, ...noted[at] })));
  expect(await find(noted)).toEqual(there);

  await film('C1.mp4', 1.08);
  const other = { path: paths[0], exists: false, isOther: true };
  expect(await find(noted)).toEqual([other, there[1]]);
  // Beside it nothing is learned of what nobody knows.
  expect(await find(older)).toEqual([other, there[1]]);
  expect(await call('check-files-exist', { paths, marks: noted })).toEqual([false, true]);

  const take = () => call('take-new-versions', [{ path: paths[0] ?? '', ...noted[0] }]);
  await take();
  expect(await find(noted)).toEqual(there);
  // Once the old one was found again, the other is another one again.
  await film('C1.mp4', 1);
  await take();
  await film('C1.mp4', 1.08);
  expect(await find(noted)).toEqual([other, there[1]]);
});

test('a clip that is away is another one where its pictures would show that', async () => {
  const pictures = callerOf(app, posterChannels);
  const path = await makeMedia(app.folders.application, 'C0001.mp4', ...video(1));
  const [own, other] = [statSync(path).size, statSync(path).size + 1];
  await pictures('generate-poster', { filePath: path, clipId: 'c', at: 0, rotation: null });
  renameSync(path, `${path}.away`);
  const find = (bytes: number) => call('resolve-media-paths', [path], [{ bytes }]);
  expect(await find(own)).toEqual([{ path, exists: false }]);
  expect(await find(other)).toEqual([{ path, exists: false, isOther: true }]);
  expect(await call('resolve-media-paths', [path], [{ duration: 9 }])).toEqual([
    { path, exists: false },
  ]);
});

test('a clip whose drive goes away while it is looked at is looked at again, and not noted as the film’s own', async () => {
  const path = await makeMedia(app.folders.application, '00001.MTS', ...video(1));
  const find = (duration: number) => call('resolve-media-paths', [path], [{ duration }]);
  // By a camera whose clock is ahead.
  utimesSync(path, 4e9, 4e9);
  const programs = join(app.folders.application, 'programs');
  mkdirSync(programs);
  const unplug = `#!/bin/sh\nmv "${path}" "${path}.away"\nexit 1\n`;
  writeFileSync(join(programs, 'ffprobe'), unplug, { mode: 0o755 });
  vi.stubEnv('PATH', `${programs}${delimiter}${process.env.PATH}`);
  try {
    expect(await find(9)).toEqual([{ path, exists: true }]);
  } finally {
    vi.unstubAllEnvs();
  }
  renameSync(`${path}.away`, path);
  expect(await find(9)).toEqual([{ path, exists: false, isOther: true }]);
  expect(await find(1)).toEqual([{ path, exists: true, bytes: statSync(path).size }]);
});

const card = Array.from({ length: 500 }, () => clip);
test.each([
  ['check-files-exist', () => call('check-files-exist', { paths: card })],
  ['resolve-media-paths', () => call('resolve-media-paths', card)],
])('%s lets other files be found and read while a slow drive answers', async (_channel, ask) => {
  let isAnswered = false;
  const asked = ask().then(() => {
    isAnswered = true;
  });
  await stat(notes);
  expect(await call('check-files-exist', { paths: [notes] })).toEqual([true]);
  expect(isAnswered).toBe(false);
  await asked;
});

test('whole files are read as songs or as JSON only', async () => {
  expect(await call('read-json-file', make('data.JSON', '{"clips":[1]}'))).toEqual({ clips: [1] });
  expect(await call('read-json-file', make('half.json', '{"clips":['))).toBeNull();
  expect(await call('read-json-file', make('data.txt', '{}'))).toBeNull();
  expect(await call('read-audio-file', make('song.mp3', 'la'))).toEqual(Buffer.from('la'));
  expect(await call('read-audio-file', notes)).toBeNull();
  expect(await call('read-audio-file', join(app.folders.application, 'gone.mp3'))).toBeNull();
});

test.each([
  [clip, { ok: true }],
  [make('clip.avi'), { ok: false, error: "Couldn't open this file." }],
  [gone, { ok: false, error: 'Connect the drive with the original files.' }],
  ['', { ok: false, error: 'Connect the drive with the original files.' }],
])('a quick look at %s', async (path, result) => {
  expect(await call('quick-look', path)).toEqual(result);
});

test('a film that no program opens is no success', async () => {
  await call('open-file', clip);
  await expect(call('open-file', make('clip.avi'))).rejects.toThrow("Couldn't open this file.");
});

test('an old ceremony film is shown as a copy with a clear name, its timelines beside it', async () => {
  const film = make('old/zaze_cut_final.MP4', 'film');
  make('old/zaze_premiere.xml', 'timeline');
  await call('reveal-file', clip);
  await call('reveal-file', film);
  const [plain, copy = ''] = revealed;
  expect(plain).toBe(clip);
  expect(basename(copy)).toBe('ceremony_cut_final.MP4');
  expect(dirname(dirname(copy))).toBe(join(app.folders.userData, 'exports'));
  expect(readFileSync(copy, 'utf8')).toBe('film');
  expect(readFileSync(join(dirname(copy), 'ceremony_premiere.xml'), 'utf8')).toBe('timeline');
});

test('a drive that sleeps holds up nobody who asks for files of another one', async () => {
  const path = `${ASLEEP}C0001.MP4`;
  for (const count of [1, 30]) void call('check-files-exist', { paths: Array(count).fill(path) });
  // As many as there are tiles, and as a film has cuts.
  for (const _clip of card) {
    void call('stat-file', path);
    void readVersion(path);
  }
  expect(await call('check-files-exist', { paths: [notes] })).toEqual([true]);
  expect(await call('resolve-media-paths', card)).toHaveLength(card.length);
  // Each takes one of four threads that read files.
  expect(waiting.size).toBe(3);
});

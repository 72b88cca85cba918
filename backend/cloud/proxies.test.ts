/*
 * Drives the make-proxy channel from request to cached file, with clips built by FFmpeg and
 * answers checked through ffprobe, grey levels and directory listings. The tests share one
 * application and the clips made at the start, while the proxy cache is emptied before each of
 * them, so that a proxy left by one test cannot answer for the next. Changes to a shared clip or
 * to the temporary folder outlast the test that makes them, so the order of the tests matters.
 */
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { ProxyProgressEvent, ProxyResult } from '../../common/bridge/uploads.ts';
import { callerOf, testApplication, testCaller } from '../../tests/support/application.ts';
import {
  filmInHalves,
  filmPaper,
  makeMedia,
  readGreys,
  tone,
  video,
} from '../../tests/support/media.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { workPath } from '../files/publish.ts';
import { killAllChildren } from '../tools/children.ts';
import { runProgram } from '../tools/run-program.ts';
import { proxyChannels } from './proxy-channels.ts';

const app = testApplication();
const cards = join(app.folders.temp, 'cards');
/**
 * Has to match the folder that the channel writes to, or the listings below would look at the
 * wrong place.
 */
const cache = join(app.folders.userData, 'proxies_v4_480p');
let clip: string;
let long: string;

// A busy machine takes its time; nothing here is measured by it.
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });

const progressOf = (caller: ReturnType<typeof testCaller>) =>
  caller.pushed.map(([, progress]) => progress as ProxyProgressEvent);

/**
 * Throwing here shows the preparation's own error instead of a later complaint about a missing
 * path.
 */
const pathOf = (result: ProxyResult): string => {
  if (!result.ok) throw new Error(result.error);
  return result.proxyPath;
};

beforeAll(async () => {
  mkdirSync(join(cards, 'b'), { recursive: true });
  const flat = await makeMedia(cards, 'flat.mp4', ...tone(1), ...video(1), '-ac', '2');
  // The streams are copied, so the coded picture stays 320 by 180 and only the tag says that it is
  // turned.
  const turned = ['-i', flat, '-c', 'copy', '-metadata:s:v:0', 'rotate=90'];
  clip = await makeMedia(cards, 'C0001.MP4', ...turned);
  // Never done before it is killed.
  const repeated = ['-stream_loop', '999', '-i', flat, '-c', 'copy'];
  // Repeating a one-second clip 999 times gives about 1000 seconds without encoding anything.
  long = await makeMedia(cards, 'long.mp4', ...repeated);
});
beforeEach(() => removeFolder(cache));
afterAll(() => app.remove());

test('a turned clip becomes 480 unturned lines with mono sound, once', async () => {
  const probe = async (path: string): Promise<string> => {
    const entries = 'stream=width,height,channels:stream_tags=rotate:stream_side_data=rotation';
    const args = ['-v', 'error', '-show_entries', entries, '-of', 'csv=p=0', path];
    return (await runProgram('ffprobe', args)).output.toString();
  };
  expect(await probe(clip)).toMatch(/^320,180,.*90/);

  mkdirSync(cache, { recursive: true });
  // A leftover of this kind must be cleared by the next preparation; the listing below would
  // otherwise show two entries.
  writeFileSync(workPath(join(cache, 'of a killed run.mp4')), 'half');
  const caller = testCaller();
  const call = callerOf(app, proxyChannels, caller);
  const made = await call('make-proxy', { filePath: clip, proxyId: 'proxy_1' });
  const proxyPath = pathOf(made);
  expect(made).toEqual({ ok: true, proxyPath, bytes: statSync(proxyPath).size });
  // 480 lines of a 320 by 180 picture need 853.33 columns, which the scaler's -2 rounds to the
  // even 854. The second line is the single sound channel, and no rotation follows.
  expect(await probe(proxyPath)).toBe('854,480\n1\n');
  expect(readdirSync(cache)).toEqual([expect.stringMatching(/^[0-9a-f]{16}-C0001\.MP4\.mp4$/)]);

  const progress = progressOf(caller);
  expect(progress[0]).toMatchObject({ proxyId: 'proxy_1', processedSeconds: 0, pct: 0 });
  expect(progress.at(-1)).toMatchObject({ processedSeconds: 1, durationSeconds: 1, pct: 100 });
  // Progress during the encode is capped at 99, so only the final message can exceed it.
  expect(progress.filter(({ pct }) => pct > 99)).toHaveLength(1);

  const again = { ok: true, proxyPath, cached: true };
  expect(await call('make-proxy', { filePath: clip })).toEqual(again);
  const twin = join(cards, 'b/C0001.MP4');
  copyFileSync(clip, twin);
  // The path is part of the hashed key, so equal bytes in another folder get a proxy of their own.
  expect(pathOf(await call('make-proxy', { filePath: twin }))).not.toBe(proxyPath);
});

test('in their small copies a camcorder’s pictures have no teeth, and a phone’s are not grey', async () => {
  const greysOf = async (filePath: string) =>
    readGreys(pathOf(await callerOf(app, proxyChannels)('make-proxy', { filePath })));
  const lines = await greysOf(await filmInHalves(cards));
  // Lines taken from two different moments would alternate between light and dark; a spread below
  // 8 means they were blended.
  expect(Math.max(...lines) - Math.min(...lines)).toBeLessThan(8);
  expect(Math.min(...(await greysOf(await filmPaper(cards, 'smpte2084'))))).toBeGreaterThan(240);
});

test('the grey copy that an earlier version made of a phone’s clip is made anew', async () => {
  const make = async (filePath: string) =>
    pathOf(await callerOf(app, proxyChannels)('make-proxy', { filePath }));
  const film = await filmPaper(cards, 'arib-std-b67');
  const marked = readFileSync(film);
  // The fixed time, with path and size unchanged, leaves the colour marking as the only thing that
  // can change the proxy's name.
  const write = (content: Buffer) => {
    writeFileSync(film, content);
    utimesSync(film, 1000, 1000);
  };
  // Its colours passed for usual ones.
  const unmarked = Buffer.from(marked);
  // Past the four letters of colr, four of the type and two bytes of primaries lies the transfer
  // curve; 1 is the ordinary BT.709 one.
  unmarked.writeUInt16BE(1, marked.indexOf('colrncl') + 10);
  write(unmarked);
  copyFileSync(await make(clip), await make(film));
  write(marked);
  expect(Math.min(...(await readGreys(await make(film))))).toBeGreaterThan(240);
});

test('a name as long as names may be leaves room for its proxy', async () => {
  // Each letter takes two bytes in UTF-8, so the name has 250 + 4 = 254 of the 255 bytes allowed.
  const named = join(cards, `${'א'.repeat(125)}.MP4`);
  copyFileSync(clip, named);
  const call = callerOf(app, proxyChannels);
  // The source's name is cut from its front to 234 bytes: 115 letters are 230, and .MP4 adds 4.
  // With 16 hash digits, a hyphen and the last .mp4 that makes 255.
  expect(pathOf(await call('make-proxy', { filePath: named }))).toMatch(/-א{115}\.MP4\.mp4$/);
});

// Sound and picture differ in length or start by a second, while validation tolerates a quarter of
// one. Measuring the source by its sound and the proxy by its picture would reject a good proxy.
test.each([
  ['starts after its sound', 'late.mp4', ['-itsoffset', '1', ...video(3)]],
  ['starts after its sound, in MKV', 'late.mkv', ['-itsoffset', '1', ...video(3)]],
  ['ends before its sound, in MKV', 'early.mkv', video(3)],
])('a picture that %s is prepared whole', async (_when, name, picture) => {
  // Passing timestamps through keeps the gap, which FFmpeg might otherwise fill with repeated
  // frames.
  const media = [...tone(4), ...picture, '-fps_mode', 'passthrough'];
  const filePath = await makeMedia(cards, name, ...media);
  expect(await callerOf(app, proxyChannels)('make-proxy', { filePath })).toMatchObject({
    ok: true,
  });
});

test('pages that ask for one clip share one run, and late ones start where it is', async () => {
  const [first, silent, late] = [testCaller(1), testCaller(2), testCaller(3)];
  // Each call of proxyChannels creates its own set of shared runs, so all three pages must go
  // through this one feature.
  const feature = proxyChannels(app);
  const ask = (caller: typeof first, proxyId?: string) =>
    callerOf(app, () => feature, caller)('make-proxy', { filePath: clip, proxyId });
  const asked = [ask(first, 'proxy_1'), ask(silent)];
  // Waiting for real progress makes the third page join a run that is already past zero.
  while (!progressOf(first).some(({ pct }) => pct > 0)) await pause(2);
  asked.push(ask(late, 'proxy_3'));
  const results = await Promise.all(asked);
  // A set compares objects by identity, so one entry means that all three received the very same
  // result.
  expect(new Set(results).size).toBe(1);
  expect(results[0]).toMatchObject({ ok: true, bytes: expect.any(Number) });
  expect(silent.pushed).toEqual([]);
  expect(progressOf(late)[0]?.pct).toBeGreaterThan(0);
  expect(new Set(progressOf(late).map(({ proxyId }) => proxyId))).toEqual(new Set(['proxy_3']));
});

test('a killed encode leaves nothing, a truncated entry is made anew, an older one adopted', async () => {
  const call = callerOf(app, proxyChannels);
  const killed = call('make-proxy', { filePath: long });
  // An entry in the cache shows that the encode has begun to write, so the kill has something to
  // stop.
  while (!existsSync(cache) || readdirSync(cache).length === 0) await pause(2);
  killAllChildren();
  expect(await killed).toMatchObject({ ok: false });
  expect(readdirSync(cache)).toEqual([]);

  const proxyPath = pathOf(await call('make-proxy', { filePath: clip }));
  // This one is playable but 0.28 seconds short, just beyond the tolerance of 0.25, so only the
  // length check can turn it down.
  const short = await makeMedia(cards, 'short.mp4', ...tone(1), ...video(0.72));
  renameSync(short, proxyPath);
  expect(await call('make-proxy', { filePath: clip })).toMatchObject({ bytes: expect.any(Number) });

  const older = proxyPath.replace(cache, join(app.folders.temp, 'umka_proxies_v4_480p'));
  mkdirSync(dirname(older));
  renameSync(proxyPath, older);
  const adopted = { ok: true, proxyPath, cached: true };
  expect(await call('make-proxy', { filePath: clip })).toEqual(adopted);
  // The cache is emptied between tests but this folder is not; a copy left here would be adopted
  // later where an encode is expected.
  rmSync(older);
});

test('sources that cannot be used are told apart and leave nothing behind', async () => {
  const call = callerOf(app, proxyChannels);
  const unreadable = (error: string) => ({ ok: false, error, code: 'source_unreadable' });
  const missing = join(cards, 'missing.mp4');
  expect(await call('make-proxy', { filePath: missing })).toEqual(
    unreadable('Source file is unavailable'),
  );
  const damaged = join(cards, 'damaged.mp4');
  // The file has a size, so it passes the first check and fails only when its duration is read.
  writeFileSync(damaged, Buffer.alloc(5000, 7));
  expect(await call('make-proxy', { filePath: damaged })).toEqual(
    unreadable('Source duration could not be read'),
  );
  const changing = call('make-proxy', { filePath: clip });
  while (!existsSync(cache) || readdirSync(cache).length === 0) await pause(2);
  // The new time changes the source's key in mid-encode, which validation notices before the proxy
  // is published.
  utimesSync(clip, new Date(), new Date(5000));
  expect(await changing).toEqual(unreadable('Source changed while preparing footage'));
  expect(readdirSync(cache)).toEqual([]);
});

test('a full disk is not taken for a fault of the clip', async () => {
  const programs = join(app.folders.temp, 'programs');
  mkdirSync(programs);
  // FFmpeg itself can report success.
  const fullDisk = '#!/bin/sh\necho "clip.mp4: No space left on device" >&2\n';
  writeFileSync(join(programs, 'ffmpeg'), fullDisk, { mode: 0o755 });
  // The script is found before the real ffmpeg, while ffprobe still comes from the rest of the
  // path, so the source can be read as usual.
  vi.stubEnv('PATH', `${programs}${delimiter}${process.env.PATH}`);
  const made = await callerOf(app, proxyChannels)('make-proxy', { filePath: clip });
  vi.unstubAllEnvs();
  expect(made).toMatchObject({ ok: false, code: 'disk_full' });
});

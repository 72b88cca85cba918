/*
 * Tests the duplicate scan from two sides. Most tests go through the application's channels with
 * small films and look at the stills, sheets and maps that land on disk. Those that depend on
 * timing, progress or interruption call extractFrames directly, with a probe and an extract that
 * start no program and note what they were asked for. Cached stills outlive a single scan, and
 * several tests scan twice to see what is kept and what is drawn again.
 */
import { execFileSync } from 'node:child_process';
import { appendFileSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { callerOf, testApplication, testCaller } from '../../tests/support/application.ts';
import { filmPaper, makeMedia, readGreys, tone, video } from '../../tests/support/media.ts';
import { FAILS_WITHOUT_FRAMES, withScriptedFFmpeg } from '../../tests/support/scripted-ffmpeg.ts';
import { extractFrames } from './dup-frame-cache.ts';
import { duplicateScanChannels } from './duplicate-scan.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;
const call = callerOf(app, duplicateScanChannels);

/**
 * No duration is passed on, so sources count alike in the progress, each with the least weight of
 * 10.
 */
const source = (path: string) => ({ name: basename(path), path });

/** A film that grows brighter by 10 levels every second. */
const brightening = (name: string, seconds: number) =>
  makeMedia(
    folder,
    name,
    ...['-f', 'lavfi', '-i', `color=black:s=64x40:r=5:d=${seconds}`],
    ...['-vf', 'geq=lum=16+10*T:cb=128:cr=128', '-pix_fmt', 'yuv420p'],
  );

/** The seconds of such films that stills show. */
const secondsOf = (stills: string[]): number[] => {
  // JPEGs joined end to end are read as one stream of pictures, and cropping each to a pixel
  // leaves one byte for each still.
  const input = Buffer.concat(stills.map((still) => readFileSync(still)));
  const args = [
    '-v',
    'error',
    '-f',
    'image2pipe',
    '-c:v',
    'mjpeg',
    '-i',
    '-',
    '-vf',
    'format=gray,crop=1:1',
  ];
  const pixels = execFileSync('ffmpeg', [...args, '-f', 'rawvideo', '-pix_fmt', 'gray', '-'], {
    input,
  });
  // Undoes the film's brightness: at 5 s its luma is 16 + 50 = 66, which is 58 as a full-range
  // grey, and 58 * 219 / 255 / 10 gives 4.98 s.
  return [...pixels].map((luma) => (luma * (219 / 255)) / 10);
};

const scan = async (...paths: string[]) => {
  const result = await call('dup-extract-frames', { files: paths.map(source) });
  // The channel answers with ok: false instead of failing; thrown here, its message can be checked
  // with rejects.
  if (!result.ok) throw new Error(result.error);
  return result;
};

test('stills show their moments, and a second scan starts no program', async () => {
  const [long, short] = await Promise.all([
    brightening("Dana's: long.mp4", 20.2),
    brightening('short.mp4', 0.2),
  ]);
  const first = await scan(long, short);
  const times = first.plan.map(({ start, end, isLong }) => [start, end, isLong]);
  expect(times).toEqual([
    [0, 10, true],
    [10, 20, true],
    [20, 20.2, true],
    [0, 0.2, false],
  ]);
  const seen = secondsOf(first.plan.flatMap(({ id }) => first.thumbs[id] ?? []));
  const meant = first.plan.flatMap(({ timestamps }) => timestamps);
  // Three ranges of the long film and one of the short, with three stills each.
  expect(seen.length).toBe(12);
  // Zero digits allow a difference of just under half a second, room for the film's frame step of
  // 0.2 s and for JPEG rounding.
  for (const [index, second] of seen.entries()) expect(second).toBeCloseTo(meant[index] ?? -1, 0);

  const caller = testCaller();
  const files = [long, short].map(source);
  await callerOf(app, duplicateScanChannels, caller)('dup-extract-frames', { files, scanId: 's' });
  // With all stills in the cache no still reports progress; the last share comes from
  // extractFrames closing each source with 1.
  expect(caller.pushed.at(-1)).toEqual(['dup-extract-progress', { scanId: 's', share: 1 }]);

  vi.stubEnv('PATH', '');
  const second = await scan(short, long);
  vi.unstubAllEnvs();
  expect(second.plan.map(({ id, name }) => [id, name])).toEqual([
    [1, 'short.mp4'],
    [2, "Dana's: long.mp4"],
    [3, "Dana's: long.mp4"],
    [4, "Dana's: long.mp4"],
  ]);
  // The long film's first range was number 1 and is now number 2, yet its files are the same:
  // folders are named after the source, ids are counted anew for each request.
  expect(second.thumbs[2]).toEqual(first.thumbs[1]);
  // By that the next wedding's clips are told from them.
  const { size } = statSync(long);
  expect(second.plan.map(({ bytes }) => bytes)).toEqual([statSync(short).size, size, size, size]);
});

test.each([
  ['ends well', '"$FFMPEG" "$@"'],
  ['fails', FAILS_WITHOUT_FRAMES],
])('where the picture has ended its last frame stands for it: FFmpeg %s', async (how, script) => {
  const film = await makeMedia(folder, `${how}.mkv`, ...tone(3), ...video(1));
  const { thumbs } = await withScriptedFFmpeg(folder, script, () => scan(film));
  // A moment behind the picture's end yields no frame; extract then reads up to 5 s before it and
  // overwrites one file, so the last frame remains.
  expect(thumbs[1]).toHaveLength(3);
});

test('paper that a phone filmed is white in its stills', async () => {
  const { thumbs } = await scan(await filmPaper(folder, 'arib-std-b67'));
  for (const still of thumbs[1] ?? [])
    expect(Math.min(...(await readGreys(still)))).toBeGreaterThan(240);
});

test('the grey stills that an earlier version drew of a phone’s clip are drawn anew', async () => {
  const path = await filmPaper(folder, 'smpte2084');
  // Without look the cache key lacks the part for bright colours. The folder is the channel's own,
  // so only that part of the key keeps the next scan from taking these stills.
  await extractFrames({
    files: [source(path)],
    cacheDir: join(app.folders.userData, 'dup-frame-cache-v1'),
    probe: async () => ({ duration: 1, frameStep: 0.04 }),
    // Four bytes are enough to count as a finished still, since the cache checks only that a file
    // is not empty.
    extract: async (_path, _time, output) => writeFileSync(output, 'grey'),
  });
  const { thumbs } = await scan(path);
  expect(Math.min(...(await readGreys(thumbs[1]?.[0] ?? '')))).toBeGreaterThan(240);
});

test('footage that is not there or no picture says so', async () => {
  const text = join(folder, 'notes.mp4');
  writeFileSync(text, 'no film');
  await expect(scan()).rejects.toThrow('no files');
  await expect(scan(text)).rejects.toThrow('Unable to read footage');
  // A missing file fails in realpath, before any probe, and that error is not an UnreadableSource:
  // it would end the scan even beside readable films.
  await expect(scan(join(folder, 'gone.mp4'))).rejects.toThrow('ENOENT');
});

test('the others are read where one source is empty and one cut off', async () => {
  const whole = await brightening('whole.mp4', 1);
  const cut = join(folder, 'cut.mp4');
  writeFileSync(cut, readFileSync(whole).subarray(0, 600));
  const empty = join(folder, 'empty.mp4');
  writeFileSync(empty, '');
  const { plan, unreadable } = await scan(empty, whole, cut);
  // The whole film comes second but gets id 1, because unreadable sources take no number.
  expect(plan.map(({ id, path }) => [id, path])).toEqual([[1, whole]]);
  // Sources are read side by side and listed as they fail, so their order is not fixed.
  expect(unreadable.toSorted()).toEqual([cut, empty]);
});

const made = (name: string, duration: number) => {
  const path = join(folder, name);
  writeFileSync(path, name);
  const times: number[] = [];
  // Only this default notes a time; a test that replaces one call with mockImplementationOnce
  // leaves that call out of times.
  const extract = vi.fn(async (_path: string, time: number, output: string) => {
    times.push(Math.round(time * 1000) / 1000);
    writeFileSync(output, 'picture');
  });
  const probe = vi.fn(async () => ({ duration, frameStep: 0.04 }));
  const cacheDir = join(folder, 'cache');
  const shares: number[] = [];
  const onProgress = (share: number) => shares.push(share);
  const scan = () => extractFrames({ files: [source(path)], cacheDir, probe, extract, onProgress });
  return { path, times, extract, probe, scan, shares };
};

test('no still is asked for behind the last frame, and requests share their sources', async () => {
  const { times, probe, scan } = made('shared', 20.05);
  const [one, other] = await Promise.all([scan(), scan()]);
  expect(one).toEqual(other);
  expect(probe).toHaveBeenCalledOnce();
  // The last range is 20 to 20.05 s, and the last frame begins at 20.05 - 0.04 = 20.01. Its
  // moments 20.008, 20.025 and 20.042 are therefore capped to these. Just three after the first
  // six also shows that both requests drew each still once.
  expect(times.sort((a, b) => a - b).slice(6)).toEqual([20.008, 20.01, 20.01]);
});

test('every still of a long source counts', async () => {
  const { scan, shares } = made('long', 600);
  await scan();
  // 60 ranges of three stills; closing the source with 1 adds no call, as its share no longer
  // rises.
  expect(shares).toHaveLength(180);
  expect(shares[89]).toBeCloseTo(0.5);
});

test('an interrupted scan goes on where it stopped', async () => {
  const { extract, times, scan } = made('interrupted', 30);
  // An empty output counts as no still, so this range fails while stills already renamed into the
  // cache stay there.
  extract.mockImplementationOnce(async (_path, _time, output) => writeFileSync(output, ''));
  await expect(scan()).rejects.toThrow('Incomplete footage previews');
  const before = times.length;
  expect(await scan()).toMatchObject({ ok: true });
  // Nine stills over both scans: those from the first are not drawn again.
  expect(times.length).toBe(9);
  expect(before).toBeGreaterThan(0);
});

test('footage that changes while it is read fails the scan', async () => {
  const { path, extract, scan } = made('changing', 5);
  extract.mockImplementationOnce(async (_path, _time, output) => {
    // The longer file has another fingerprint, which prepareSource compares once the stills are
    // drawn and before it writes the manifest.
    appendFileSync(path, 'more');
    writeFileSync(output, 'picture');
  });
  await expect(scan()).rejects.toThrow('Footage changed during scan');
});

test('sheets and maps land in their folder, whatever their number says', async () => {
  const picture = Buffer.from('a picture');
  const names = [];
  for (const [base64, index] of [
    [picture.toString('base64'), 3],
    [picture, 10_003],
    [picture, '../../x' as unknown as number],
  ] as const) {
    const { path } = await call('dup-write-sheet', { base64, index });
    expect(readFileSync(path, 'utf8')).toBe('a picture');
    // The time has 13 digits, so a sheet number such as 10003 is left as it is.
    names.push(path.slice(app.folders.userData.length).replace(/\d{13}/, 'TIME'));
  }
  const sheet = (number: string) => `/dup-scan-frames/sheets/sheet_${number}_TIME.jpg`;
  // Text that is no number becomes 0, so no part of it reaches the path.
  expect(names).toEqual([sheet('03'), sheet('10003'), sheet('00')]);
  const contents = ['{"å":1}', '{"å":2}'];
  const maps = await Promise.all(contents.map((content) => call('dup-write-map', { content })));
  // Seven characters but 8 bytes, as å takes two in UTF-8.
  expect(maps[0]).toMatchObject({ ok: true, size: 8 });
  expect(maps.map(({ path }) => readFileSync(path, 'utf8'))).toEqual(contents);
});

test('hundreds of clips start a program each, not one for every still', async () => {
  const clip = await brightening('alone.mp4', 3);
  const log = join(folder, 'programs.log');
  // Each start adds a line before the real program runs, so a still that had to be drawn singly
  // would show up as a second one.
  const script = `echo ran >> "${log}"; "$FFMPEG" "$@"`;
  const { thumbs } = await withScriptedFFmpeg(folder, script, () => scan(clip));
  expect(thumbs[1]).toHaveLength(3);
  expect(readFileSync(log, 'utf8')).toBe('ran\n');
});

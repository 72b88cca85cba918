/*
 * Runs runFFmpeg partly with the real FFmpeg and partly with shell scripts in its place, which can
 * stall, report odd progress or check their arguments. The tests cover what goes in, which files
 * are refused, how progress is told, and how a run ends when it is stopped, hangs or leaves a
 * broken film. They share one folder, whose clips and disguised playlists are made before the
 * first test.
 */
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { testApplication } from '../../tests/support/application.ts';
import { makeMedia, tone, video } from '../../tests/support/media.ts';
import { lives } from '../../tests/support/processes.ts';
import { withScriptedFFmpeg } from '../../tests/support/scripted-ffmpeg.ts';
import { publishFile } from '../files/publish.ts';
import { killAllChildren } from './children.ts';
import { concatEntry } from './concat-list.ts';
import type { MediaInput } from './media-input.ts';
import { MediaToolError } from './media-tool-error.ts';
import { probeMedia } from './probe-media.ts';
import { type FFmpegRun, runFFmpeg } from './run-ffmpeg.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;
const at = (name: string) => join(folder, name);

const PICTURE = 'testsrc2=size=320x180:rate=25:duration=1';
const NOWHERE = ['-f', 'null', '-'];

// `secret.ts` is the film that must stay closed: `playlist.mp4` and `script.mp4` only name it. The
// `.txt` files are lists to join, one of a real clip and one of the playlist.
beforeAll(async () => {
  await makeMedia(folder, 'secret.ts', ...tone(1), ...video(1));
  await makeMedia(folder, 'clip.mp4', ...video(1));
  const segments = `#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\n${at('secret.ts')}\n`;
  writeFileSync(at('playlist.mp4'), `${segments}#EXT-X-ENDLIST\n`);
  writeFileSync(at('script.mp4'), "ffconcat version 1.0\nfile 'secret.ts'\n");
  for (const name of ['clip', 'playlist'])
    writeFileSync(at(`${name}.txt`), concatEntry(at(`${name}.mp4`)));
});

test('an encode takes files, pictures of its own and lists of files', async () => {
  const inputs: MediaInput[] = [
    { file: at('clip.mp4'), options: ['-ss', '0.5'] },
    { lavfi: PICTURE },
    { concatList: at('clip.txt') },
  ];
  const join = '[0][1][2]concat=n=3[out]';
  const output = ['-filter_complex', join, '-map', '[out]', at('joined.mp4')];
  await runFFmpeg({ inputs, output });
  // Half a second is left of the clip after `-ss 0.5`, and the other two inputs last one second
  // each: 2.5 in all.
  const { format } = await probeMedia(at('joined.mp4'), ['-show_entries', 'format=duration']);
  expect(Number(format.duration)).toBeCloseTo(2.5, 1);
});

test('a graph that is too long for a command is taken all the same', async () => {
  const graph = `[0]null${' '.repeat(32_000)}[out]`;
  const output = ['-filter_complex', graph, '-map', '[out]', ...NOWHERE];
  // The script fails unless all its arguments together stay below 9000 bytes, so the graph of over
  // 32,000 characters must have reached FFmpeg by another way.
  const script = 'test "$(echo "$@" | wc -c)" -lt 9000 && exec "$FFMPEG" "$@"';
  await withScriptedFFmpeg(folder, script, () =>
    runFFmpeg({ inputs: [{ lavfi: PICTURE }], output }),
  );
});

test.each<[string, MediaInput]>([
  ['a playlist', { file: at('playlist.mp4') }],
  ['a script', { file: at('script.mp4') }],
  ['a playlist among files to join', { concatList: at('playlist.txt') }],
])('%s in place of a second clip opens no other film', async (_what, input) => {
  // FFmpeg applies an input's options to that input alone, so a whitelist given only before the
  // first clip would leave the second unguarded.
  const inputs = [{ file: at('clip.mp4') }, input];
  const run = runFFmpeg({ inputs, output: ['-map', '1', ...NOWHERE] });
  await expect(run).rejects.toThrow(/whitelist/i);
  if ('file' in input)
    await expect(probeMedia(input.file, ['-show_format'])).rejects.toThrow(/whitelist/i);
});

test('only encoded time counts as progress, rising and below 1', async () => {
  // The first value is cut in two: 5000000 microseconds of 10 seconds give 0.5. The same time
  // again, a smaller one, `N/A` and a negative one are not told. `out_time_ms` counts microseconds
  // too, hence 0.6, and 12 seconds are held at 0.999.
  const lines = [
    ...['frame=3\\nout_time_us=50', '00000\\r', '\\nout_time_ms=5000000\\n'],
    ...['out_time_us=4000000\\nout_time_us=N/A\\nout_time_us=-5\\n', 'out_time_ms=6000000\\n'],
    'out_time_us=12000000\\nprogress=end\\n',
  ];
  const script = lines.map((line) => `printf '${line}'; sleep 0.05`).join('\n');
  const heard: number[] = [];
  const onProgress = (fraction: number) => {
    heard.push(fraction);
    // Thrown at every call, yet the later values must still arrive and the run must succeed.
    throw new Error('The page went away');
  };
  const run = { inputs: [{ lavfi: PICTURE }], output: NOWHERE, seconds: 10, onProgress };
  await withScriptedFFmpeg(folder, script, () => runFFmpeg(run));
  expect(heard).toEqual([0.5, 0.6, 0.999]);
});

const started = at('started');
const hasStarted = () => expect.poll(() => existsSync(started)).toBe(true);
const stop = new AbortController();

test.each<[string, Partial<FFmpegRun>, () => void, object]>([
  ['a stop', { signal: stop.signal }, () => stop.abort(), { name: 'AbortError' }],
  ['quitting', {}, killAllChildren, { code: null, isLate: false }],
  ['its time limit', { timeoutMs: 1000 }, () => {}, { isLate: true }],
  ['a standstill', { stallMs: 1000 }, () => {}, { isLate: true }],
])('%s also ends the program that a script called ffmpeg started', async (_by, run, end, how) => {
  rmSync(started, { force: true });
  // The number is written under another name and then moved, so that `started` is never seen while
  // still empty.
  const script = `sleep 600 & echo $! > '${started}.new'; mv '${started}.new' '${started}'; wait`;
  const ended = withScriptedFFmpeg(folder, script, () =>
    runFFmpeg({ inputs: [{ lavfi: PICTURE }], output: NOWHERE, ...run }),
  ).catch((error) => error);
  // A run that ends before the script has started must not leave the test waiting for the mark.
  await Promise.race([hasStarted(), ended]);
  end();
  expect(await ended).toMatchObject(how);
  const real = existsSync(started) ? Number(readFileSync(started, 'utf8')) : 0;
  await expect.poll(() => real > 0 && lives(real)).toBe(false);
});

test('a run is alive for as long as its film is written, even if it tells nothing', async () => {
  const film = at('moved.mp4');
  // The loop leaves the last argument, the film, in `$film`. Writing takes 5 seconds, longer than
  // the 2 allowed without a sign of life, so only the growing file keeps the run alive.
  const script = 'for film; do :; done; for i in $(seq 20); do echo >> "$film"; sleep 0.25; done';
  const run = { inputs: [{ lavfi: PICTURE }], output: [film], stallMs: 2000 };
  await withScriptedFFmpeg(folder, script, () => runFFmpeg(run));
  expect(readFileSync(film, 'utf8')).toHaveLength(20);
});

test.each(['KILL', 'TERM'])('an encode ended by SIG%s is no finished film', async (signal) => {
  const script = `"$FFMPEG" "$@" & sleep 0.5; kill -${signal} $!; wait $!`;
  // The picture has no end and `-re` reads it at its own speed, so FFmpeg is still at work when
  // the signal comes after half a second.
  const inputs = [{ lavfi: 'testsrc2=size=160x90:rate=25', options: ['-re'] }];
  const made = publishFile(at('ended.mp4'), (work) =>
    withScriptedFFmpeg(folder, script, () => runFFmpeg({ inputs, output: [work] })),
  );
  await expect(made).rejects.toThrow(MediaToolError);
  expect(readdirSync(folder).filter((name) => name.includes('ended.mp4'))).toEqual([]);
});

test('a film without its index fails the encode that FFmpeg calls done', async () => {
  // 100 bytes are too few for the index, and only the message about the trailer tells of it.
  const output = ['-moov_size', '100', at('unfinished.mp4')];
  const run = runFFmpeg({ inputs: [{ lavfi: PICTURE }], output });
  await expect(run).rejects.toThrow('Error writing trailer');
});

// Linux offers this device, on which every write fails as on a full disk.
test.runIf(existsSync('/dev/full'))(
  'a full disk fails the encode that FFmpeg calls done',
  async () => {
    const run = { inputs: [{ lavfi: 'sine=440:duration=1' }], output: ['-f', 'mp3', '/dev/full'] };
    await expect(runFFmpeg(run)).rejects.toThrow('No space left on device');
  },
);

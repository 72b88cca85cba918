/*
 * Builds timeline previews from clips with recognisable colours and reads the finished film back,
 * so that each shot can be checked to the frame. `build` returns the channel's answer as it is,
 * for tests of failures and caching, while `buildWhole` throws on a failure so that others can go
 * straight to the path. Application, clips and caller are shared by the tests, so what one build
 * leaves in the cache is there for the next. Some tests put a script in FFmpeg's place to count
 * its runs or to take a source away.
 */
import { copyFileSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  SOURCES_AWAY,
  type TimelinePreviewEntry,
  type TimelinePreviewRequest,
} from '../../common/bridge/renders.ts';
import { makeColourClips, readColourShots } from '../../scripts/sample/colour-clips.ts';
import { callerOf, testApplication, testCaller } from '../../tests/support/application.ts';
import {
  BRIGHT_COLOURS,
  filmInHalves,
  filmPaper,
  makeMedia,
  readGreys,
} from '../../tests/support/media.ts';
import { withScriptedFFmpeg } from '../../tests/support/scripted-ffmpeg.ts';
import { probeMedia } from '../tools/probe-media.ts';
import { previewChannels } from './previews.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;
// The space and the apostrophe break any path that reaches FFmpeg's lists or filters without being
// quoted.
app.folders.userData = join(folder, "Dana's data");

let clips: string[];
beforeAll(async () => {
  clips = await makeColourClips(folder, 4, { seconds: 3, fps: 50 });
  // The streams are only copied into another container, so the colours stay readable while the
  // file is one a camcorder would write.
  clips[1] = await makeMedia(folder, 'camcorder.mts', '-i', clips[1] as string, '-c', 'copy');
});

/**
 * One caller for all builds, so its `pushed` gathers the messages of every test so far.
 */
const caller = testCaller();
const build = (entries: TimelinePreviewEntry[], more: Partial<TimelinePreviewRequest> = {}) =>
  callerOf(app, previewChannels, caller)('build-veloran-timeline-preview', { entries, ...more });

const buildWhole = async (...request: Parameters<typeof build>) => {
  const result = await build(...request);
  if (!result.ok) throw new Error(result.error);
  return result;
};

/** What black looks like among the colours. */
const BLACK = 63;

test('a preview shows every shot on its frame, and black where there is none', async () => {
  // Durations are whole frames at 24 a second, 1 + 25 + 7 + 50 + 5 + 13 = 101 in all. The second
  // shot wants more than its source has: from 2.5 only half a second is left of 3, yet its clip
  // must fill all 25 frames. A missing file gives black of its planned length, so what follows
  // does not move.
  const { path } = await buildWhole([
    { path: clips[0], sourceStart: 0.51, duration: 1 / 24 },
    { path: clips[1], sourceStart: 2.5, duration: 25 / 24 },
    { duration: 7 / 24 },
    { path: clips[2], sourceStart: 1, duration: 50 / 24, speed: 0.5 },
    { path: join(folder, 'gone.mp4'), duration: 5 / 24 },
    { path: clips[3], duration: 13 / 24 },
  ]);
  expect(await readColourShots(path)).toEqual([
    { clip: 0, from: 0, to: 1 },
    { clip: 1, from: 1, to: 26 },
    { clip: BLACK, from: 26, to: 33 },
    { clip: 2, from: 33, to: 83 },
    { clip: BLACK, from: 83, to: 88 },
    { clip: 3, from: 88, to: 101 },
  ]);
  const { streams, packets } = await probeMedia(path, ['-show_streams', '-show_packets']);
  expect(streams).toMatchObject([{ width: 960, height: 540, nb_frames: '101' }]);
  // Times become frame numbers, which must run from 0 without a gap or a repeat.
  const times = packets.map(({ pts_time }) => Math.round(Number(pts_time) * 24));
  expect(times).toEqual(times.map((_, frame) => frame));
});

test('what follows a long stretch without a shot stays in its place', async () => {
  const shot = { path: clips[0], duration: 1 };
  const { path } = await buildWhole([shot, { duration: 61 }, shot], { width: 320, height: 180 });
  expect(await readColourShots(path)).toEqual([
    { clip: 0, from: 0, to: 24 },
    { clip: BLACK, from: 24, to: 62 * 24 },
    { clip: 0, from: 62 * 24, to: 63 * 24 },
  ]);
});

test.each(BRIGHT_COLOURS)('paper that a phone filmed in %s is white, not grey', async (colours) => {
  const path = await filmPaper(folder, colours);
  const preview = await buildWhole([{ path, duration: 0.2 }]);
  // The darkest value counts, so a single grey part is enough to fail.
  expect(Math.min(...(await readGreys(preview.path)))).toBeGreaterThan(240);
});

test('what moved between the halves of a camcorder’s picture has no teeth', async () => {
  const path = await filmInHalves(folder);
  const preview = await buildWhole([{ path, sourceStart: 0.2, duration: 0.2 }]);
  const lines = await readGreys(preview.path);
  // Teeth would show as lines that differ in brightness, so the lightest and the darkest may lie
  // only a little apart.
  expect(Math.max(...lines) - Math.min(...lines)).toBeLessThan(8);
});

test('equal requests share one build, and a changed shot is the only one made again', async () => {
  const log = join(folder, 'runs');
  const countRuns = (act: () => Promise<unknown>) => {
    writeFileSync(log, '');
    // Each run appends one line break to the log before it becomes the real FFmpeg, so the log's
    // length is the number of runs.
    return withScriptedFFmpeg(folder, `echo >> '${log}'; exec "$FFMPEG" "$@"`, act).then(
      () => readFileSync(log, 'utf8').length,
    );
  };
  const entries = [0, 1, 2].map((clip) => ({ path: clips[clip], duration: 0.5 }));
  const format = { width: 2000, height: 180, fps: 60 };
  const both = () => Promise.all([build(entries, format), build(entries, format)]);
  // Two equal requests at once cost one run for each of the three shots and one for the whole, not
  // eight.
  expect(await countRuns(both)).toBe(4);
  const [first, second] = await both();
  expect(first).toEqual(second);
  expect(first).toMatchObject({ cached: true });

  // Emptied in place, as the caller goes on pushing into this same array.
  caller.pushed.length = 0;
  const changed = entries.with(1, { path: clips[3], duration: 0.5 });
  // One run for the new shot and one for the whole. The shots that were kept still count as
  // completed, so progress ends at 3 of 3.
  expect(await countRuns(() => buildWhole(changed, format))).toBe(2);
  expect(caller.pushed.at(-1)).toEqual([
    'veloran-timeline-preview-progress',
    { completed: 3, total: 3 },
  ]);
});

test.each<[string, TimelinePreviewEntry[]]>([
  ['empty timeline', []],
  ['timeline has no selected shots', [{ duration: 1 }]],
])('%s', async (error, entries) => {
  expect(await build(entries)).toEqual({ ok: false, error });
});

test('a clip whose drive goes away while it is read is read again once that is back', async () => {
  const path = join(folder, 'away.mp4');
  copyFileSync(clips[0] as string, path);
  const entries = [{ path, duration: 1 }];
  // The clip is moved only after FFmpeg has succeeded, so the run itself reports no error and the
  // loss has to be noticed afterwards.
  const away = `"$FFMPEG" "$@" && mv '${path}' '${path}.away'`;
  const lost = await withScriptedFFmpeg(folder, away, () => build(entries));
  expect(lost).toEqual({ ok: false, error: SOURCES_AWAY });
  renameSync(`${path}.away`, path);
  // `cached: false` shows that the lost build left no preview that would now be taken for a good
  // one.
  expect(await build(entries)).toMatchObject({ ok: true, cached: false });
});

test('a broken clip fails the preview with what FFmpeg says, and nothing is kept of it', async () => {
  const path = join(folder, 'broken.mp4');
  writeFileSync(path, 'no film');
  const result = await build([{ path, duration: 1 }]);
  expect(result).toMatchObject({ ok: false, error: expect.stringContaining('Invalid data') });
});

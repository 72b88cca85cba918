/*
 * Runs chapters from their source files to the finished film, mostly through the channels a page
 * calls and partly through the preparing and rendering functions themselves. One synthetic speech
 * is the yardstick: clips and recorders are cut from known seconds of it, and the sound of a
 * result is aligned with it again to see whether it lies where it was filmed. Clips, recorders and
 * the application's folders are made once and shared, so a test that damages a file works on a
 * copy. Other tests use flashes with sounds to compare picture and sound, or look at which files
 * are left on the disk.
 */
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { SOURCES_AWAY } from '../../common/bridge/renders.ts';
import type { LiveChapterResult } from '../../common/films/live-chapter.ts';
import { alignRecorders } from '../../common/sound/align-recorders.ts';
import { createReference } from '../../common/sound/sync-reference.ts';
import { callerOf, testApplication, testCaller } from '../../tests/support/application.ts';
import { BEAT, expectInSync, filmFlashes } from '../../tests/support/lip-sync.ts';
import { makeMedia, tone, video } from '../../tests/support/media.ts';
import { heardFar, record, speechLoudness } from '../../tests/support/speech.ts';
import { soundEnvelope } from '../tools/sound-envelope.ts';
import { joinChapters } from './join-chapters.ts';
import { liveChapterChannels } from './live-chapters.ts';
import { createLiveExportCache, markForExport } from './live-export-cache.ts';
import { prepareLive } from './prepare-live.ts';
import { renderLive } from './render-live.ts';
import { clearAtStart } from './unneeded-files.ts';

const page = testCaller();
const app = testApplication();
afterAll(app.remove);
const call = callerOf(app, liveChapterChannels, page);
const folder = app.folders.application;
const chapters = join(app.folders.userData, 'live-chapters');

/**
 * The loudness has 100 values a second, as the envelopes do, so index 3500 is second 35.
 */
const SAID = speechLoudness(70, 11);
const said = createReference(SAID);
/** What a camera films from so many seconds into the speech on. */
const film = (name: string, from: number, seconds: number) => {
  const picture = ['-f', 'lavfi', '-i', `color=teal:size=144x90:rate=30:duration=${seconds}`];
  return record(folder, name, heardFar(SAID, { from, seconds }), ...picture);
};

let clips: string[];
let recorders: string[];
beforeAll(async () => {
  // The clips cover seconds 3 to 13, 25 to 46 and 55 to 64 of the speech.
  clips = [await film('1.mp4', 3, 10), await film('2.mp4', 25, 21), await film('3.mkv', 55, 9)];
  // The first recorder stops at second 35 and the second begins at 36. The second clip runs across
  // that gap and so needs both of them, while the other two clips each lie within one.
  recorders = [
    await record(folder, 'a.wav', SAID.subarray(0, 3500)),
    await record(folder, 'b.wav', SAID.subarray(3600)),
  ];
});

/**
 * Narrows a reply to its successful form, and otherwise fails the test with the message that the
 * page would have been shown.
 */
const succeed = (reply: Awaited<ReturnType<typeof prepare>>): LiveChapterResult => {
  if (!reply.ok) throw new Error(reply.error);
  return reply;
};
/**
 * Every request uses the key 'party' unless told otherwise, so a second one from this page is
 * refused while the first is still running.
 */
const prepare = (request: Partial<Parameters<typeof call<'live-chapter-prepare'>>[1]> = {}) =>
  call('live-chapter-prepare', { key: 'party', files: clips, ...request });

test('a chapter with two recorders becomes one film, in sync to the end of its last clip', async () => {
  // This test's own source serves as a third recorder: it exists, but holds no sound. It has to
  // end up among the recorder errors without stopping the chapter.
  const prepared = succeed(await prepare({ recorders: [...recorders, __filename] }));
  const synced = prepared.sync.map(({ file, recorder }) => [file, recorder]);
  // The second clip is listed twice, once for each recorder that heard a part of it; which of them
  // comes first is left open.
  expect(synced).toEqual([
    [clips[0], recorders[0]],
    [clips[1], expect.anything()],
    [clips[1], expect.anything()],
    [clips[2], recorders[1]],
  ]);
  const report = JSON.parse(readFileSync(join(prepared.outputDir, 'sync-report.json'), 'utf8'));
  expect(report.recorderErrors).toMatchObject([{ file: __filename }]);

  // Giving the prepared chapter back asks for the render. The film lands in the folder of the
  // prepared sounds, which is why both are listed together below.
  const { moviePath = '' } = succeed(await prepare({ prepared }));
  expect(readdirSync(dirname(moviePath)).sort()).toEqual([
    ...['audio-0.wav', 'audio-1.wav', 'audio-2.wav', 'live.mp4', 'sync-report.json'],
  ]);
  const heard = await soundEnvelope(moviePath);
  expect(heard.length / 100).toBeCloseTo(prepared.duration, 1);
  // Each clip is cut out of the film's sound by its place on the timeline and looked up in the
  // speech. The second clip, for example, must be found at second 25 again, give or take 0.04
  // seconds.
  for (const [index, from] of [3, 25, 55].entries()) {
    const { tlStart = 0, tlEnd = 0 } = prepared.video[index] ?? {};
    const clip = heard.slice(Math.round(100 * tlStart), Math.floor(100 * tlEnd));
    const place = alignRecorders(clip, [said]);
    expect(Math.abs((place.offset ?? 0) - from)).toBeLessThan(0.04);
  }
  // One 100 comes from preparing and one from rendering; more would mean that the end is told
  // repeatedly.
  const told = page.pushed.map(([, payload]) => (payload as { pct: number }).pct);
  expect(told.filter((pct) => pct === 100)).toHaveLength(2);
});

test('sound that breaks off or is replaced while it is prepared, or whose drive is away, is no sound', async () => {
  const [clip = ''] = clips;
  const recorder = join(folder, 'breaks-off.wav');
  copyFileSync(recorders[0] as string, recorder);
  const preparation = { files: [clip], recorders: [recorder], outputDir: join(chapters, 'off') };
  const work = {
    signal: new AbortController().signal,
    // From here on the files are heard.
    onProgress: (fraction: number) => void (fraction > 0.02 && truncateSync(recorder, 100_000)),
  };
  // The recorder shrinks while it is being read. That has to fail as a source that is away, rather
  // than give a chapter with half its sound.
  await expect(prepareLive(preparation, work)).rejects.toThrow(SOURCES_AWAY);

  const [heard = '', other = ''] = recorders;
  // Puts the shortened recorder back in order before the next case.
  copyFileSync(heard, recorder);
  let isReplaced = false;
  const replaceOnce = (fraction: number) => {
    // It was listened to, and nothing is written yet.
    if (isReplaced || fraction < 0.4) return;
    // Set before the copy, so that later progress reports don't replace the file again.
    isReplaced = true;
    copyFileSync(other, recorder);
  };
  const replaced = prepareLive(preparation, { ...work, onProgress: replaceOnce });
  await expect(replaced).rejects.toThrow(SOURCES_AWAY);

  // This path exists nowhere, and the answer must be the same as for the two damaged recorders.
  const away = { ...preparation, recorders: ['/away.wav'] };
  await expect(prepareLive(away, work)).rejects.toThrow(SOURCES_AWAY);
});

test('clips of a hum keep their own sound: they lie nowhere, least of all where a recorder fell silent', async () => {
  const camcorder = ['-c:a', 'ac3', '-ar', '48000'];
  const files = await Promise.all(
    [3, 8].map((seconds) =>
      makeMedia(folder, `hum-${seconds}.mts`, ...tone(seconds), ...video(seconds), ...camcorder),
    ),
  );
  // The recorder goes on for 20 seconds after its speech ends, in pure silence. A hum that matches
  // nothing could be laid there by mistake and would then be mute.
  const silence = ['-af', 'apad=pad_dur=20'];
  const recorder = await makeMedia(folder, 'ended.wav', '-i', recorders[0] ?? '', ...silence);
  const result = succeed(await prepare({ files, recorders: [recorder] }));
  const { sync, audio } = result;
  expect(sync.map(({ status }) => status)).toEqual(['camera-audio', 'camera-audio']);
  // Whoever finds that it is another wedding's has it listened to anew.
  expect(result.recorders).toMatchObject([{ path: recorder, bytes: statSync(recorder).size }]);
  for (const { file } of audio) {
    // The first and last 0.2 seconds are left out. In between even the quietest value must be
    // loud, so a single silent stretch from the recorder would fail the test.
    const heard = (await soundEnvelope(file)).slice(20, -20);
    expect(Math.min(...heard)).toBeGreaterThan(1000);
  }
});

test('where a recorder’s battery was empty, the camera is heard, in time', async () => {
  const clip = await film('long.mp4', 5, 30);
  // The recorder is mute from second 15 to 27 of the speech. The clip starts at second 5, so the
  // gap lies at its seconds 10 to 22.
  const dead = ['-af', "volume=0:enable='between(t,15,27)'"];
  const recorder = await makeMedia(folder, 'dead.wav', '-i', recorders[0] ?? '', ...dead);
  const { audio, sync } = succeed(await prepare({ files: [clip], recorders: [recorder] }));
  expect(sync).toMatchObject([{ recorder }]);
  const heard = await soundEnvelope(audio[0]?.file ?? '');
  // Values 1000 to 2200 are exactly those 12 seconds. They must be found at 10 + 5 = 15 in the
  // speech, which can only come from the camera's own sound.
  const place = alignRecorders(heard.slice(1000, 2200), [said]);
  expect(Math.abs(place.offset - 15)).toBeLessThan(0.04);
});

test('lips stay with their words in every stretch of a recording', async () => {
  const file = await filmFlashes(folder, 'flashes.mp4');
  const outputDir = join(chapters, 'flashes');
  // Each holds a flash, and begins between two pictures.
  const video = [0, 1, 2, 3].map((index) => ({
    ...{ file, tlStart: index * 0.52, tlEnd: (index + 1) * 0.52, srcIn: index * BEAT + 0.285 },
  }));
  const clip = { path: file, duration: 9, hasVideo: true, hasAudio: true, sourcePlayable: true };
  const { moviePath = '' } = await renderLive(
    {
      ...{ video, audio: video, duration: 4 * 0.52, preparedFiles: [clip], outputDir },
      ...{ sync: [], syncWarning: null, hasRecorder: false, sourceLinked: true },
    },
    { signal: new AbortController().signal, onProgress: () => {} },
  );
  await expectInSync(moviePath, video.length);
});

// Trimming without resetting the timestamps makes one stream begin 0.45 seconds after the other.
// Treating both as if they started at zero would shift the lips by that much.
test.each([
  { late: 'sound', options: ['-af', 'atrim=start=0.45'], name: 'late.mp4' },
  { late: 'picture', options: ['-vf', 'trim=start=0.45'], name: 'late.mov' },
  { late: 'picture', options: ['-vf', 'trim=start=0.45', '-c:a', 'ac3'], name: 'late.mts' },
])('a recording whose $late begins later stays in sync: $name', async ({ options, name }) => {
  const file = await filmFlashes(folder, name, ...options);
  const work = { signal: new AbortController().signal, onProgress: () => {} };
  const whole = join(folder, `${name}.whole.mp4`);
  // The same recording goes through both ways of making a film: joined here, and prepared and
  // rendered as a chapter below.
  await joinChapters([{ name, path: file }], { target: whole, ...work });
  await expectInSync(whole, 9);
  // Given twice, the file has to be rendered, where a single one would be answered as it is. That
  // also doubles the flashes from 9 to 18.
  const files = [file, file];
  const prepared = await prepareLive(
    { files, recorders: [], outputDir: join(chapters, name) },
    work,
  );
  const { moviePath = '' } = await renderLive(prepared, work);
  await expectInSync(moviePath, 18);
});

test('without a recorder the originals play, and a film of them is made for an export only', async () => {
  const prepared = succeed(await prepare({ files: clips.slice(0, 1) }));
  expect(prepared).toMatchObject({ sync: [], sourceLinked: true, hasRecorder: false });
  expect(prepared.audio).toEqual([{ ...prepared.video[0], gainDb: 0 }]);
  // Without a recorder there are no sounds to write, so preparing doesn't even make the folder.
  expect(existsSync(prepared.outputDir)).toBe(false);
  const single = await prepare({ files: clips.slice(0, 1), prepared });
  // A single clip needs no film at all: the answer is the clip's own path.
  expect(single).toMatchObject({ ok: true, moviePath: clips[0] });

  const files = [clips[0], clips[0]] as string[];
  const twice = succeed(await prepare({ files }));
  const { moviePath = '' } = succeed(await prepare({ files, prepared: twice }));
  // The film lies in a new folder directly under that of the chapters, two steps up from the file.
  expect(dirname(dirname(moviePath))).toBe(chapters);
  const other = callerOf(app, liveChapterChannels, testCaller(2));
  // Only the page that had the film made may discard it, so the other page gets false and the film
  // is still there for the next line.
  expect(await other('live-chapter-discard-export', moviePath)).toBe(false);
  expect(await call('live-chapter-discard-export', moviePath)).toBe(true);
  expect(existsSync(dirname(moviePath))).toBe(false);
});

test('a cancelled chapter ends at once and leaves nothing', async () => {
  const prepared = succeed(await prepare({ recorders }));
  // The finished sounds are already in this folder. Cancelling a later render must leave exactly
  // these behind.
  const before = readdirSync(prepared.outputDir);
  for (const request of [{ recorders }, { prepared }]) {
    // Emptied so that the poll below waits for progress of this run and not of the one before.
    page.pushed.length = 0;
    const work = prepare(request);
    await expect.poll(() => page.pushed.length).toBeGreaterThan(1);
    // The refusal comes at once and leaves the running work alone, which is still there to be
    // cancelled afterwards.
    expect(await prepare(request)).toEqual({
      ...{ ok: false, error: 'This chapter is already processing.' },
    });
    const others = callerOf(app, liveChapterChannels, testCaller(3));
    await others('live-chapter-cancel', 'party');
    await call('live-chapter-cancel', 'party');
    expect(await work).toEqual({ ok: false, error: 'Cancelled' });
  }
  expect(readdirSync(prepared.outputDir)).toEqual(before);
});

// Six recorders are refused for their number before anyone looks for them. The last case is a
// relative path, which gets the same answer as a missing file.
test.each([
  ['Choose between 1 and 100 video files.', { files: [] }],
  ['Choose up to 5 recorder files.', { recorders: Array(6).fill('/a.wav') }],
  ['Connect the drive with the original files.', { files: ['/gone.mp4'] }],
  ['Connect the drive with the original files.', { files: ['live-chapters.ts'] }],
])('refuses with "%s"', async (error, request) => {
  expect(await prepare(request)).toEqual({ ok: false, error });
});

test('of all clips of a chapter the one is named that stops it', async () => {
  const broken = join(folder, 'broken.mp4');
  // The first 5000 bytes are too few for a film that can be read, though the file exists and
  // passes the first checks.
  writeFileSync(broken, readFileSync(clips[0] as string).subarray(0, 5000));
  for (const [file = '', reason] of [
    [broken, 'broken.mp4 could not be read. Check whether it still plays.'],
    [recorders[0], 'a.wav has no picture. Choose video files for this chapter.'],
  ]) {
    // The faulty file comes last, after three good ones, so the message must have picked it out by
    // name.
    const reply = await prepare({ files: [...clips, file] });
    expect(reply).toEqual({ ok: false, error: reason });
  }
});

test('a render never writes outside the folder of the chapters', async () => {
  const prepared = succeed(await prepare());
  // The three folders are one outside, one that leads out through '..', and the chapters' folder
  // itself, which would mix a film with the folders of all chapters.
  for (const outputDir of [folder, join(chapters, '..'), chapters])
    expect(await prepare({ prepared: { ...prepared, hasRecorder: true, outputDir } })).toEqual({
      ...{ ok: false, error: 'Add this chapter to the film first.' },
    });
});

test('a chapter’s sounds, a film’s rounds and a reel go once no project names them, and an export that still has them gets them again', async () => {
  const userData = join(folder, 'day');
  const ceremony = join(userData, 'ceremony-hd');
  mkdirSync(ceremony, { recursive: true });
  const made = ['kept', 'replaced', 'removed'].map((id) => join(userData, 'live-chapters', id));
  const work = { signal: new AbortController().signal, onProgress: () => {} };
  const files = clips.slice(0, 1);
  // The third folder is made as well, but only its files matter, so its result is not taken.
  const [kept, replaced] = (await Promise.all(
    made.map((outputDir) => prepareLive({ files, recorders, outputDir }, work)),
  )) as [LiveChapterResult, LiveChapterResult];
  const projects = join(userData, 'saved_projects');
  mkdirSync(projects);
  writeFileSync(join(projects, 'zaze_1.json'), JSON.stringify(kept));
  // The third chapter is named in a backup only, and that does not keep it.
  writeFileSync(join(projects, 'zaze_2.json.bak'), JSON.stringify({ removed: made[2] }));
  const films = join(userData, 'project-store/owner/projects');
  const rounds = join(userData, 'veloran-drafts');
  for (const made of [films, rounds]) mkdirSync(made, { recursive: true });
  // The name with spaces checks that a round is recognised by its whole path as the project has
  // it.
  for (const name of ['initial_a', 'initial_b', 'two words'])
    writeFileSync(join(rounds, `${name}.mp4`), name);
  writeFileSync(
    join(films, 'a.json'),
    JSON.stringify({
      rounds: ['initial_a.mp4', 'two words.mp4'].map((name) => join(rounds, name)),
    }),
  );
  const reels = join(userData, 'projects/reels');
  for (const id of ['reel_made', 'reel_killed']) mkdirSync(join(reels, id), { recursive: true });
  const outputPath = join(reels, 'reel_made/Noa & Dan · 45s.mp4');
  writeFileSync(join(projects, 'reel_1.json'), JSON.stringify({ type: 'reel', outputPath }));
  // An empty project can't tell which files it needs. Clearing then has to stop before it removes
  // anything, which the three remaining rounds prove.
  writeFileSync(join(films, 'b.json'), '');
  await expect(clearAtStart(userData)).rejects.toThrow('damaged');
  expect(readdirSync(rounds)).toHaveLength(3);
  rmSync(join(films, 'b.json'));
  // With the damaged project gone the same call goes through and leaves only what a project names.
  await clearAtStart(userData);
  expect(readdirSync(join(userData, 'live-chapters'))).toEqual(['kept']);
  expect(readdirSync(rounds).toSorted()).toEqual(['initial_a.mp4', 'two words.mp4']);
  expect(readdirSync(reels)).toEqual(['reel_made']);
  expect(existsSync(ceremony)).toBe(false);

  // The folder with this chapter's sounds was just removed. The render must make them again from
  // the sources, and the clip still has to begin at second 3 of the speech.
  const { moviePath = '' } = await renderLive(replaced, work);
  const place = alignRecorders(await soundEnvelope(moviePath), [said]);
  expect(Math.abs((place.offset ?? 0) - 3)).toBeLessThan(0.04);
});

test('a film for an export that a killed Tovix left is gone after the next start', async () => {
  // A userData of its own, because setting up the channels clears exports that were left there.
  const folders = { ...app.folders, userData: join(folder, 'killed') };
  const [chapter, left] = ['chapter', 'left'].map((id) =>
    join(folders.userData, 'live-chapters', id, 'live.mp4'),
  ) as [string, string];
  for (const film of [chapter, left]) {
    await markForExport(dirname(film));
    writeFileSync(film, 'film');
  }
  // Marking leaves a file 'for-export' in the folder. Without it this film counts as a chapter's
  // own and must survive the start.
  rmSync(join(dirname(chapter), 'for-export'));
  liveChapterChannels({ ...app, folders });
  // The clearing isn't awaited by the setup, so the test has to wait for its effect.
  await expect.poll(() => existsSync(dirname(left))).toBe(false);
  expect(existsSync(chapter)).toBe(true);
});

test('only films in a folder of their own are registered, and removed with their page', () => {
  const film = (name: string) => {
    const movie = join(chapters, name);
    mkdirSync(dirname(movie), { recursive: true });
    writeFileSync(movie, 'film');
    return movie;
  };
  const [saved, own, others] = ['saved', 'own', 'others'].map((id) => film(`${id}/live.mp4`)) as [
    string,
    string,
    string,
  ];
  const cache = createLiveExportCache(chapters);
  cache.register(1, own);
  cache.register(2, others);
  // A film must be called live.mp4 and lie exactly one folder deep. These are too high, too deep,
  // wrongly named and outside.
  for (const invalid of ['live.mp4', 'saved/deeper/live.mp4', 'saved/film.mp4', '../x/live.mp4'])
    expect(() => cache.register(1, join(chapters, invalid))).toThrow('Invalid');
  // In order: never registered, page 1's own, page 2's, and one that is already gone. Only the
  // second is removed and answers true.
  expect([saved, own, others, own].map((movie) => cache.release(1, movie))).toEqual([
    ...[false, true, false, false],
  ]);
  // Takes everything page 2 still has, as when that page closes; the film nobody registered stays.
  cache.releaseOwner(2);
  expect([saved, own, others].map(existsSync)).toEqual([true, false, false]);
});

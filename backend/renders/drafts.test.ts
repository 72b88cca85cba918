/*
 * Builds real films through the same channel that a page calls, then measures what came out:
 * frames, colours, numbers painted on pictures, loudness and streams. The tests share one
 * application folder, one song of 30 seconds and colour clips at three frame rates, all made once
 * before they run. Kept cuts and sections also outlive a test, so those that count FFmpeg's runs
 * need cuts that no earlier test has made. Scripts that stand in for FFmpeg count its runs, take a
 * source away or let it hang.
 */
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type DraftBuildRequest, SOURCES_AWAY } from '../../common/bridge/renders.ts';
import { applyColorPixels, normalizeColor } from '../../common/picture/color-grade.ts';
import type { DraftProgress } from '../../common/progress/film-progress.ts';
import { makeColourClips, readColourShots } from '../../scripts/sample/colour-clips.ts';
import { callerOf, testApplication, testCaller } from '../../tests/support/application.ts';
import { makeNumberedClip, readNumbers } from '../../tests/support/clips.ts';
import {
  BRIGHT_COLOURS,
  filmInHalves,
  filmPaper,
  makeMedia,
  readGreys,
  tone,
  video,
} from '../../tests/support/media.ts';
import { withScriptedFFmpeg } from '../../tests/support/scripted-ffmpeg.ts';
import { fileAccessChannels } from '../media/file-access.ts';
import { killAllChildren } from '../tools/children.ts';
import { probeMedia } from '../tools/probe-media.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';
import { silenceEvents } from '../tools/silence-log.ts';
import { draftChannels } from './drafts.ts';
import { musicBedChannels } from './music-bed.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;

/** After a subtraction. */
const LEFT_OF_0 = 0.1 + 0.2 - 0.3;

/** What black looks like among the clips' colours. */
const BLACK = 63;

/**
 * Set in beforeAll, so only code that runs within a test may read it.
 */
let song: string;
/** Clips of the same colours, by their frame rate. */
const clips = {} as Record<25 | 30 | 50, [string, string, string]>;

// Each frame rate has a folder of its own, as the three sets of clips are made alike and would
// otherwise share one place. Every clip lasts 3 seconds, which bounds the cuts below.
beforeAll(async () => {
  song = await makeMedia(folder, 'song.wav', ...tone(30));
  for (const fps of [25, 30, 50] as const) {
    mkdirSync(join(folder, `${fps}`));
    const made = await makeColourClips(join(folder, `${fps}`), 3, { fps, seconds: 3 });
    clips[fps] = made as [string, string, string];
  }
});

/**
 * Goes through the channel's handler, so errors arrive as a page would get them. Fields of the
 * request replace the defaults; a test that reads progress passes its own caller to see what was
 * pushed.
 */
const build = (request: Partial<DraftBuildRequest>, caller = testCaller()) =>
  callerOf(
    app,
    draftChannels,
    caller,
  )('veloran-build-draft', {
    cuts: [],
    songPath: song,
    round: 1,
    ...request,
  });

/**
 * Frames come from the count in the container and seconds from its format, so a wrong clock shows
 * even when the number of pictures is right.
 */
const lengthOf = async (film: string) => {
  const { streams, format } = await probeMedia(film, ['-show_streams', '-show_format']);
  const frames = Number(streams.find(({ codec_type }) => codec_type === 'video')?.nb_frames);
  return { frames, seconds: Number(format.duration) };
};

/** How often FFmpeg was started meanwhile. */
const countRuns = (act: () => Promise<unknown>): Promise<number> => {
  // The script adds one line feed for each start and then becomes the real FFmpeg, so the length
  // of the log is the number of runs. It is emptied first, as the same file serves every count.
  const log = join(folder, 'runs');
  writeFileSync(log, '');
  return withScriptedFFmpeg(folder, `echo >> '${log}'; exec "$FFMPEG" "$@"`, act).then(
    () => readFileSync(log, 'utf8').length,
  );
};

// The film runs at 25 frames a second, so the lengths give 13, 12, 60, 26, 1 and 20 frames: 132 in
// all, or 5.28 seconds. The slowed shot takes its 60 frames from its 2.4 seconds in the film, not
// from the source's rate of 50.
test('every cut lies on its frame, whatever its camera', async () => {
  const cuts = [
    { file: clips[25][0], start: 0.33, dur: 0.52 },
    { file: clips[30][1], start: 1.01, dur: 0.48 },
    { file: clips[50][2], start: 0.5, dur: 2.4, speed: 0.5, sourceDur: 2 },
    { file: clips[50][0], start: 2.5, dur: 1.04 },
    { file: clips[25][1], start: LEFT_OF_0, dur: 0.04 },
    { file: clips[25][2], start: 1, dur: 0.8, rotation: 90 },
  ];
  const { path } = await build({ cuts });
  expect(await readColourShots(path)).toEqual([
    { clip: 0, from: 0, to: 13 },
    { clip: 1, from: 13, to: 25 },
    { clip: 2, from: 25, to: 85 },
    { clip: 0, from: 85, to: 111 },
    { clip: 1, from: 111, to: 112 },
    { clip: 2, from: 112, to: 132 },
  ]);
  const { frames, seconds } = await lengthOf(path);
  expect(frames).toBe(132);
  expect(Math.abs(seconds - 5.28)).toBeLessThan(0.04);
});

// The first film begins at 11.72 s while picture 281 comes at 281 × 1001 / 24000 = 11.720042 s, so
// 280 still stands. In the second, a frame moves 0.04 × 0.8 = 0.032 s through the source: 1.504,
// 1.536, 1.568, 1.6 and 1.632 s at 30 pictures a second give 45, 46, 47, 48 and 48.
test('a frame shows the picture that stands when it begins, not one that comes a moment later', async () => {
  const phone = ['-c:v', 'libx264', '-crf', '20', '-video_track_timescale', '600'];
  const cuts = [
    // The 281st picture comes 42 µs after the first frame.
    {
      ...{ start: 11.72, dur: 0.2 },
      file: await makeNumberedClip(folder, 'cinema.mp4', { fps: 24_000 / 1001, frames: 300 }),
    },
    // The 48th comes with the fourth frame, and no tick of the phone's clock where reading begins.
    {
      ...{ start: 1.504, dur: 0.2, speed: 0.8 },
      file: await makeNumberedClip(folder, 'phone.mov', { fps: 30, frames: 60, encoder: phone }),
    },
  ];
  const { path } = await build({ cuts });
  expect(await readNumbers(path, 'crop=iw:ih/2:0:0')).toEqual([
    ...[280, 281, 282, 283, 284],
    ...[45, 46, 47, 48, 48],
  ]);
});

// Time in the file counts from its sound, which begins 0.08 s or two frames earlier. So 0.4 s is
// frame 10 of the file but picture 8, and 6.4 s is frame 160 but picture 158. The late cut shows
// that seeking far into the stream keeps the same offset.
test('a shot from a camcorder’s stream, which has no index, begins on its frame', async () => {
  const picture = await makeNumberedClip(folder, 'picture.ts', { group: 48, bFrames: 2 });
  // The camcorder's sound begins two frames before its picture.
  const media = ['-itsoffset', '0.08', '-i', picture, ...tone(8), '-c:v', 'copy', '-c:a', 'ac3'];
  const file = await makeMedia(folder, '00001.MTS', ...media);
  const cuts = [0.4, 6.4].map((start) => ({ file, start, dur: 0.12 }));
  const { path } = await build({ cuts });
  const numbers = await readNumbers(path, 'crop=iw:ih/2:0:0');
  expect(numbers).toEqual([8, 9, 10, 158, 159, 160]);
});

test('a shot where the camera left out all pictures lasts as long as any other', async () => {
  const whole = await makeNumberedClip(folder, 'whole.mp4', { frames: 75 });
  const gap = ['-vf', "select='not(between(n,26,49))'", '-fps_mode', 'passthrough'];
  const file = await makeMedia(folder, 'gap.mp4', '-i', whole, ...gap);
  const cuts = [0, 1.2, 2.4].map((start) => ({ file, start, dur: 0.4 }));
  const { path } = await build({ cuts });
  const numbers = await readNumbers(path, 'crop=iw:ih/2:0:0');
  expect(numbers).toHaveLength(30);
  expect(numbers.slice(20)).toEqual([60, 61, 62, 63, 64, 65, 66, 67, 68, 69]);
});

// In H.264, unit type 5 is a slice of a picture where decoding starts afresh, and type 7 holds the
// stream's parameters. The upright file has another size, colour matrix, range and chroma
// position, so parameters that followed a source would bring a second type 7.
test('a decoder sees one film, not a new one at each cut', async () => {
  const signed = ['-colorspace', 'smpte170m', '-color_range', 'pc', '-x264-params', 'chromaloc=2'];
  const upright = await makeMedia(folder, 'phone.mp4', ...video(1, '180x320'), ...signed);
  const files = [clips[25][0], upright, clips[30][1]];
  const { path } = await build({ cuts: files.map((file) => ({ file, start: 0, dur: 0.4 })) });
  // The stream is copied, not decoded, so the headers traced into the log are the film's own.
  const output = ['-map', '0:v', '-c', 'copy', '-bsf:v', 'trace_headers', '-f', 'null', '-'];
  const run = { inputs: [{ file: path }], output, verbose: true, keptErrors: 1e8 };
  const { log } = await runFFmpeg(run);
  const unitTypes = [...log.matchAll(/nal_unit_type .* = (\d+)/g)].map(([, type]) => type);
  expect(unitTypes.filter((type) => type === '5')).toHaveLength(1);
  expect(unitTypes.filter((type) => type === '7')).toHaveLength(1);
});

// The file says it is to be shown turned by 90 degrees. The first cut has no rotation and follows
// that; the second has 0, which is a choice by hand and not the same as none.
test('an upright shot stands within a landscape film, and one turned by hand forgets how it was held', async () => {
  const file = await makeNumberedClip(folder, 'held.mp4', { rotation: 90, frames: 25 });
  const cut = { file, start: 0, dur: 0.2 };
  const { path } = await build({ cuts: [cut, { ...cut, rotation: 0 }] });
  const { streams } = await probeMedia(path, ['-select_streams', 'v', '-show_streams']);
  expect(streams).toMatchObject([{ width: 320, height: 180 }]);
  // A film without side data counts as not turned, so no player may turn the finished picture once
  // more.
  const [turn] = streams[0]?.side_data_list ?? [];
  expect(Number(turn?.rotation ?? 0)).toBeCloseTo(0);

  // The upright shot is 180 high and 180 × 180 / 320 = 101.25 wide, cut out as 102 and turned back
  // before its numbers are read. The shot turned by hand fills the canvas and is read as it lies.
  // Each has 5 frames, hence the split at 5.
  const upperHalf = 'crop=iw:ih/2:0:0';
  const upright = await readNumbers(path, `crop=102:180,transpose=2,${upperHalf}`);
  expect(upright.slice(0, 5)).toEqual([0, 1, 2, 3, 4]);
  expect((await readNumbers(path, upperHalf)).slice(5)).toEqual([0, 1, 2, 3, 4]);
});

// The first two cuts are equal and have one key, so they share a file. Progress still counts them
// apart: three of three are done although two were rendered.
test('equal cuts are rendered once, and after a change only the shot that is new', async () => {
  const cutOf = (clip: 0 | 1 | 2, sectionId: string) => ({
    ...{ file: clips[25][clip], sectionId },
    ...{ start: 0.2, dur: 0.44 },
  });
  const cuts = [cutOf(0, 'a'), cutOf(0, 'a'), cutOf(1, 'b')];
  const caller = testCaller();
  // Two cuts, two sections, the film.
  expect(await countRuns(() => build({ cuts, progressId: 'p' }, caller))).toBe(5);

  const events = caller.pushed.map(([, event]) => event as DraftProgress);
  const whole = events.filter(({ scope }) => scope === 'highlights');
  expect(whole[0]).toMatchObject({ fraction: 0, stage: 'Preparing the film' });
  expect(whole.at(-1)).toMatchObject({ fraction: 1, done: 3, total: 3 });
  // Both scopes must begin at 0, end at 1 and never go back, or a progress bar would jump.
  for (const scope of ['highlights', 'film']) {
    const told = events.filter((event) => event.scope === scope);
    const fractions = told.map(({ fraction }) => fraction);
    expect([fractions[0], fractions.at(-1)]).toEqual([0, 1]);
    expect(fractions).toEqual(fractions.toSorted((a, b) => a - b));
  }

  // One cut, its section and the film make three runs; section a is found as it was.
  const changed = { cuts: cuts.with(2, cutOf(2, 'b')) };
  const rebuild = async () =>
    expect(await build(changed)).toMatchObject({ sectionsBuilt: 1, sectionsReused: 1 });
  expect(await countRuns(rebuild)).toBe(3);
  // Section b now comes before a. Neither key holds a place in the film, so only the film itself
  // is encoded again.
  const moved = { cuts: [...cuts.slice(2), ...cuts.slice(0, 2)] };
  const reorder = async () =>
    expect(await build(moved)).toMatchObject({ sectionsBuilt: 0, sectionsReused: 2 });
  expect(await countRuns(reorder)).toBe(1);
});

// Pictures end at 3 s, the song at 3.5 s and the film at 4 s. The pause from 0.92 to 1.2 s
// blackens frames 23 to 29 without moving what follows, and the last second, frames 75 to 99, is
// black too.
test('the film ends on its song, black where that pauses, with live sound over it', async () => {
  const cuts = clips[25].map((file) => ({ file, start: 0, dur: 1 }));
  const songEnding = {
    ...{ schema: 1, fps: 25, video_end: 3, audio_end: 3.5, output_end: 4 },
    join_blackouts: [{ start: 0.92, end: 1.2 }],
  };
  // It is heard a moment after its picture begins.
  const late = [...video(2), '-af', 'atrim=start=0.1'];
  const applause = await makeMedia(folder, 'applause.mkv', ...tone(2), ...late);
  // Placed from 3.7 to 3.9 s. The applause has no sound in its first 0.1 s, so it is heard from
  // 3.8 s only. The missing file must not stop the build.
  const sound = { inSec: LEFT_OF_0, outSec: 0.2, tlStartSec: 3.7 };
  const liveAudio = [
    { ...sound, path: applause },
    { ...sound, path: '/gone.mp4' },
    { ...sound, path: clips[25][0] },
  ];
  const { path, songEndPlan } = await build({ cuts, songEnding, liveAudio });
  expect(songEndPlan).toMatchObject({ videoEnd: 3, audioEnd: 3.5, outputEnd: 4 });
  expect(await readColourShots(path)).toEqual([
    { clip: 0, from: 0, to: 23 },
    { clip: BLACK, from: 23, to: 30 },
    { clip: 1, from: 30, to: 50 },
    { clip: 2, from: 50, to: 75 },
    { clip: BLACK, from: 75, to: 100 },
  ]);
  expect(Math.abs((await lengthOf(path)).seconds - 4)).toBeLessThan(0.04);

  const output = ['-af', 'silencedetect=noise=-50dB:d=0.05', '-f', 'null', '-'];
  const { log } = await runFFmpeg({ inputs: [{ file: path }], output, verbose: true });
  // Rounded to twentieths of a second. The song falls silent at 3.5, the applause breaks the
  // silence at 3.8, and it returns at 3.9.
  const silences = silenceEvents(log).map(({ time }) => Math.round(time * 20) / 20);
  expect(silences.slice(0, 3)).toEqual([3.5, 3.8, 3.9]);
  // The song goes on in its file: it does not break off.
  const peakAt = async (from: number) => {
    const part = ['-ss', String(from), '-t', '0.05', '-ac', '1', '-f', 's16le', '-'];
    const { output } = await runFFmpeg({ inputs: [{ file: path }], output: part });
    // Copied into a new array first: a Node buffer may be a view into a larger one, whose memory
    // need not begin with these samples.
    return Math.max(...new Int16Array(new Uint8Array(output).buffer));
  };
  // Just before its end at 3.5 s the song must have less than 0.3 of its earlier peak, so it fades
  // out.
  expect(await peakAt(3.44)).toBeLessThan(0.3 * (await peakAt(2.9)));
});

// The sound is there when the film is planned and is moved away after the first run that names it.
// The build must then fail, for a film kept without the toast would be found under the key of the
// whole one.
test('a film whose live sound goes away while it is made is not kept without it', async () => {
  const path = await makeMedia(folder, 'toast.wav', ...tone(1));
  const request = {
    cuts: [{ file: clips[25][0], start: 0, dur: 1 }],
    liveAudio: [{ path, inSec: 0, outSec: 0.5, tlStartSec: 0 }],
    requestKey: 'toast',
  };
  const away = `"$FFMPEG" "$@" && case "$*" in *toast.wav*) mv '${path}' '${path}.away';; esac`;
  const lost = withScriptedFFmpeg(folder, away, () => build(request));
  await expect(lost).rejects.toThrow(SOURCES_AWAY);
  renameSync(`${path}.away`, path);
  // Not cached here proves that the failed build left no film behind; the build after it finds the
  // one made now. The copied file has the same path but another content, and the film's key holds
  // the version of each live sound, so it is made anew.
  expect(await build(request)).not.toHaveProperty('cached');
  expect(await build(request)).toHaveProperty('cached');
  // Another wedding's toast is copied over it.
  copyFileSync(await makeMedia(folder, 'other.wav', ...tone(2)), path);
  expect(await build(request)).not.toHaveProperty('cached');
});

// The picture is one flat colour, so a single pixel tells the grade, and the expected value comes
// from the same function that colours pixels elsewhere. Quote and colon in the folder's name have
// a meaning in FFmpeg's filter syntax, where a bare path with them would be misread.
test('a graded shot has the colours that the board shows, whatever the folder is called', async () => {
  const { userData } = app.folders;
  app.folders.userData = join(folder, "O'Brien: films");
  const color = { ...normalizeColor(), temperature: 40, saturation: 140, exposure: 0.4 };
  const source = [200, 90, 60, 255];
  const hex = Buffer.from(source.slice(0, 3)).toString('hex');
  const colour = ['-f', 'lavfi', '-i', `color=0x${hex}:s=320x180:d=1,format=gbrp`];
  const hd = ['-vf', 'scale=out_color_matrix=bt709', '-pix_fmt', 'yuv420p', '-crf', '1'];
  const file = await makeMedia(folder, 'plain.mp4', ...colour, ...hd, '-colorspace', 'bt709');
  const { path } = await build({ cuts: [{ file, start: 0, dur: 0.2, color }] });
  // The later tests share these folders, so the usual one is put back.
  app.folders.userData = userData;

  const output = [
    '-frames:v',
    '1',
    '-vf',
    'crop=16:16',
    '-f',
    'rawvideo',
    '-pix_fmt',
    'rgb24',
    '-',
  ];
  const { output: pixel } = await runFFmpeg({ inputs: [{ file: path }], output });
  const shown = applyColorPixels(new Uint8ClampedArray(source), color);
  // Rounding to YUV and lossy encoding shift the values a little, hence up to 3 steps of 255 are
  // let through.
  for (const channel of [0, 1, 2])
    expect(Math.abs((pixel[channel] ?? 0) - (shown[channel] ?? 0))).toBeLessThan(4);
});

// White that is kept at its level in a bright source comes out grey in an ordinary film, so even
// the darkest value read has to be above 240.
test.each(BRIGHT_COLOURS)('paper that a phone filmed in %s is white, not grey', async (colours) => {
  const file = await filmPaper(folder, colours);
  const { path } = await build({ cuts: [{ file, start: 0, dur: 0.2 }] });
  expect(Math.min(...(await readGreys(path)))).toBeGreaterThan(240);
});

// Two halves taken at different moments would show as lines that alternate in brightness, so the
// spread between the lines is what is measured.
test('what moved between the halves of a camcorder’s picture has no teeth', async () => {
  const file = await filmInHalves(folder);
  const { path } = await build({ cuts: [{ file, start: 0.2, dur: 0.2 }] });
  const lines = await readGreys(path);
  expect(Math.max(...lines) - Math.min(...lines)).toBeLessThan(8);
});

// FFmpeg is replaced by a script that tells it has started and then sleeps, so the kill surely
// comes in the middle of a render.
test('a killed render leaves nothing half, and the next one goes on', async () => {
  const cuts = clips[50].map((file) => ({ file, start: 0.04, dur: 2 }));
  const caches = join(app.folders.userData, 'veloran-draft-cache');
  const started = join(folder, 'started');
  const script = `touch '${started}'; sleep 60`;
  const halted = withScriptedFFmpeg(folder, script, () => build({ cuts, round: 7 }));
  // Caught at once, as the build may fail while the test still waits for other things.
  const outcome = halted.catch((error: Error) => error.message);
  await vi.waitUntil(() => existsSync(started), 30_000);
  // Again and again: others may only be about to start.
  const killing = setInterval(killAllChildren, 50);
  const message = await outcome;
  // Stopped before the next build, whose processes it would kill as well.
  clearInterval(killing);
  expect(message).toBe('ffmpeg failed');
  expect(readdirSync(caches, { recursive: true }).join()).not.toContain('.part');
  // Three cuts of 2 seconds at 25 frames a second.
  expect((await lengthOf((await build({ cuts, round: 7 })).path)).frames).toBe(150);
});

// Song and film are named by what they are made from, so making them again must lead to the same
// paths. The request key matters here: without it the clock would be in the film's name.
test('what a power cut left half of is gone for its page, and made again', async () => {
  const call = callerOf(app, (app) => ({ ...fileAccessChannels(app), ...musicBedChannels(app) }));
  const isThere = (path: string) => call('check-files-exist', { paths: [path] });
  const cuts = clips[25].map((file) => ({ file, start: 0, dur: 1 }));
  const placed = { trimStart: 0, trimEnd: 3, startTime: 0, fadeIn: 0, fadeOut: 0, duration: 30 };
  const mix = () =>
    call('build-veloran-music-bed', { songs: [{ path: song, name: 'song', ...placed }] });
  const make = async () => {
    const { path: songPath = '' } = await mix();
    const request = { cuts, songPath, requestKey: 'initial-round:job_9' };
    return { songPath, film: (await build(request)).path };
  };
  const { songPath, film } = await make();
  const made = readdirSync(app.folders.userData, { recursive: true, encoding: 'utf8' })
    .filter((name) => /\.(mp4|wav)$/.test(name))
    .map((name) => join(app.folders.userData, name));
  // Every other file is cut to half its length and the rest keep their length but hold only zeros.
  // Neither a file's being there nor its size is thus enough to tell that it is whole.
  for (const [index, path] of made.entries()) {
    const { length } = readFileSync(path);
    if (index % 2) truncateSync(path, length >> 1);
    else writeFileSync(path, Buffer.alloc(length));
  }
  for (const path of [songPath, film]) expect(await isThere(path)).toEqual([false]);
  expect(await make()).toEqual({ songPath, film });
  for (const path of [songPath, film]) expect(await isThere(path)).toEqual([true]);
  expect(await lengthOf(film)).toMatchObject({ frames: 75 });
});

// The new clip has the same path but lasts 2 seconds, not 1. Size and time of change are in the
// cut's key, which is in the film's, so another path comes out.
test('the same request under the same key finds its film until a source changes', async () => {
  const file = await makeMedia(folder, 'changing.mp4', ...video(1));
  const request = { cuts: [{ file, start: 0, dur: 0.4 }], requestKey: 'initial-round:job_1' };
  const first = await build(request);
  expect(await build(request)).toMatchObject({ path: first.path, cached: true });
  await makeMedia(folder, 'changing.mp4', ...video(2));
  expect((await build(request)).path).not.toBe(first.path);
});

// Requests are functions because the table is read before beforeAll has made the song and the
// clips. In the last row, eleven cuts of 3 seconds make 33 while the song lasts 30, so the sound
// ends too early for the plan.
test.each<[string, () => Partial<DraftBuildRequest>]>([
  ['No source media', () => ({})],
  [
    'Source media is unavailable. Reconnect the original drive.',
    () => ({ cuts: [{ file: '/gone.mp4', start: 0, dur: 1 }] }),
  ],
  ['Source video is unavailable.', () => ({ cuts: [{ file: song, start: 0, dur: 1 }] })],
  [
    'The film cuts do not match the planned ending. Rebuild the song map.',
    () => ({
      cuts: [{ file: clips[25][0], start: 0, dur: 1 }],
      songEnding: { schema: 1, fps: 25, video_end: 2, audio_end: 2, output_end: 2 },
    }),
  ],
  [
    'The rendered film did not match its planned duration.',
    () => ({ cuts: Array(11).fill({ file: clips[25][0], start: 0, dur: 3 }) }),
  ],
])('%s', async (message, request) => {
  await expect(build(request())).rejects.toThrow(message);
});

/*
 * Sends whole render requests through the film channel, as a page would, and judges the answers
 * and the files that come out. Test clips of plain colours let a finished film be read back as a
 * list of shots, so cuts can be checked to the frame. planOf and requestFor build a valid request,
 * and the tests change the one part they are about. Where the run of FFmpeg itself matters, a
 * shell script takes its place to count starts, limit memory or remove a file. The tests share one
 * folder, so they give their films different names.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type HdRenderRequest, SOURCES_AWAY } from '../../common/bridge/renders.ts';
import type { RenderPlan } from '../../common/films/render-plan.ts';
import { makeColourClips, readColourShots } from '../../scripts/sample/colour-clips.ts';
import { callerOf, testApplication, testCaller } from '../../tests/support/application.ts';
import { makeNumberedClip } from '../../tests/support/clips.ts';
import { filmInHalves, filmPaper, makeMedia, readGreys, tone } from '../../tests/support/media.ts';
import { readXmeml } from '../../tests/support/read-timeline.ts';
import { withScriptedFFmpeg } from '../../tests/support/scripted-ffmpeg.ts';
import { probeMedia } from '../tools/probe-media.ts';
import { hdFilmChannels } from './hd-films.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;
const films = join(folder, 'films');

let clips: string[];
let song: string;
beforeAll(async () => {
  // At 50 frames a second the clips have twice the rate of the plan, so the film's frame counts
  // also show that the rate was changed.
  clips = await makeColourClips(folder, 3, { seconds: 4, fps: 50 });
  song = await makeMedia(folder, 'song.wav', ...tone(70));
});

/** Frames of the film, each clip in its turn from its own place. */
const CUTS = [17, 40, 8];

const PICTURE = 'fps=25,scale=640:360,setsar=1,format=yuv420p';

/**
 * Writes a plan as the service would: a chain for each cut, then ten frames of black, all joined
 * into [final]. Cuts take the three clips in turn, so any number of them needs the same five
 * inputs.
 */
const planOf = (cuts = CUTS): RenderPlan => {
  const chains = cuts.map((frames, index) => {
    // The clips begin at 0.5, 0.6 and 0.7 seconds. A cut of 50 frames from the third ends at 2.7,
    // well inside its four seconds.
    const start = 0.5 + (index % 3) * 0.1;
    const cut = `trim=start=${start}:end=${start + frames / 25},setpts=PTS-STARTPTS`;
    // Input 0 is the song, so the clips are inputs 1 to 3 and the black is input 4.
    return `[${(index % 3) + 1}:v]${cut},${PICTURE}[c${index}]`;
  });
  const labels = cuts.map((_, index) => `[c${index}]`).join('');
  const black = `[4:v]${PICTURE}[black]`;
  const joined = `${labels}[black]concat=n=${cuts.length + 1}:v=1:a=0[final]`;
  const names = ['C0001.mp4', 'C0002.mp4', 'C0003.mp4'];
  return {
    version: 2,
    inputs: [
      { type: 'song', name: 'song.wav' },
      ...names.map((name) => ({ type: 'clip' as const, name })),
      { type: 'black', size: '640x360', duration: 0.4 },
    ],
    filter_complex: [...chains, black, joined].join(';'),
    output_sec: cuts.reduce((sum, frames) => sum + frames, 10) / 25,
  };
};

const requestFor = (changes: Partial<HdRenderRequest> = {}): HdRenderRequest => ({
  spec: planOf(),
  clipMap: Object.fromEntries(clips.map((path, index) => [`C000${index + 1}.mp4`, path])),
  song1Path: song,
  ...changes,
});

/**
 * Changes replace whole fields of the request: a test that gives a clipMap has to list all the
 * clips it needs.
 */
const render = (changes: Partial<HdRenderRequest> = {}, caller = testCaller()) =>
  callerOf(app, hdFilmChannels, caller)('render-from-spec', requestFor(changes));

const pictureOf = async (film: string) => (await probeMedia(film, ['-show_streams'])).streams[0];

test('the film has the plan’s cuts to the frame, at full size, with its song', async () => {
  const caller = testCaller();
  const outPath = join(films, 'whole.mp4');
  // Null for both maps must count as no choice, not as a map that is refused.
  const spec = { ...planOf(), map_v: null, map_a: null };
  const result = await render({ outPath, spec }, caller);
  expect(result).toMatchObject({ ok: true, outPath, xmlPath: null });
  const shots = await readColourShots(outPath);
  // The shots after these three are left out, since the plan ends in black, which is none of the
  // clips.
  expect(shots.slice(0, 3).map(({ clip, from, to }) => [clip, to - from])).toEqual(
    CUTS.map((frames, clip) => [clip, frames]),
  );
  const { streams } = await probeMedia(outPath, ['-show_streams']);
  // 17, 40 and 8 frames of clips and 10 of black make 75.
  expect(streams).toMatchObject([
    { width: 640, height: 360, nb_frames: '75' },
    { codec_name: 'aac' },
  ]);
  // Progress pushed to the page stops at 99; the answer itself tells that the film is there.
  const told = caller.pushed.map(([event, payload]) => [event, (payload as { pct: number }).pct]);
  // Without this the loop below would pass on an empty list.
  expect(told.length).toBeGreaterThan(0);
  for (const [event, pct] of told) {
    expect(event).toBe('render-progress');
    expect(pct).toBeLessThanOrEqual(99);
  }
});

test.each([
  ['turned by FFmpeg for an old plan', undefined, 180, 320],
  ['left to a newer plan to turn', 2, 320, 180],
])('a clip held upright is %s', async (_how, version, width, height) => {
  const file = await makeNumberedClip(folder, 'upright.mp4', { frames: 10, rotation: 90 });
  const inputs = [{ type: 'clip', name: 'U.MP4' }, { type: 'song' }];
  // The clip is input 0 this time, so the song has to be named as 1:a. The null filter changes
  // nothing, and the size of the film shows who turned the picture.
  const spec = { version, inputs, filter_complex: '[0:v]null[final]', map_a: '1:a' };
  const outPath = join(films, `upright-${version}.mp4`);
  await render({ spec, outPath, clipMap: { 'U.MP4': file } });
  expect(await pictureOf(outPath)).toMatchObject({ width, height });
});

test('paper that a phone filmed is white, and a camcorder’s picture has no teeth', async () => {
  // Puts the given clip in the place of the first and reads the greys of the finished film.
  const firstLines = async (clip: string) => {
    const outPath = join(films, basename(clip));
    const clipMap = { ...requestFor().clipMap, 'C0001.mp4': clip };
    expect(await render({ clipMap, outPath })).toMatchObject({ ok: true });
    return readGreys(outPath);
  };
  // FFmpeg's name arib-std-b67 stands for HLG, whose white lies lower than that of ordinary video.
  // Even the darkest value must come out above 240.
  expect(Math.min(...(await firstLines(await filmPaper(folder, 'arib-std-b67'))))).toBeGreaterThan(
    240,
  );
  // Lines from two moments would differ in brightness where they alternate; a spread below 8 means
  // that the halves were brought together.
  const lines = await firstLines(await filmInHalves(folder));
  expect(Math.max(...lines) - Math.min(...lines)).toBeLessThan(8);
});

test('without a path the film takes a free name among the downloads', async () => {
  const day = join(folder, '2024-06-15 דנה ועומר');
  // The day in the film's name comes from this folder's name. The clip is not in the plan, so it
  // does not count as missing although there is no such file.
  const clipMap = { ...requestFor().clipMap, unused: join(day, 'C0009.MP4') };
  const names = ['15.06.2024 - Highlights.mp4', '15.06.2024 - Highlights (2).mp4'];
  // One after the other: the second film gets its (2) because the first already lies there.
  for (const name of names)
    expect(await render({ clipMap })).toMatchObject({
      outPath: join(app.folders.downloads, 'Tovix — highlights', name),
    });
});

test.each(['mp4', 'mkv', 'mxf', 'mts'])(
  'a shot late in a long %s clip begins on its frame',
  async (ending) => {
    // Six clips of four seconds, the three colours twice over, make 24 seconds: from 16 to 20 it
    // is clip 1, from 20 to 24 clip 2.
    const inputs = [...clips, ...clips].flatMap((path) => ['-i', path]);
    // FFmpeg writes an MXF file that begins with a later picture a frame late.
    const later = ['-bf', ending === 'mxf' ? '0' : '2'];
    // A key picture comes only every 90 frames, or 1.8 seconds, so a shot that starts between two
    // of them must be decoded from the one before.
    const coding = ['-filter_complex', 'concat=n=6', '-g', '90', ...later, '-pix_fmt', 'yuv420p'];
    const file = await makeMedia(folder, `long.${ending}`, ...inputs, ...coding);
    const cut = (place: number, start: number) =>
      `[${place}:v]trim=start=${start}:duration=1,setpts=PTS-STARTPTS[c${place}]`;
    // Both starts lie between two frames. From 19.795 the first frame is the one at 19.80, which
    // leaves 10 frames of clip 1 before clip 2 begins at 20.
    const spec = {
      inputs: [{ type: 'song' }, { type: 'clip', name: 'long' }, { type: 'clip', name: 'long' }],
      filter_complex: `${cut(1, 19.795)};${cut(2, 3.895)};[c1][c2]concat[joined];[joined]fps=50[final]`,
    };
    const outPath = join(films, `late-${ending}.mp4`);
    await render({ spec, clipMap: { long: file }, outPath });
    // The second cut starts with the frame at 3.90: five frames of clip 0, then 45 of clip 1. A
    // seek that is one frame off would move these borders.
    expect(await readColourShots(outPath)).toEqual([
      { clip: 1, from: 0, to: 10 },
      { clip: 2, from: 10, to: 50 },
      { clip: 0, from: 50, to: 55 },
      { clip: 1, from: 55, to: 100 },
    ]);
  },
);

test('a film of many cuts, each of which opens its clip, needs no great memory', async () => {
  // Eighty names lead to the same file, yet each is an input of its own, as in a film with that
  // many clips.
  const cuts = Array.from({ length: 80 }, (_, index) => `c${index}.mp4`);
  const chains = cuts.map((_, index) => `[${index + 1}:v]fps=25,trim=end_frame=2[c${index}]`);
  const labels = cuts.map((_, index) => `[c${index}]`).join('');
  const spec = {
    inputs: [{ type: 'song' }, ...cuts.map((name) => ({ type: 'clip', name }))],
    filter_complex: `${chains.join(';')};${labels}concat=n=${cuts.length}[final]`,
  };
  const clipMap = Object.fromEntries(cuts.map((name) => [name, clips[0] as string]));
  const outPath = join(films, 'many.mp4');
  // The shell counts this limit in kilobytes, so FFmpeg may have about 2.5 gigabytes of data. If
  // it asks for more it fails, and so does the render.
  const made = await withScriptedFFmpeg(folder, 'ulimit -d 2500000; exec "$FFMPEG" "$@"', () =>
    render({ spec, clipMap, outPath }),
  );
  expect(made).toMatchObject({ ok: true });
  // Eighty cuts of two frames.
  expect(await pictureOf(outPath)).toMatchObject({ nb_frames: '160' });
});

test('a page that is loaded anew waits for the film that is being made', async () => {
  const runs = join(folder, 'runs');
  const outPath = join(films, 'again.mp4');
  // The script adds one line break to the file at each start of FFmpeg, then hands over to the
  // real program.
  await withScriptedFFmpeg(folder, `echo >> '${runs}'; exec "$FFMPEG" "$@"`, () =>
    Promise.all([render({ outPath }), render({ outPath })]),
  );
  // One line break for two requests with the same path: the second joined the first, and the whole
  // film took a single run. A second start would leave two.
  expect(readFileSync(runs, 'utf8')).toBe('\n');
});

test('missing originals are refused with their names, each once, the second song among them', async () => {
  // C0003.mp4 now stands twice in the plan and has no entry in the clip map, while C0002.mp4 has
  // one that leads nowhere. With the second song, which has no path, that makes three.
  const cutAgain = { type: 'clip', name: 'C0003.mp4' };
  const spec = { ...planOf(), inputs: [...planOf().inputs, cutAgain, { type: 'song2' }] };
  const clipMap = { 'C0001.mp4': clips[0] as string, 'C0002.mp4': '/gone/C0002.mp4' };
  expect(await render({ spec, clipMap })).toEqual({
    ok: false,
    code: 'missing_files',
    error: '3 source files are missing — reconnect the drive and try again',
    missing: ['C0002.mp4', 'C0003.mp4', 'song2'],
  });
});

test('another card’s clip in the place of a film’s own is missing, too', async () => {
  const [own = '', replaced = ''] = clips;
  // The first clip has the size the page remembers and passes. The second lasts four seconds, not
  // nine, so a file with the right name is still reported.
  const sources = { [own]: { bytes: statSync(own).size }, [replaced]: { duration: 9 } };
  expect(await render({ sources })).toMatchObject({ missing: ['C0002.mp4'] });
});

/** Filters and options that open files, programs or the network. */
const HOSTILE = [
  ...['movie=secret.mp4', 'amovie=secret.mp4', 'subtitles=a.srt', 'ass=a.ass', 'drawtext=text=a'],
  ...['frei0r=glow', 'ladspa=f=a', 'lv2=p=a', 'libvmaf=log_path=a', 'metadata=mode=print:file=a'],
  ...['ametadata=print:file=a', 'sendcmd=f=a', 'asendcmd=f=a', 'zmq', 'azmq', 'lut1d=a.cube'],
  ...['lut3d=a.cube', 'removelogo=a.png', 'psnr=stats_file=a', 'vidstabdetect=result=a'],
  ...['vidstabtransform=input=a', 'signature=filename=a', 'sofalizer=sofa=a', 'arnndn=m=a'],
  ...['lensfun=db_path=a', 'ocr=datapath=a', 'dnn_processing=model=a', 'haldclutsrc,openclsrc=a'],
];

/** As a server that was taken over would hide them. */
const DISGUISES: ((filter: string) => string)[] = [
  (filter) => filter,
  (filter) => filter.toUpperCase(),
  (filter) => `[1:v]null[a];[a] \n ${filter}[final]`,
  (filter) => `${filter.slice(0, 2)}\\${filter.slice(2)}`,
  (filter) => `'${filter.slice(0, 3)}'${filter.slice(3)}`,
  (filter) => filter.replace(/^\w+/, '$&@mine'),
  (filter) => `scale=640:360,${filter}`,
  (filter) => `[1:v]trim=end=1[final];[2:v]${filter}[rest]`,
];

test('plans that reach out are refused before FFmpeg starts, in every disguise', async () => {
  const started = join(folder, 'started');
  const plan = planOf();
  // 28 filters in 8 disguises make 224 graphs. The fourth disguise turns movie into mo\vie, the
  // fifth into 'mov'ie, which FFmpeg reads as the same name.
  const graphs = HOSTILE.flatMap((filter) => DISGUISES.map((disguise) => disguise(filter)));
  // Maps and the fields of a black input are text from the plan as well, so they get the same
  // refusal as a graph.
  const refused = [
    ...graphs.map((filter_complex) => ({ ...plan, filter_complex })),
    { ...plan, map_v: '[final]; x' },
    { ...plan, map_a: '0:a -f tee' },
    { ...plan, inputs: [{ type: 'black', size: '8x8:duration=9,movie=a' }] },
    { ...plan, inputs: [{ type: 'black', duration: '1,movie=a' }] },
    { ...plan, inputs: [{ type: 'black', duration: -1 }] },
  ];
  // Guards the test itself: if the lists above came out empty, the loop would prove little.
  expect(refused.length).toBeGreaterThan(200);
  await withScriptedFFmpeg(folder, `touch '${started}'`, async () => {
    // The plan stands beside its answer so that a failure shows which one got through.
    for (const spec of refused)
      expect([spec, await render({ spec })]).toMatchObject([{}, { code: 'unsafe_spec' }]);
    // A plan without a list of inputs or without a graph gets a code of its own, apart from one
    // that reaches out.
    for (const spec of [null, {}, { ...plan, inputs: {} }, { ...plan, filter_complex: '' }])
      expect(await render({ spec })).toMatchObject({ code: 'bad_spec' });
  });
  // The script would have left this file at the first start of FFmpeg.
  expect(existsSync(started)).toBe(false);
});

test('a timeline of the same cuts and songs lies beside the film, whatever the film is called', async () => {
  const spec = { ...planOf([25]), filter_complex: '[1:v]trim=end=1[final]' };
  const row = (file: string) => ({ file, start_in_file: 0.4, duration: 1 });
  // The first name has a folder and another case, and is found in capitals; the second is found in
  // small letters. The third is not in the map and drops out of the timeline, but does not stop
  // the film.
  const selectedClips = ['cut/c0001.MP4', 'C0002.MP4', 'unknown.mp4'].map(row);
  const clipMap = { 'C0001.MP4': clips[0] as string, 'c0002.mp4': clips[1] as string };
  const request = {
    spec: { ...spec, inputs: [{ type: 'song' }, { type: 'clip', name: 'C0001.MP4' }] },
    clipMap,
    xml: { selectedClips, songs: [{ path: song, inSec: 2, outSec: 3, tlStartSec: 1 }] },
  };
  // Only an ending of .mp4, in any case, is replaced. A film called B.xml gets B.xml.xml, since a
  // timeline under the film's own name would overwrite it.
  const named = [
    ['A.MP4', 'A.xml'],
    ['B.xml', 'B.xml.xml'],
  ] as const;
  for (const [film, timeline] of named) {
    const outPath = join(films, film);
    const xmlPath = join(films, timeline);
    expect(await render({ ...request, outPath })).toMatchObject({ ok: true, outPath, xmlPath });
    // Read after the timeline was written, so it shows that the film is still a film.
    expect(await pictureOf(outPath)).toMatchObject({ codec_name: 'h264' });
  }
  const { cuts } = readXmeml(readFileSync(join(films, 'A.xml'), 'utf8'));
  const pictures = cuts.filter(({ kind }) => kind === 'video');
  // The cuts lie end to end: the first second is one clip, the next second the other.
  expect(pictures).toMatchObject([
    { file: clips[0], sourceIn: 0.4, start: 0, end: 1 },
    { file: clips[1], sourceIn: 0.4, start: 1, end: 2 },
  ]);
  expect(cuts.find(({ file }) => file === song)).toMatchObject({ sourceIn: 2, start: 1 });
});

test('a clip’s name cannot lead out of the clips that the page gave', async () => {
  // The first two names are found on any plain object, and the third is the path of a real file.
  // None is an entry of the clip map, so none may be opened.
  const inputs = ['__proto__', 'constructor', song].map((name) => ({ type: 'clip', name }));
  expect(await render({ spec: { ...planOf(), inputs } })).toMatchObject({ code: 'missing_files' });
});

test('a render that fails tells why and leaves no film', async () => {
  const outPath = join(films, 'failed.mp4');
  // The map is well formed and passes the guard, but no chain has that label, so it is FFmpeg that
  // fails.
  const failed = await render({ outPath, spec: { ...planOf(), map_v: '[nothing]' } });
  expect(failed).toMatchObject({
    code: 'render_failed',
    error: expect.stringMatching(/^ffmpeg 1:/),
  });
  // Neither the film nor a work file may stay behind.
  expect(readdirSync(films).filter((name) => /failed|part/.test(name))).toEqual([]);
});

test('a drive that goes away while the film is made leaves no film cut short', async () => {
  const outPath = join(films, 'short.mp4');
  const away = join(folder, 'away.mp4');
  // A copy, because the script deletes it and the other tests still need the clip.
  copyFileSync(clips[0] as string, away);
  const clipMap = { ...requestFor().clipMap, 'C0001.mp4': away };
  // There is no exec here: the shell has to live on to remove the clip once FFmpeg has succeeded.
  // The render then has a finished file, yet must not trust it, since a source went away
  // meanwhile.
  const made = await withScriptedFFmpeg(folder, `"$FFMPEG" "$@" && rm '${away}'`, () =>
    render({ outPath, clipMap }),
  );
  expect(made).toMatchObject({ code: 'render_failed', error: SOURCES_AWAY });
  expect(existsSync(outPath)).toBe(false);
});

test('killed at any moment it leaves no film that counts, and the next start makes it', async () => {
  const target = join(folder, 'killed');
  mkdirSync(target);
  const outPath = join(target, 'film.mp4');
  // Thirty cuts of 50 frames make a minute of film, long enough to be stopped halfway.
  const request = requestFor({ outPath, spec: planOf(Array(30).fill(50)) });
  // A process of its own, since SIGKILL leaves no time to tidy up and would end the tests as well.
  const program = join(import.meta.dirname, '../../tests/support/hd-render-process.ts');
  for (const killAt of [0, 60]) {
    const args = ['--import', 'tsx', program, JSON.stringify(request)];
    const child = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] });
    // The child prints numbers as it goes. The first round kills it at the first number, the
    // second once 60 is reached.
    child.stdout.on('data', (told) => Number.parseInt(told, 10) >= killAt && child.kill('SIGKILL'));
    // The second value of close is the signal. A child that ended by itself would have null here,
    // and the test would fail instead of proving nothing.
    expect((await once(child, 'close'))[1]).toBe('SIGKILL');
    expect(existsSync(outPath)).toBe(false);
  }
  // Something must have been left behind, or the sweep checked below would have had nothing to do.
  expect(readdirSync(target).length).toBeGreaterThan(0);
  expect(await render({ outPath })).toMatchObject({ ok: true });
  // The next render to the same path clears away what the killed ones left.
  expect(readdirSync(target)).toEqual(['film.mp4']);
});

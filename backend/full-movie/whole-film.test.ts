/*
 * Runs the channels that export the whole film, hold a chapter's film and open the timeline in an
 * editor, on small media made for the purpose. The save dialog gives the same `target` each time.
 * The tests share the folder, the target and the three films, so those that depend on an empty
 * place remove the target first, and one that renames a film puts it back. Results are read from
 * the written files as well as from the replies.
 */
import { randomUUID } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  watch,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ChapterFilm, TimelineChapter } from '../../common/bridge/full-movie.ts';
import { callerOf, testApplication, testCaller } from '../../tests/support/application.ts';
import { filmInHalves, makeMedia, readGreys, tone } from '../../tests/support/media.ts';
import { readXmeml } from '../../tests/support/read-timeline.ts';
import { elementsOf, parseXml } from '../../tests/support/xml.ts';
import { planJoins, visibleRanges } from '../timelines/full-movie/full-movie-joins.ts';
import { probeMedia } from '../tools/probe-media.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';
import { HELD_FILMS, heldFilmChannels } from './held-films.ts';
import { wholeFilmExportChannels } from './whole-film-export.ts';
import { wholeFilmTimelineChannels } from './whole-film-timeline.ts';

const page = testCaller();
const app = testApplication();
afterAll(app.remove);
/**
 * The three features are merged into one set of handlers, so a test can hold a film and export it
 * within the same application.
 */
const call = callerOf(
  app,
  (app) => ({
    ...wholeFilmExportChannels(app),
    ...wholeFilmTimelineChannels(app),
    ...heldFilmChannels(app),
  }),
  page,
);

const folder = app.folders.application;
const target = join(folder, 'Whole film.mp4');
/**
 * Collects what the dialog was offered and is not emptied between tests. The check for exactly one
 * entry therefore holds only before another test has asked for a place.
 */
const asked: (string | undefined)[] = [];
app.dialogs.save = async ({ defaultPath }) => {
  asked.push(defaultPath);
  return target;
};

/** One colour: the encoder has little to do for a frame of full size. */
const plain = (seconds: number): string[] => [
  ...['-f', 'lavfi', '-i', `color=teal:size=160x90:rate=25:duration=${seconds}`],
];

let films: string[];
let recorder: string;
beforeAll(async () => {
  // Later tests choose by position: 0 is 4 s long with a tone, 1 is 4 s without one, 2 is 3 s with
  // a tone.
  films = await Promise.all([
    makeMedia(folder, 'intro.mp4', ...tone(4), ...plain(4)),
    makeMedia(folder, 'ceremony.mov', ...plain(4)),
    makeMedia(folder, 'party.mp4', ...tone(3), ...plain(3)),
  ]);
  recorder = await makeMedia(folder, 'REC 1.wav', ...tone(5));
});
/**
 * Only the first film gets the given segments; the others get null.
 */
const filmsWith = (segments?: ChapterFilm['segments']): ChapterFilm[] =>
  films.map((path, index) => ({ name: basename(path), path, segments: index ? null : segments }));

test('three chapters become one film, shorter by their two joins', async () => {
  const saved = join(app.folders.userData, 'saved_projects/movie.json');
  mkdirSync(dirname(saved), { recursive: true });
  const project = { ownerId: 'usr_test', name: 'Ana & Leo' };
  writeFileSync(saved, JSON.stringify(project));
  const result = await call('full-movie-export', {
    ...{ sources: [], films: filmsWith(), suggestedName: 'A/B: day', projectId: 'movie' },
  });
  expect(result).toEqual({ ok: true, file: target });
  // The path of the film is added to the saved project, and the fields it had stay as they were.
  expect(JSON.parse(readFileSync(saved, 'utf8'))).toEqual({ ...project, outputPath: target });
  // The slash and the colon of the suggested name are each replaced by a hyphen in the name
  // offered.
  expect(asked).toEqual([join(app.folders.desktop, 'A-B- day.mp4')]);
  const { streams = [] } = await probeMedia(target, ['-show_streams']);
  // Half of what stays clear of a second: 1.48 s of the first two, 1 s of the last.
  for (const { duration } of streams) expect(Number(duration)).toBeCloseTo(4 + 4 + 3 - 1.48 - 1, 1);
  // The list must have exactly these two entries: one picture of full size, although the films are
  // 160x90, and one sound, although the second film has none.
  expect(streams).toMatchObject([{ width: 1920, height: 1080 }, { codec_type: 'audio' }]);
  const told = page.pushed.map(([, payload]) => (payload as { pct: number }).pct);
  expect(told.at(-1)).toBe(100);
});

test('the recording of a camcorder has no teeth', async () => {
  const path = await filmInHalves(folder);
  const films = [{ name: 'Toast', path }];
  expect(await call('full-movie-export', { sources: [], films })).toMatchObject({ ok: true });
  const lines = await readGreys(target);
  // Teeth would show as lines of different grey, so the lightest and the darkest value must lie
  // close together.
  expect(Math.max(...lines) - Math.min(...lines)).toBeLessThan(8);
});

test('nine recordings are joined in groups, as one run joins them', async () => {
  // Each has a colour and a tone of its own, in turn.
  const colours = ['red', 'lime', 'blue'];
  // Each colour fills one of the three channels of a pixel. It is lime because ffmpeg's green
  // reaches only 128, which is not above the limit used below. The sound is a constant level of
  // 0.1, 0.2 or 0.3, and ALAC keeps it without loss, so a single sample tells which clips are
  // heard.
  const clips = await Promise.all(
    colours.map((colour, index) =>
      makeMedia(
        ...([folder, `${colour}.mp4`, '-f', 'lavfi', '-i'] as const),
        ...[`color=${colour}:size=160x90:rate=25:duration=2`, '-f', 'lavfi', '-i'],
        ...[`aevalsrc=0.${index + 1}:s=48000:duration=2`, '-c:a', 'alac'],
      ),
    ),
  );
  const films = Array.from({ length: 9 }, (_, index) => {
    const path = clips[index % 3] as string;
    return { name: '', path, segments: [{ sourceStart: 0, duration: 2 }] };
  });
  // The watch must begin before the export. A set is used because one file can cause several
  // events.
  const written = new Set<string | null>();
  const drive = watch(folder, (_event, name) => name?.endsWith('.part.mp4') && written.add(name));
  expect(await call('full-movie-export', { sources: [], films })).toMatchObject({ ok: true });
  drive.close();
  // A drive with room for the film has none for its pictures beside it.
  expect(written.size).toBe(1);

  // The expected joins come from the planner itself; what follows compares the finished film with
  // that plan, frame by frame and then sample by sample.
  const plan = planJoins(films.map((_, chapterIndex) => ({ duration: 2, chapterIndex })));
  // Each frame is shrunk to one pixel of three bytes, so the frame number times 3 is where its
  // colour begins.
  const { output: dots } = await runFFmpeg({
    inputs: [{ file: target }],
    output: ['-vf', 'scale=1:1,format=rgb24', '-an', '-f', 'rawvideo', '-'],
  });
  // Gives 0, 1 or 2 for the channel that is brighter than half, which is also the place of the
  // clip in `colours`.
  const seen = Array.from({ length: dots.length / 3 }, (_, frame) =>
    [0, 1, 2].find((part) => (dots[frame * 3 + part] as number) > 128),
  );
  // A visible range of 1.2 s becomes 30 frames at 25 a second, each marked with the clip that
  // should be seen there.
  const planned = visibleRanges(plan).flatMap(({ start, end }, index) =>
    Array<number>(Math.round((end - start) * 25)).fill(index % 3),
  );
  expect(seen).toEqual(planned);

  // One channel of 100 samples a second at two bytes each: 200 bytes make a second.
  const { output: sound } = await runFFmpeg({
    inputs: [{ file: target }],
    output: ['-vn', '-ac', '1', '-ar', '100', '-f', 's16le', '-'],
  });
  const end = plan.at(-1)?.end ?? 0;
  expect(sound.length / 200).toBeCloseTo(end, 1);
  // Adds up the clips that sound at a moment, with straight fades. Half a second into a fade of 1
  // s, a clip with the level 0.2 adds 0.1.
  const gainAt = (time: number) =>
    plan.reduce((sum, { start, end, fadeIn, fadeOut }, index) => {
      if (time < start || time > end) return sum;
      // A fade of 0 is taken as 0.01 s; at the very start of the clip 0 / 0 would otherwise make
      // the sum NaN.
      const gain = Math.min(1, (time - start) / (fadeIn || 0.01), (end - time) / (fadeOut || 0.01));
      return sum + (gain * ((index % 3) + 1)) / 10;
    }, 0);
  // One probe each tenth of a second, clear of both ends: a film of 10 s is heard at 98 moments,
  // from 0.1 to 9.8 s.
  const wrong = Array.from({ length: Math.floor((end - 0.2) * 10) }, (_, tenth) => {
    const time = 0.1 + tenth / 10;
    // Two bytes a sample: the moment 0.5 s is sample 50, at byte 100. The division brings it to
    // the scale of the levels above.
    return Math.abs(sound.readInt16LE(Math.round(time * 100) * 2) / 32_768 - gainAt(time));
  });
  expect(Math.max(...wrong)).toBeLessThan(0.03);
});

test.each([
  { name: 'a part that ends 0.1 s too late', end: 4.1, error: 'A chapter changed.' },
  { name: 'a part without a beginning', end: Number.NaN, error: 'A chapter changed.' },
])('$name is not joined, and the film of before stays', async ({ end, error }) => {
  // A known text stands in the place of the film, so any write to it would show.
  writeFileSync(target, 'the film of before');
  const reply = call('full-movie-export', {
    sources: [],
    films: filmsWith([{ sourceStart: 0, duration: end }]),
  });
  expect(await reply).toMatchObject({ ok: false, error: expect.stringContaining(error) });
  expect(readFileSync(target, 'utf8')).toBe('the film of before');
});

test('a recording of the ceremony is not replaced by the film, although only its cut is joined', async () => {
  writeFileSync(target, 'the ceremony');
  // The target is named in `sources` alone and is none of the joined films, so that list must be
  // what causes the refusal.
  const reply = call('full-movie-export', { films: filmsWith(), sources: [target] });
  expect(await reply).toMatchObject({ ok: false, error: expect.stringContaining('part of this') });
  expect(readFileSync(target, 'utf8')).toBe('the ceremony');
});

test('a chapter’s film that is delivered meanwhile is in the whole one, and takes no room after it', async () => {
  rmSync(target, { force: true });
  const [film = ''] = films;
  const held = await call('full-movie-hold-film', film);
  // The film leaves its place as a delivery would take it; the export below has only the held path
  // to read from.
  renameSync(film, `${film}.delivered`);
  const reply = call('full-movie-export', { sources: [], films: [{ name: '', path: held }] });
  expect(await reply).toEqual({ ok: true, file: target });
  // Put back because later tests use the first film under its own name.
  renameSync(`${film}.delivered`, film);
  await call('full-movie-release-films', [held]);
  expect(readdirSync(join(app.folders.userData, HELD_FILMS))).toEqual([]);
});

test('a cancelled export leaves nothing behind, and one of another movie goes on', async () => {
  rmSync(target, { force: true });
  // The whole listing is compared at the end, so a leftover under any name is noticed.
  const before = readdirSync(folder);
  // Progress from earlier tests would satisfy the poll below before this export has begun.
  page.pushed.length = 0;
  // Six times the three films makes 18 chapters, to keep the export busy until it is cancelled.
  const films = Array.from({ length: 6 }, () => filmsWith([{ sourceStart: 0, duration: 4.05 }]));
  const reply = call('full-movie-export', { projectId: 'own', sources: [], films: films.flat() });
  await expect.poll(() => page.pushed.length).toBeGreaterThan(0);
  const other = call('full-movie-export', { projectId: 'other', sources: [], films: filmsWith() });
  // The cancel names one project; the export of the other, started just before, must still finish.
  await call('full-movie-export-cancel', 'own');
  expect(await reply).toEqual({ ok: false, error: 'Export cancelled' });
  const made = await other;
  expect(made).toMatchObject({ ok: true });
  // The finished film of the other project is taken away, as it was not there when the folder was
  // first listed.
  rmSync('file' in made ? made.file : '');
  expect(readdirSync(folder)).toEqual(before);
});

test('a film does not replace one that came to its place after that was chosen', async () => {
  rmSync(target, { force: true });
  // Without a file the call is the early one: it has no films and only settles the place. With a
  // file it makes the film there.
  const ask = (projectId: string, file?: string) =>
    call('full-movie-export', {
      ...{ projectId, file, sources: [], films: file ? filmsWith() : [], isEarly: !file },
    });
  // Both projects are given the same place, since choosing it writes nothing yet.
  for (const id of ['one', 'other']) expect(await ask(id)).toEqual({ ok: true, file: target });
  const second = join(folder, 'Whole film (2).mp4');
  // The two exports then run together for one place. The first asked keeps the name, and the other
  // must move to the one with (2).
  const made = await Promise.all([ask('one', target), ask('other', target)]);
  expect(made).toEqual([target, second].map((file) => ({ ok: true, file })));
  for (const file of [target, second]) rmSync(file);
});

/**
 * Builds a new chapter for each call, so that a test can change its copy. `mixed.wav` is only
 * named here and not made, which lets a test see whether the mix is really needed.
 */
const live = (): TimelineChapter => {
  const file = films[0] as string;
  const slice = { file, tlStart: 0, tlEnd: 4, srcIn: 0 };
  return {
    ...{ kind: 'uncut', name: 'Party', video: [slice], duration: 4, preparedFiles: [] },
    audio: [{ ...slice, file: join(folder, 'mixed.wav') }],
    sync: [{ file, status: 'synced', recorder, offset: 0.5, drift: 0 }],
    ...{ syncWarning: null, hasRecorder: true, sourceLinked: false, outputDir: folder },
  };
};

test('a synced chapter and a montage with a pause reach the editor on one timeline', async () => {
  // The pause from 1 to 2 s lies inside the only clip, which lasts 3 s. The picture is therefore
  // cut into party, black, party, which is why `party.mp4` is expected twice below.
  const montage: TimelineChapter = {
    ...{ kind: 'montage', name: 'Intro' },
    clips: [{ file: films[2] as string, inSec: 0, outSec: 3, duration: 3 }],
    songs: [{ path: recorder }],
    songEnding: {
      ...{ schema: 1, fps: 25, video_end: 3, audio_end: 3, output_end: 3 },
      join_blackouts: [{ start: 1, end: 2 }],
    },
  };
  const chapters = [montage, live()];
  const result = await call('full-movie-open-in-editor', { editor: 'premiere', chapters });
  expect(result).toMatchObject({ ok: true, manual: true, reason: 'premiere-not-found' });
  const file = 'file' in result ? result.file : '';
  expect(file).toBe(join(app.folders.userData, 'exports', 'Full movie.xml'));
  const { cuts } = readXmeml(readFileSync(file, 'utf8'));
  const pictures = cuts.filter(({ kind }) => kind === 'video').map(({ file }) => basename(file));
  expect(pictures.toSorted()).toEqual([
    ...['intro.mp4', 'join-black-25.mp4', 'party.mp4', 'party.mp4'],
  ]);
  // Each WAV sound must come from the folder beside the timeline and not from where the recorder's
  // file lies.
  const sounds = cuts.filter(({ kind, file }) => kind === 'audio' && file.endsWith('.wav'));
  expect(new Set(sounds.map(({ file }) => basename(dirname(file))))).toEqual(
    new Set(['Full movie - Music.media']),
  );
  expect(sounds.every(({ file }) => existsSync(file))).toBe(true);
  // The song's file lasts 5 s, but one cut has to end with the montage after 3.
  expect(sounds.some(({ start, end }) => end - start === 3)).toBe(true);
});

test('one chapter gives the timeline its name; without a file its sound is missed by name', async () => {
  const result = await call('full-movie-open-in-editor', { editor: 'fcp', chapters: [live()] });
  expect(result).toMatchObject({ ok: true, reason: 'fcp-not-found' });
  const file = 'file' in result ? result.file : '';
  expect(basename(file)).toBe('Party.fcpxml');
  const document = parseXml(readFileSync(file, 'utf8'));
  // An editor that imports several chapters shows their names, not those of the files.
  expect(elementsOf(document, 'project')[0]?.attributes.name).toBe('Party');
  // Only the clips used for their sound alone are asked for their role.
  const roles = elementsOf(document, 'asset-clip')
    .filter(({ attributes }) => attributes.srcEnable === 'audio')
    .map(({ attributes }) => attributes.audioRole);
  // Who switches off the music goes on hearing the guests.
  expect(new Set(roles)).toEqual(new Set(['dialogue.camera', 'dialogue.recorder']));
  // Takes the live chapter with another `sync`, the list that tells which recordings can be heard
  // in place of the mix.
  const without = async (sync: unknown[]) => {
    const chapters = [{ ...live(), sync } as TimelineChapter];
    return call('full-movie-open-in-editor', { editor: 'fcp', chapters });
  };
  const missed = (name: string) => ({
    ...{ ok: false },
    error: `Cannot read original media: ${name}. Reconnect the source and export again.`,
  });
  // With nothing synced the mix itself is needed, and its file does not exist. In the next case
  // the recorder is named instead, because it is checked before the chapter is converted.
  expect(await without([])).toEqual(missed('mixed.wav'));
  expect(await without([{ status: 'synced', recorder: '/away.wav' }])).toEqual(missed('away.wav'));
  expect(await call('full-movie-open-in-editor', { editor: 'fcp', chapters: [] })).toEqual({
    ...{ ok: false, error: 'Finish at least one chapter first' },
  });
});

test('half films that exports left which were killed beside each other are gone after the next start', async () => {
  const folders = ['killed', 'other'].map((name) => join(folder, name));
  const halves = folders.map((place) => join(place, `${randomUUID()}.part.mp4`));
  for (const place of [...folders, app.folders.userData]) mkdirSync(place, { recursive: true });
  for (const half of halves) writeFileSync(half, '');
  // The list of folders where exports were at work, one on each line; the half films are looked
  // for there.
  writeFileSync(join(app.folders.userData, 'full-movie-export.txt'), folders.join('\n'));
  // Setting up the export channels again stands for the next start. Nothing waits for the removal,
  // so the result is polled.
  callerOf(app, wholeFilmExportChannels);
  await expect.poll(() => halves.some(existsSync)).toBe(false);
});

/*
 * Makes short clips with FFmpeg, sends cuts of them through the channels, and compares the
 * rendered film with the Premiere and Final Cut timelines of the same cut. The film's frames and
 * loudness are the yardstick; the timelines are read back from their XML and played by the test
 * helpers. The tests share one application folder, the clips made before the first test, and one
 * caller whose pushed events pile up from test to test. Several expected times and frame numbers
 * come from the base cut, which lasts 5.2 seconds at 25 frames a second.
 */
import { readdirSync, readFileSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { MulticamSyncMap } from '../../common/films/multicam-cut.ts';
import { callerOf, testApplication, testCaller } from '../../tests/support/application.ts';
import { makeNumberedClip } from '../../tests/support/clips.ts';
import { lostInFinalCut, lostInResolve } from '../../tests/support/editor-links.ts';
import { fcpxmlFaults } from '../../tests/support/fcpxml-structure.ts';
import { makeMedia } from '../../tests/support/media.ts';
import { loudnessOfFilm, loudnessOfTimeline } from '../../tests/support/play-sound.ts';
import { differenceOf, framesOfFilm, framesOfTimeline } from '../../tests/support/play-timeline.ts';
import { readFcpxml, readXmeml } from '../../tests/support/read-timeline.ts';
import { xmemlFaults } from '../../tests/support/xmeml-structure.ts';
import { ceremonyHdRenderChannels } from './ceremony-hd-render.ts';
import { ceremonyTimelineBuildChannels } from './ceremony-timeline.ts';
import { wholeFilmExportChannels } from './whole-film-export.ts';
import { wholeFilmTimelineChannels } from './whole-film-timeline.ts';

const app = testApplication();
afterAll(app.remove);
const caller = testCaller();
const call = callerOf(
  app,
  (app) => ({
    ...ceremonyHdRenderChannels(app),
    ...ceremonyTimelineBuildChannels(app),
    ...wholeFilmTimelineChannels(app),
    ...wholeFilmExportChannels(app),
  }),
  caller,
);

/** How loud each second is, in dB. */
const secondsOf = (tenths: number[]): number[] =>
  Array.from({ length: tenths.length / 10 }, (_, second) => {
    // Tenths are averaged by power, not by level: ten levels of 0.1 have a mean square of 0.01,
    // which gives -20 dB. An incomplete second at the end is dropped, since an array's length is
    // cut to a whole number.
    const part = tenths.slice(10 * second, 10 * second + 10);
    return 10 * Math.log10(part.reduce((sum, level) => sum + level ** 2, 0) / 10);
  });

/**
 * An ampersand has to be escaped in XML, and a space and a hash in a file URL, so a timeline that
 * writes this name raw cannot be read back.
 */
const A = 'zaze-c1-f1-a & b #1.mp4';
const B = 'zaze-c2-f1-upright.mp4';
/**
 * With t0 at 1, the film begins one second into the recorder's sound. Both cameras have an offset
 * of 0, and only the first is heard as ambience.
 */
const sync: MulticamSyncMap = {
  ...{ fps: 25, recorder: 'zaze-recorder-r.wav', t0: 1, offsets: { [A]: 0, [B]: 0 } },
  ...{ durations: { [A]: 8, [B]: 8 }, ambience: [A] },
  reviewRanges: [{ start: 2.4, end: 3, reason: 'Nobody knows' }],
};
/**
 * The pieces begin at 0, 2 and 4 seconds, and the last ends at 5.2. The review from 2.4 to 3 falls
 * within the second piece, which is therefore split into 2 to 2.4, 2.4 to 3 and 3 to 4.
 */
const edl = [
  { src: B, in: 1, dur: 2, straighten: 90 },
  { src: A, in: 3, dur: 2 },
  { src: B, in: 5, dur: 1.2, straighten: 90 },
];

/** A little after 14:00:00, in samples: recorders do not begin on a frame. */
const RECORDED = `time_reference=${14 * 3600 * 44_100 + 1234}`;

/**
 * Later tests take the recorder as the third entry, so the order of this list matters.
 */
let localFiles: string[];
beforeAll(async () => {
  const folder = app.folders.application;
  const sound = ['-f', 'lavfi', '-i', 'anoisesrc=duration=8:amplitude=0.1'];
  const picture = ['-f', 'lavfi', '-i', 'testsrc=size=320x180:rate=25:duration=8'];
  const film = (name: string) => makeMedia(folder, name, ...picture, ...sound, '-shortest');
  // The upright clip is a stream copy of this one with a rotation mark added, so it has to be made
  // first. The stored picture stays 320 wide and 180 high, and the cut's pieces carry a straighten
  // of 90 for it.
  const flat = await film('flat.mp4');
  localFiles = [
    await film('a & b #1.mp4'),
    // As a camera marks it that was held upright.
    await makeMedia(
      ...([folder, 'upright.mp4', '-i', flat, '-c', 'copy'] as const),
      ...['-metadata:s:v:0', 'rotate=90'],
    ),
    await makeMedia(folder, 'r.wav', ...sound, '-write_bext', '1', '-metadata', RECORDED),
  ];
});

test('each editor gets the cut that the HD film shows, on the sound of the recorder', async () => {
  const request = { edl, sync, localFiles };
  // The awaits in the array run in order, so the film is rendered only after the timelines are
  // built.
  const [built, rendered] = [
    await call('zaze-build-xml', request),
    await call('zaze-render-hd', request),
  ];
  // Puts both answers into the message, and narrows both types for the lines below.
  if (!built.ok || !('outPath' in rendered)) throw new Error(JSON.stringify([built, rendered]));
  const film = await framesOfFilm(rendered.outPath);
  const spoken = await loudnessOfFilm(rendered.outPath);
  const xmeml = readFileSync(built.xmlPath, 'utf8');
  // The path is null when the Final Cut timeline could not be made. Reading an empty path throws,
  // so its loss fails the test here.
  const fcpxml = readFileSync(built.fcpXmlPath ?? '', 'utf8');
  expect([xmemlFaults(xmeml), fcpxmlFaults(fcpxml)]).toEqual([[], []]);
  expect([await lostInResolve(xmeml), await lostInFinalCut(fcpxml)]).toEqual([[], []]);
  for (const timeline of [readXmeml(xmeml), readFcpxml(fcpxml)]) {
    const frames = await framesOfTimeline(timeline);
    expect(frames).toHaveLength(film.length);
    // Both lists are equally long by now, so there is a film frame for each timeline frame.
    // Differences up to 0.05 pass, since the film's pictures went through an encoder and cannot
    // match exactly.
    const different = frames.filter((frame, at) => differenceOf(frame, film[at] as Buffer) > 0.05);
    expect(different).toHaveLength(0);
    const heard = timeline.cuts.filter(({ kind, isMuted }) => kind === 'audio' && !isMuted);
    expect(new Set(heard.map(({ file }) => basename(file)))).toEqual(
      new Set(['r.wav', 'a & b #1.mp4']),
    );
    const [recorder] = heard.filter(({ file }) => file.endsWith('r.wav'));
    // The recorder lies in one piece beneath all the pictures, though these are split four times,
    // and starts at its second 1, which is t0.
    expect(recorder).toMatchObject({ start: 0, end: 5.2, sourceIn: 1 });
    const raised = await loudnessOfTimeline(timeline);
    // The difference in dB: a level of 0.11 against 0.1 gives about 0.8. A tenth that the film
    // lacks counts as 0, which makes the result infinite and fails the check if it is among those
    // compared.
    const misses = raised.map((level, at) => 20 * Math.log10(level / (spoken[at] ?? 0)));
    // Fifty tenths are five seconds, so the last two of the 5.2 seconds are not compared. A limit
    // of 1.5 dB is a factor of about 1.19.
    expect(Math.max(...misses.slice(0, 50).map(Math.abs))).toBeLessThan(1.5);
  }
  expect(built.reviewedIndexes).toEqual([2]);
  // The dot does not match a line break, so a marker is found only if it is written on one line.
  const markers = xmeml.match(/<marker>.*?<\/marker>/g);
  expect(markers).toHaveLength(1);
  // These frames count within the source clip, not along the timeline. The piece starts at source
  // second 3 and the review 0.4 later, so it begins at 3.4 × 25 = 85 and ends at 4 × 25 = 100.
  expect(markers?.[0]).toContain('<in>85</in><out>100</out>');
});

test.each([
  ['a & b #1.mp4', 'Connect the drive with the original files.'],
  ['r.wav', 'The recorder audio file was not found on this computer'],
])('no timeline is made while %s is away', async (away, error) => {
  // The path keeps its base name but leads nowhere, so the source is still listed while existsSync
  // does not find it. Leaving the entry out would test a different case, a source that was never
  // here.
  const files = localFiles.map((file) => (basename(file) === away ? `/away/${away}` : file));
  const request = { edl, sync, localFiles: files };
  expect(await call('zaze-build-xml', request)).toEqual({ ok: false, error });
  const chapters = [{ kind: 'live' as const, name: 'Ceremony', ...request }];
  const whole = await call('full-movie-open-in-editor', { editor: 'premiere', chapters });
  // The whole film gives the same reason, with the chapter's name before it.
  expect(whole).toEqual({ ok: false, error: `Ceremony: ${error}` });
});

test('a recorder that was set too low is as loud in an editor as in the film', async () => {
  // A volume of 0.05 lowers the recorder by about 26 dB.
  const low = ['-i', localFiles[2] ?? '', '-af', 'volume=0.05'];
  const recorder = await makeMedia(app.folders.application, 'low.wav', ...low);
  const request = {
    edl: edl.slice(1, 2),
    sync: { ...sync, recorder: 'zaze-recorder-low.wav', ambience: [] },
    localFiles: [...localFiles, recorder],
  };
  const built = await call('zaze-build-xml', request);
  const rendered = await call('zaze-render-hd', { ...request, label: 'Low' });
  if (!built.ok || !('outPath' in rendered)) throw new Error(JSON.stringify([built, rendered]));
  const timeline = readXmeml(readFileSync(built.xmlPath, 'utf8'));
  const levels = timeline.cuts.flatMap((cut) => cut.levels.map(([, gain]) => gain));
  // A gain of 4 is about 12 dB. Whatever a soft recorder needs beyond that must be in the sound
  // file that the timeline names, or the comparison with the film below fails.
  expect(Math.max(...levels)).toBeLessThan(4);
  const spoken = await loudnessOfFilm(rendered.outPath);
  const raised = await loudnessOfTimeline(timeline);
  const misses = raised.map((level, at) => 20 * Math.log10(level / (spoken[at] ?? 0)));
  // The piece lasts two seconds, or twenty tenths, and the last one is left out.
  expect(Math.max(...misses.slice(0, 19).map(Math.abs))).toBeLessThan(1.5);
});

test('a ceremony that its cameras heard is as loud in every editor as in the film', async () => {
  const folder = app.folders.application;
  const picture = ['-f', 'lavfi', '-i', 'color=size=64x36:rate=25:duration=24'];
  // The level may depend on the time, so the volume filter has to evaluate it for each frame. By
  // default it does so once, and the step at second 10 would be lost.
  const film = (name: string, seed: number, level: string) =>
    makeMedia(
      ...([folder, name, ...picture, '-f', 'lavfi'] as const),
      // With peaks as high above the rest as those of a voice.
      ...['-i', `aevalsrc=pow(2*random(${seed})-1\\,21):d=24:s=8000`],
      ...['-af', `volume='${level}':eval=frame`, '-shortest'],
    );
  // A soft voice, and suddenly a loud one; then the camera stops, and only the room's is left.
  const near = await film('near.mp4', 1, 'if(lt(t,10),0.08,1)');
  const far = await film('far.mp4', 2, '0.1');
  const [voices, room] = ['zaze-c1-f1-near.mp4', 'zaze-c2-f1-far.mp4'] as const;
  // There is no recorder. The cameras are heard in its place because the piece has a recIn and
  // cameraAudio is not empty; without either, findCutFiles would not count them. The near camera's
  // duration of 16 leaves the last 8 of the 24 seconds to the room.
  const request = {
    edl: [{ src: room, in: 0, dur: 24, recIn: 0 }],
    sync: {
      ...{ fps: 25, t0: 0, cameraAudio: [voices], ambience: [room] },
      ...{ offsets: { [voices]: 0, [room]: 0 }, durations: { [voices]: 16, [room]: 24 } },
    },
    localFiles: [near, far],
  };
  const built = await call('zaze-build-xml', request);
  const rendered = await call('zaze-render-hd', { ...request, label: 'Heard' });
  if (!built.ok || !('outPath' in rendered)) throw new Error(JSON.stringify([built, rendered]));
  const inFilm = secondsOf(await loudnessOfFilm(rendered.outPath));
  for (const timeline of [
    readXmeml(readFileSync(built.xmlPath, 'utf8')),
    readFcpxml(readFileSync(built.fcpXmlPath ?? '', 'utf8')),
  ]) {
    const heard = secondsOf(await loudnessOfTimeline(timeline));
    const misses = heard.map((level, at) => level - (inFilm[at] ?? 0));
    expect(misses).toHaveLength(24);
    // The limit holds for each single second, so neither the step at 10 nor the end of the voices
    // at 16 can hide in an average.
    expect(Math.max(...misses.map(Math.abs))).toBeLessThan(1);
  }
});

test('rounds of a party stand apart, each in its colour; in a whole film they follow as in the film', async () => {
  // Each piece lasts a second, and its recIn is t0 plus its place in the film: the third starts at
  // film second 2 and at recorder second 3.
  const party = [0, 0, 1].map((round, index) => ({
    ...{ src: A, in: index, dur: 1, recIn: 1 + index, round },
  }));
  // It begins between two frames.
  const reviewRanges = [{ start: 2.42, end: 3, reason: 'Nobody knows' }];
  const request = {
    ...{ edl: party, localFiles },
    sync: { ...sync, kind: 'party' as const, reviewRanges },
  };
  const built = await call('zaze-build-xml', request);
  if (!built.ok) throw new Error(built.error);
  // A second of space stands between the rounds, so the third piece moves from 2 to 3 and its
  // review from 2.42 to 3.42.
  expect(built.videoSlices.map(({ tlStart, label }) => [tlStart, label])).toEqual([
    ...[
      [0, 'Iris'],
      [1, 'Iris'],
      [3, 'Caribbean'],
      [3.42, 'Caribbean'],
    ],
  ]);
  // The moment to look at stays on the pictures that the film shows then, whatever stands between rounds.
  expect(built.reviewedIndexes).toEqual([3]);
  expect(built.reviewMarkers).toMatchObject([{ sec: 3.42 }]);
  // The third piece shows source second 2 onwards. The review starts at 2.42 × 25 = 60.5, rounded
  // to frame 61, and ends at 3 × 25 = 75.
  const markers = readFileSync(built.xmlPath, 'utf8').match(/<marker>.*?<\/marker>/g);
  expect(markers).toEqual([expect.stringContaining('<in>61</in><out>75</out>')]);
  // The two pieces of the first round share one lane. The second lane moves to 3 with its pictures
  // but still plays from recorder second 3, so the space takes nothing from the sound.
  const recorder = built.audioLanes.filter(({ trackRole }) => trackRole === 'recorder');
  expect(recorder.map(({ tlStart, tlEnd, srcIn }) => [tlStart, tlEnd, srcIn])).toEqual([
    ...[
      [0, 2, 1],
      [3, 4, 3],
    ],
  ]);
  // The camera's sound starts at its second 1 although its picture starts at 0: it is placed by
  // the recorder's time, not by the picture's in point.
  const room = built.audioLanes.filter(({ trackRole }) => trackRole === 'source');
  expect(room.map(({ tlStart, tlEnd, srcIn }) => [tlStart, tlEnd, srcIn])).toEqual([
    ...[
      [0, 2, 1],
      [3, 4, 3],
    ],
  ]);
  const chapters = [{ kind: 'live' as const, name: 'Party', ...request }];
  const opened = await call('full-movie-open-in-editor', { editor: 'premiere', chapters });
  if (!opened.ok || !('file' in opened)) throw new Error(JSON.stringify(opened));
  const { cuts } = readXmeml(readFileSync(opened.file ?? '', 'utf8'));
  // Here no space is added, so the third piece starts at 2 again. The review's 60.5 frames become
  // 61, and 61 / 25 = 2.44.
  const pictures = cuts.filter(({ kind }) => kind === 'video');
  // The last one is split where a moment is to be looked at.
  expect(pictures.map(({ start }) => start)).toEqual([0, 1, 2, 2.44]);
});

test('a moment that no camera filmed is marked where the film is black, in every editor', async () => {
  // A black piece needs no local file, since findCutFiles passes it over.
  const gap = { src: '', in: 0, dur: 0.8, black: true };
  const request = {
    edl: [edl[1], gap, edl[2]],
    sync: { ...sync, reviewRanges: [{ start: 2, end: 2.8, reason: 'No camera was running here' }] },
    localFiles,
  };
  const built = await call('zaze-build-xml', request);
  if (!built.ok) throw new Error(built.error);
  expect(built.reviewMarkers).toMatchObject([{ sec: 2 }]);
  const xmeml = readFileSync(built.xmlPath, 'utf8');
  // No clip is there to carry the marker, so its frames count along the timeline: 2 × 25 = 50 and
  // 2.8 × 25 = 70.
  expect(xmeml.match(/<marker>.*?<\/marker>/g)).toEqual([
    expect.stringContaining('<in>50</in><out>70</out>'),
  ]);
  const fcpxml = readFileSync(built.fcpXmlPath ?? '', 'utf8');
  expect(fcpxmlFaults(fcpxml)).toEqual([]);
  // 5000/2500 is second 2, where the black begins, and the marker sits at the very start of that
  // gap.
  expect(fcpxml).toMatch(/<gap [^>]*offset="5000\/2500s"[^>]*><marker start="0\/2500s"/);
  // A single marker in all, so the clips beside the gap do not carry it too.
  expect(fcpxml.match(/<marker /g)).toHaveLength(1);
});

test('a timeline tells how far its sound is heard; a cancelled one leaves nothing', async () => {
  const chapters = [{ kind: 'live' as const, name: 'Ceremony', edl, sync, localFiles }];
  const request = { editor: 'premiere' as const, chapters, key: 'own' };
  // Reading the folder throws if it does not exist, so it has to be there before this test begins.
  const timelines = () => readdirSync(join(app.folders.userData, 'exports'));
  const before = timelines();
  rmSync(join(app.folders.userData, 'export-audio'), { recursive: true, force: true });
  // Not awaited yet, since the cancelling has to arrive while this call is still at work.
  const given = call('full-movie-open-in-editor', request);
  await call('full-movie-timeline-cancel', 'own');
  expect(await given).toMatchObject({ ok: false });
  expect(timelines()).toEqual(before);

  // The same key works again after it was cancelled.
  expect(await call('full-movie-open-in-editor', request)).toMatchObject({ ok: true });
  const told = caller.pushed.flatMap(([event, progress]) =>
    event === 'full-movie-timeline-progress' ? progress : [],
  );
  // The caller also holds what earlier tests were told, so only the last entry is sure to belong
  // to this run. It stops at 90, not at 100.
  expect(told.at(-1)).toEqual({ key: 'own', pct: 90 });
});

test('a ceremony is a chapter of the whole film', async () => {
  const chapters = [{ kind: 'live' as const, name: 'Ceremony', edl, sync, localFiles }];
  const opened = await call('full-movie-open-in-editor', { editor: 'premiere', chapters });
  if (!opened.ok || !('file' in opened)) throw new Error(JSON.stringify(opened));
  const { cuts } = readXmeml(readFileSync(opened.file ?? '', 'utf8'));
  const pictures = cuts.filter(({ kind }) => kind === 'video');
  // The same five slices as on the ceremony's own timeline, with the review from 2.4 to 3 as one
  // of them.
  expect(pictures.map(({ start }) => start)).toEqual([0, 2, 2.4, 3, 4]);
  expect(cuts.some(({ kind, end }) => kind === 'audio' && end === 5.2)).toBe(true);

  const inFinalCut = await call('full-movie-open-in-editor', { editor: 'fcp', chapters });
  if (!inFinalCut.ok || !('file' in inFinalCut)) throw new Error(JSON.stringify(inFinalCut));
  const markers = readFileSync(inFinalCut.file ?? '', 'utf8').match(/<marker [^>]*>/g);
  // A chapter hands over no marker names, so the whole film uses its own text and not that of
  // MARKER.
  expect(markers).toEqual([expect.stringContaining('value="Tovix detected a moment to review"')]);
});

test('cut at 50 frames a second, a ceremony is the same in the whole film and on its timelines', async () => {
  const folder = app.folders.application;
  const clips = { fps: 50, frames: 200 };
  const cameras = [
    await makeNumberedClip(folder, 'left.mp4', clips),
    await makeNumberedClip(folder, 'right.mp4', clips),
  ];
  const [left, right] = ['zaze-c1-f1-left.mp4', 'zaze-c2-f1-right.mp4'] as const;
  // The first change, at 0.58 seconds, is frame 29 at 50 a second but 14.5 at the whole film's 25,
  // so film and timelines must round it alike.
  const request = {
    // Changes, and what stands at them, lie between two frames of the whole film.
    edl: [
      { src: left, in: 0.514, dur: 0.58 },
      { src: right, in: 1.128, dur: 0.5 },
      { src: left, in: 1.594, dur: 0.52 },
    ],
    sync: { fps: 50, recorder: 'zaze-recorder-r.wav', t0: 1 },
    localFiles: [...cameras, localFiles[2] ?? ''],
  };
  const rendered = await call('zaze-render-hd', { ...request, label: 'Fast' });
  if (!('outPath' in rendered)) throw new Error(JSON.stringify(rendered));
  const target = join(folder, 'whole.mp4');
  // Answers the save dialog with a fixed path, so the export does not wait for a person.
  app.dialogs.save = async () => target;
  const films = [{ name: 'Ceremony', path: rendered.outPath, segments: null }];
  expect(await call('full-movie-export', { films, sources: [] })).toMatchObject({ ok: true });
  const film = await framesOfFilm(target);
  // The pieces add up to 1.6 seconds, which is 40 frames at 25 a second.
  expect(film).toHaveLength(40);
  const chapters = [{ kind: 'live' as const, name: 'Ceremony', ...request }];
  for (const editor of ['premiere', 'fcp'] as const) {
    const opened = await call('full-movie-open-in-editor', { editor, chapters });
    if (!opened.ok || !('file' in opened)) throw new Error(JSON.stringify(opened));
    const text = readFileSync(opened.file ?? '', 'utf8');
    const timeline = editor === 'fcp' ? readFcpxml(text) : readXmeml(text);
    const frames = await framesOfTimeline(timeline);
    // Collects the places of differing frames, so a failure tells where the timeline departs from
    // the film.
    const strange = film.flatMap((frame, at) =>
      differenceOf(frame, frames[at] ?? Buffer.alloc(0)) > 0.01 ? at : [],
    );
    expect(strange, editor).toEqual([]);
  }
});

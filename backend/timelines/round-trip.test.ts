/*
 * Compares the film that the draft channel renders with the timelines built from the same cuts for
 * each editor. The cuts come from numbered clips, one for each kind of camera, made once before
 * the tests along with a song. A timeline is read back, played into frames and held against the
 * film's frames by index; a test passes when no index is reported. Some tests also check the
 * timeline's structure and whether an editor would find its files.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { DraftBuildCut } from '../../common/bridge/renders.ts';
import type { SongEnding } from '../../common/films/song-contract.ts';
import type { VideoSlice } from '../../common/films/timeline-slices.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { hideTimecode, makeNumberedClip } from '../../tests/support/clips.ts';
import { lostInFinalCut, lostInResolve } from '../../tests/support/editor-links.ts';
import { fcpxmlFaults } from '../../tests/support/fcpxml-structure.ts';
import { makeMedia, tone } from '../../tests/support/media.ts';
import { differenceOf, framesOfFilm, framesOfTimeline } from '../../tests/support/play-timeline.ts';
import { type ReadTimeline, readFcpxml, readXmeml } from '../../tests/support/read-timeline.ts';
import { xmemlFaults } from '../../tests/support/xmeml-structure.ts';
import { draftChannels } from '../renders/drafts.ts';
import { buildEditorTimeline } from './editor-timeline.ts';
import { montageSlices } from './slices/montage-slices.ts';
import { prepareJoinSilenceClips } from './sources/join-silence-export.ts';
import type { Editor } from './sources/source-formats.ts';

/** The film that the application renders is what its timelines must show in an editor. */

const app = testApplication();
afterAll(app.remove);
/**
 * Spaces, '#', '&' and Hebrew letters each need care in a file's URL or in XML, so every path in
 * the timelines puts the escaping to the test.
 */
const folder = join(app.folders.application, 'Karte #1 & חתונה');

interface Camera {
  name: string;
  fps: number;
  timecode?: string;
  /** The timecode lies among the camera's other data. */
  isHidden?: boolean;
  /** How the file says that it is to be turned. */
  turned?: number;
  /** The clip leaves out pictures, as phones do in the dark. */
  isDark?: boolean;
  /**
   * The second from which on it is seen; 2 if absent. Final Cut Pro counts in the clip's pictures, which
   * begin with the film's frames only here and there.
   */
  moment?: number;
  /** Played at double speed, it counts in pairs of pictures. */
  speeds?: number[];
}

/**
 * The names, too, are test data: quotes, '%', '+', '&' and letters beyond ASCII. With satisfies
 * the keys stay literal, which CameraName relies on, while each entry is still checked as a
 * Camera.
 */
const CAMERAS = {
  plain: { name: 'חופה.mp4', fps: 25 },
  cinema: { name: 'C0001 & #2.mov', fps: 24_000 / 1001, timecode: '10:11:12:13', moment: 1.92 },
  american: {
    ...{ name: '100% "wide".mov', fps: 30_000 / 1001, timecode: '09:59:59;28' },
    ...{ moment: 2.24, speeds: [1, 0.5] },
  },
  sony: { name: "bride's 50.MP4", fps: 50, timecode: '14:00:01:07', isHidden: true },
  action: { name: 'Überblick+120.MP4', fps: 120, timecode: '23:10:00:49' },
  mirrorless: { name: 'DSC 60p.mp4', fps: 60_000 / 1001, moment: 1.92, speeds: [1, 0.5] },
  phone: { name: 'upright.mp4', fps: 30, turned: 90 },
  evening: { name: 'Abend.mov', fps: 30, isDark: true },
} satisfies Record<string, Camera>;

type CameraName = keyof typeof CAMERAS;

/** Of 120 pictures a second, 30 are left at first and 24 later. */
const IN_THE_DARK = "select='not(mod(n,if(lt(t,1),4,5)))'";

const makeDarkClip = async (name: string): Promise<string> => {
  // Three seconds at 120 pictures. The filter keeps every fourth of the first 120, which makes 30,
  // and every fifth of the other 240, which makes 48.
  const whole = await makeNumberedClip(folder, `whole ${name}`, { fps: 120, frames: 360 });
  // Passthrough keeps the pictures' own times; a constant rate would fill the gaps with copies. A
  // clock of 600 gives each of the 120 pictures a second 5 whole ticks, so no time is rounded.
  const clock = ['-fps_mode', 'passthrough', '-video_track_timescale', '600'];
  return makeMedia(folder, name, '-i', whole, '-vf', IN_THE_DARK, ...clock);
};

const makeClip = async (camera: Camera): Promise<string> => {
  const { name, fps, timecode, isHidden, turned, isDark } = camera;
  if (isDark) return makeDarkClip(name);
  const stamp = timecode ? ['-timecode', timecode] : [];
  // Three seconds leave room for the longest use: a cut at double speed from second 2 takes 0.4
  // seconds of source.
  const path = await makeNumberedClip(folder, name, {
    ...{ fps, frames: Math.round(3 * fps), group: 10, rotation: turned },
    encoder: ['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '20', ...stamp],
  });
  if (timecode && isHidden) await hideTimecode(path, timecode);
  return path;
};

/**
 * Empty until beforeAll has run, so cuts can be built only inside a test.
 */
const files = {} as Record<CameraName, string>;
let song: string;

beforeAll(async () => {
  mkdirSync(folder);
  // Eight seconds outlast the longest film here, which is 22 cuts of 0.2 seconds, or 4.4.
  song = await makeMedia(folder, 'Lied ♥.wav', ...tone(8));
  const clips = Object.entries(CAMERAS).map(async ([name, camera]) => [
    name,
    await makeClip(camera),
  ]);
  Object.assign(files, Object.fromEntries(await Promise.all(clips)));
});

/**
 * Goes through the application's own channel, so the film is made just as a draft is.
 */
const renderFilm = async (cuts: DraftBuildCut[], songEnding?: SongEnding): Promise<Buffer[]> => {
  const { path } = await callerOf(app, draftChannels)('veloran-build-draft', {
    ...{ cuts, songPath: song, round: 1, songEnding },
  });
  return framesOfFilm(path);
};

/** One block of another frame's number is half as much again, even in a picture on its side. */
const MOST_BLURRED = 0.01;

/** The frames that an editor would show otherwise than the film. */
const strangeFrames = async (timeline: ReadTimeline, film: Buffer[]): Promise<number[]> => {
  const shown = await framesOfTimeline(timeline);
  // The comparison walks over the film's frames alone, so frames that a timeline has beyond them
  // would go unnoticed without this check.
  expect(shown).toHaveLength(film.length);
  return film.flatMap((frame, index) =>
    differenceOf(frame, shown[index] ?? Buffer.alloc(0)) > MOST_BLURRED ? [index] : [],
  );
};

/**
 * Both cut and slicesOf rest on this length; a cut with another dur would not fit the places that
 * slicesOf gives it.
 */
const LENGTH = 0.2;

/** Begins between two frames of the film, and nearer to the next picture of a fast camera. */
const cut = (name: CameraName, more: Partial<DraftBuildCut>): DraftBuildCut => {
  // The offset is in seconds of the source. At half speed it is 0.0075, which again lasts 0.015 on
  // the film; at double speed it stays 0.015.
  const { moment = 2 }: Camera = CAMERAS[name];
  const { speed = 1 } = more;
  return { file: files[name], dur: LENGTH, start: moment + 0.015 * Math.min(1, speed), ...more };
};

/**
 * Places come from the index alone: the third cut lies from 0.4 to 0.6 seconds. The sources are
 * muted because only pictures are compared.
 */
const slicesOf = (cuts: DraftBuildCut[]): VideoSlice[] =>
  cuts.map(({ file = '', start, speed, rotation }, index) => ({
    ...{ file, srcIn: start, speed, rotation, sourceAudioMuted: true },
    ...{ tlStart: index * LENGTH, tlEnd: (index + 1) * LENGTH },
  }));

test('each editor finds every camera’s clips, and plays them as the film does', async () => {
  const cameras = Object.keys(CAMERAS) as CameraName[];
  const cuts = cameras.flatMap((camera) => {
    const { speeds = [1, 0.5, 2] }: Camera = CAMERAS[camera];
    return speeds.map((speed) => cut(camera, { speed }));
  });
  const film = await renderFilm(cuts);
  const videoSlices = slicesOf(cuts);
  const write = (editor: Editor) => buildEditorTimeline(editor, { videoSlices });
  const [fcpxml, premiere, resolve] = await Promise.all([
    write('fcp'),
    write('premiere'),
    write('resolve'),
  ]);
  // Structure and links are checked before the pictures, so a malformed file or a lost clip shows
  // up as such and not as a row of strange frames.
  expect(fcpxmlFaults(fcpxml)).toEqual([]);
  expect(await lostInFinalCut(fcpxml)).toEqual([]);
  expect(await strangeFrames(readFcpxml(fcpxml), film)).toEqual([]);

  expect(xmemlFaults(premiere)).toEqual([]);
  expect(await lostInResolve(premiere)).toEqual([]);
  expect(await strangeFrames(readXmeml(premiere), film)).toEqual([]);
  // DaVinci Resolve sees to the pictures' sizes itself.
  const sizes = /<filter><effect><name>Basic Motion.*?<\/filter>/g;
  // Apart from the size filters the two files must be the same text, so the frames checked for
  // Premiere Pro need no second pass for DaVinci Resolve.
  expect(premiere.replace(sizes, '')).toBe(resolve);
});

test('clips that were turned by hand lie in each editor as in the film', async () => {
  // A rotation of 0 is not the same as none, which the cuts of the test before have. The phone's
  // file itself says that it is turned, so a hand-set 0 has something to override.
  const cuts = [
    ...[180, 90].map((rotation) => cut('plain', { rotation })),
    ...[0, 180].map((rotation) => cut('phone', { rotation })),
  ];
  const film = await renderFilm(cuts);
  const videoSlices = slicesOf(cuts);
  const fcpxml = await buildEditorTimeline('fcp', { videoSlices });
  expect(await strangeFrames(readFcpxml(fcpxml), film)).toEqual([]);
  const resolve = await buildEditorTimeline('resolve', { videoSlices });
  expect(await strangeFrames(readXmeml(resolve, 'frame'), film)).toEqual([]);
  const premiere = await buildEditorTimeline('premiere', { videoSlices });
  expect(await strangeFrames(readXmeml(premiere), film)).toEqual([]);
});

test('a shot that ends with its clip, half a frame after the film’s last, is the same everywhere', async () => {
  // 149 pictures at 50 a second end at 2.98 seconds, while the cut asks for 2.8 to 3.0. Counted in
  // steps of 0.04, its last film frame begins at 2.96, so the clip ends in the middle of that
  // frame.
  const file = await makeNumberedClip(folder, 'short.mp4', { fps: 50, frames: 149 });
  const cuts = [{ file, start: 2.8, dur: LENGTH }];
  const film = await renderFilm(cuts);
  const videoSlices = slicesOf(cuts);
  const premiere = await buildEditorTimeline('premiere', { videoSlices });
  expect(await strangeFrames(readXmeml(premiere), film)).toEqual([]);
  const fcpxml = await buildEditorTimeline('fcp', { videoSlices });
  expect(await strangeFrames(readFcpxml(fcpxml), film)).toEqual([]);
});

test('where the song pauses, an editor shows black as long as the film does', async () => {
  // The cuts lie on the film at 0, 0.8 and 1.6 seconds but start at 2, 1 and 0 in the source, so a
  // mix-up of the two clocks would show in the pictures.
  const cuts = [2, 1, 0].map((start) => ({ file: files.plain, start, dur: 0.8 }));
  // At 25 frames a second the pause runs from frame 22.25 to 36.25. It begins and ends inside the
  // second cut, which lasts from 0.8 to 1.6 seconds.
  const songEnding = {
    ...{ schema: 1, fps: 25, video_end: 2.4, audio_end: 2.4, output_end: 2.4 },
    // Off the film's frames, and over shortly before the last cut.
    join_blackouts: [{ start: 0.89, end: 1.45 }],
  };
  const film = await renderFilm(cuts, songEnding);
  // The renderer and the editors' side name the same values differently: start becomes inSec and
  // dur becomes duration.
  const clips = cuts.map(({ start, dur, ...cut }) => ({ ...cut, inSec: start, duration: dur }));
  // Takes the same songEnding as the render above; both sides must start from one pause for the
  // frames to match.
  const paused = await prepareJoinSilenceClips(clips, songEnding, join(folder, 'black'));
  const { video: videoSlices } = montageSlices({ clips: paused });
  expect(videoSlices).toHaveLength(4);
  const timeline = await buildEditorTimeline('premiere', { videoSlices });
  expect(await strangeFrames(readXmeml(timeline), film)).toEqual([]);
});

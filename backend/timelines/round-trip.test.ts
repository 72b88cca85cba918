import { mkdirSync, mkdtempSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { DraftBuildCut } from '../../common/bridge/renders.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeNumberedClip, turnClip } from '../../tests/support/clips.ts';
import { fcpxmlFaults } from '../../tests/support/fcpxml-structure.ts';
import { makeMedia, tone } from '../../tests/support/media.ts';
import { differenceOf, framesOfFilm, framesOfTimeline } from '../../tests/support/play-timeline.ts';
import { type ReadTimeline, readFcpxml, readXmeml } from '../../tests/support/read-timeline.ts';
import { xmemlFaults } from '../../tests/support/xmeml-structure.ts';
import { draftChannels } from '../renders/drafts.ts';
import { buildFcpxmlPro } from './fcpxml/slices.ts';
import { buildPremiereXmeml } from './xmeml/clips.ts';

/** The film that the application renders is what its timelines must show in an editor. */

const app = testApplication();
afterAll(app.remove);
const folder = join(app.folders.application, 'Karte #1 & חתונה');

interface Camera {
  name: string;
  fps: number;
  channels: number;
  timecode?: string;
  /** How the file says that it is to be turned. */
  turned?: number;
}

const CAMERAS = {
  film: { name: 'C0001 & #2.mov', fps: 24_000 / 1001, channels: 1 },
  cinema: { name: 'Überblick 24.mov', fps: 24, channels: 2, timecode: '10:11:12:13' },
  recorder: { name: 'חופה.mp4', fps: 25, channels: 4 },
  american: { name: '100% "wide".mov', fps: 30_000 / 1001, channels: 2, timecode: '09:59:59;28' },
  fast: { name: "bride's 50.mov", fps: 50, channels: 2, timecode: '23:10:00:49' },
  drone: { name: 'drone+60.mov', fps: 60_000 / 1001, channels: 1, timecode: '01:00:00;00' },
  phone: { name: 'upright.mp4', fps: 30, channels: 1, turned: 90 },
} satisfies Record<string, Camera>;

type CameraName = keyof typeof CAMERAS;

const makeClip = async ({ name, fps, channels, timecode, turned }: Camera): Promise<string> => {
  const silent = await makeNumberedClip(mkdtempSync(join(folder, 'silent-')), 'clip.mp4', {
    ...{ fps, frames: Math.round(3 * fps), group: 10 },
  });
  const sound = ['-ac', `${channels}`, '-c:a', 'aac', '-c:v', 'copy'];
  const stamp = timecode ? ['-timecode', timecode] : [];
  const path = await makeMedia(folder, name, '-i', silent, ...tone(3), ...sound, ...stamp);
  if (turned) await turnClip(path, turned);
  return path;
};

const files = {} as Record<CameraName, string>;
let song: string;

beforeAll(async () => {
  mkdirSync(folder);
  song = await makeMedia(folder, 'Lied ♥.wav', ...tone(8));
  const clips = Object.entries(CAMERAS).map(async ([name, camera]) => [
    name,
    await makeClip(camera),
  ]);
  Object.assign(files, Object.fromEntries(await Promise.all(clips)));
});

const cut = (
  camera: CameraName,
  start: number,
  dur: number,
  more: Partial<DraftBuildCut> = {},
): DraftBuildCut => ({ file: files[camera], start, dur, ...more });

const renderFilm = async (cuts: DraftBuildCut[]): Promise<Buffer[]> => {
  const { path } = await callerOf(app, draftChannels)('veloran-build-draft', {
    ...{ cuts, songPath: song, round: 1 },
  });
  return framesOfFilm(path);
};

/** The frames that an editor would show otherwise than the film. */
const strangeFrames = async (timeline: ReadTimeline, film: Buffer[]): Promise<number[]> => {
  const shown = await framesOfTimeline(timeline);
  expect(shown).toHaveLength(film.length);
  return film.flatMap((frame, index) =>
    differenceOf(frame, shown[index] ?? Buffer.alloc(0)) > 0.005 ? [index] : [],
  );
};

test('timelines show the film frame by frame', async () => {
  const cuts = [
    cut('film', 1.001, 0.52),
    cut('cinema', 1, 0.6),
    cut('recorder', 0.48, 1.08),
    cut('american', 1.001, 0.8),
    cut('fast', 0.52, 1.2, { speed: 0.5 }),
    cut('drone', 1.001, 0.44),
    cut('phone', 1, 0.4),
    cut('recorder', 2, 0.2, { rotation: 270 }),
    cut('fast', 2.2, 0.8),
  ];
  const film = await renderFilm(cuts);
  let end = 0;
  const videoSlices = cuts.map(({ start, dur, ...more }) => {
    const tlStart = end;
    end += dur;
    return { ...more, srcIn: start, tlStart, tlEnd: end, sourceAudioMuted: true };
  });
  const fcpxml = await buildFcpxmlPro({ videoSlices });
  expect(fcpxmlFaults(fcpxml)).toEqual([]);
  expect(await strangeFrames(readFcpxml(fcpxml), film)).toEqual([]);

  const clips = cuts.map(({ start, dur, ...more }) => ({
    ...more,
    start_in_file: start,
    duration: dur,
  }));
  const xmeml = await buildPremiereXmeml(clips, 25);
  expect(xmemlFaults(xmeml)).toEqual([]);
  expect(await strangeFrames(readXmeml(xmeml), film)).toEqual([]);
});

test('a phone’s clip that was turned by hand is turned as far in Premiere Pro', async () => {
  const cuts = [0, 90, 180].map((rotation) => cut('phone', 1, 0.12, { rotation }));
  const film = await renderFilm(cuts);
  const clips = cuts.map(({ start, dur, ...more }) => ({ ...more, inSec: start, duration: dur }));
  const xmeml = await buildPremiereXmeml(clips, 25);
  expect(await strangeFrames(readXmeml(xmeml), film)).toEqual([]);
});

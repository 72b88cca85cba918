import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { DraftBuildRequest } from '../../common/bridge/renders.ts';
import { makeColourClips, readColourShots } from '../../scripts/sample/colour-clips.ts';
import { callerOf, testApplication, testCaller } from '../../tests/support/application.ts';
import { makeMedia, tone } from '../../tests/support/media.ts';
import { probeMedia } from '../tools/probe-media.ts';
import { draftChannels } from './drafts.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;

let song: string;
/** Clips of the same colours, by their frame rate. */
const clips = {} as Record<25 | 30 | 50, [string, string, string]>;

beforeAll(async () => {
  song = await makeMedia(folder, 'song.wav', ...tone(30));
  for (const fps of [25, 30, 50] as const) {
    mkdirSync(join(folder, `${fps}`));
    const made = await makeColourClips(join(folder, `${fps}`), 3, { fps, seconds: 3 });
    clips[fps] = made as [string, string, string];
  }
}, 60_000);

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

const lengthOf = async (film: string) => {
  const { streams, format } = await probeMedia(film, ['-show_streams', '-show_format']);
  const frames = Number(streams.find(({ codec_type }) => codec_type === 'video')?.nb_frames);
  return { frames, seconds: Number(format.duration) };
};

test('every cut lies on its frame, whatever its camera', async () => {
  const cuts = [
    { file: clips[25][0], start: 0.33, dur: 0.52 },
    { file: clips[30][1], start: 1.01, dur: 0.48 },
    { file: clips[50][2], start: 0.5, dur: 2.4, speed: 0.5, sourceDur: 2 },
    { file: clips[50][0], start: 2.5, dur: 1.04 },
    { file: clips[25][1], start: 0, dur: 0.04 },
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
  expect(seconds).toBeCloseTo(5.28, 1);
}, 60_000);

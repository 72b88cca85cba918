import { mkdirSync } from 'node:fs';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { DocumentaryBuildRequest, SpeechClip } from '../../common/films/documentary.ts';
import { makeColourClips, readColourShots } from '../../scripts/sample/colour-clips.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeMedia, tone } from '../../tests/support/media.ts';
import { draftChannels } from '../renders/drafts.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;
const buildRound = callerOf(app, draftChannels);

let speakers: string[];
let shots: string[];
let song: string;

beforeAll(async () => {
  mkdirSync(folder, { recursive: true });
  speakers = await makeColourClips(folder, 2, { seconds: 3, hasSound: true });
  shots = await makeColourClips(folder, 5, { seconds: 2, after: 2 });
  song = await makeMedia(folder, 'song.wav', ...tone(4));
});

const said = (path: string, ...ranges: [start: number, end: number][]): SpeechClip => ({
  ...{ path, text: '', ranges: ranges.map(([start, end]) => ({ start, end })) },
});

test('a round begins with its speeches, and with the shots between and over them', async () => {
  const [a = '', b = ''] = speakers;
  const clips = [said(a, [0, 0.81], [1.4, 2]), said(b, [0.5, 1.7])];
  const candidates = shots.map((file) => ({ file, start: 0.2, dur: 0.83, speed: 1 }));
  const breath = [0, 1, 2].map((candidate) => ({ candidate, duration: 0.4 }));
  const documentary: DocumentaryBuildRequest = {
    plan: { clips, types: ['Speeches'], music: song },
    candidates,
    selection: {
      breaths: [{ afterClip: 0, shots: breath }],
      overlays: [{ clip: 1, candidate: 3, offset: 0.31, duration: 0.45 }],
    },
  };
  const request = {
    ...{ cuts: [{ file: shots[4] ?? '', start: 0, dur: 0.8 }], songPath: song, round: 1 },
    requestKey: 'saved:job:1',
  };
  const made = await buildRound('veloran-build-draft', { ...request, documentary });
  expect(made).toMatchObject({ soundUnavailable: false, documentary: { duration: 3.84 } });
  expect(await readColourShots(made.path)).toEqual([
    { clip: 0, from: 0, to: 36 },
    { clip: 2, from: 36, to: 46 },
    { clip: 3, from: 46, to: 56 },
    { clip: 4, from: 56, to: 66 },
    { clip: 1, from: 66, to: 74 },
    { clip: 5, from: 74, to: 85 },
    { clip: 1, from: 85, to: 96 },
    { clip: 6, from: 96, to: 116 },
  ]);
});

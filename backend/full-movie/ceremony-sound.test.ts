/*
 * Makes a minute of noise whose level follows a formula, takes it through the lift and the film's
 * sound graph, and measures the film that comes out. Each test picks a level for its case and
 * compares stretches of the result. Loudness has ten values a second, so an index of 230 is second
 * 23.
 */
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { testApplication } from '../../tests/support/application.ts';
import { makeMedia } from '../../tests/support/media.ts';
import { loudnessOfFilm } from '../../tests/support/play-sound.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';
import { ceremonyLift } from './ceremony-levels.ts';
import { ceremonySound, soundLayers } from './ceremony-sound.ts';

const app = testApplication();
afterAll(app.remove);

const folder = app.folders.application;
const SECONDS = 60;

/** How loud each tenth of a second of a ceremony's film is, whose recorder heard noise of that level. */
const hearCeremony = async (name: string, level: string, channels = 'anull') => {
  const room = ['-f', 'lavfi', '-i', `anoisesrc=duration=${SECONDS}:amplitude=0.2:seed=1`];
  // With eval=frame the level is worked out again as t moves on; by default the filter would do so
  // only once.
  const filters = `volume='${level}':eval=frame,${channels}`;
  const file = await makeMedia(folder, name, ...room, '-af', filters);
  const sync = { fps: 25, recorder: name, t0: 0, offsets: {}, durations: {} };
  // The segment has no recIn, so the recorder is taken as one piece from t0 on.
  const cut = { segments: [{ src: 'a.mp4', in: 0, dur: SECONDS }], sync, fileOf: () => file };
  const layers = soundLayers(cut, SECONDS);
  const lift = await ceremonyLift(layers, SECONDS, { records: join(folder, 'records') });
  const { inputs, graph } = ceremonySound(layers, SECONDS, lift);
  const film = join(folder, `film of ${name}`);
  await runFFmpeg({ inputs, output: ['-filter_complex', graph, '-map', '[sound]', film] });
  const loudness = await loudnessOfFilm(film);
  expect(loudness).toHaveLength(10 * SECONDS);
  return loudness;
};

test('where nobody speaks, the hiss of the room stays as far below the voices as it was recorded', async () => {
  const loudness = await hearCeremony('hiss.wav', 'if(between(t,5,15)+gt(t,50),1,0.01)');
  // The stretches stop a little short of each change at 5, 15 and 50 seconds, where the level is
  // still on its way.
  const hiss = Math.max(...loudness.slice(0, 48), ...loudness.slice(152, 498));
  const voice = Math.min(...loudness.slice(60, 148), ...loudness.slice(510, 598));
  expect(voice).toBeGreaterThan(0.03);
  // Recorded at a hundredth of the voices, the hiss may come up to a fiftieth at most.
  expect(hiss).toBeLessThan(voice / 50);
});

test('vows that are whispered in a quiet room come nearer to the loud voices around them', async () => {
  const [quiet, whispered] = [0.002, 0.04];
  const level = `if(between(t,22,38),${whispered},if(between(t,20,40),${quiet},1))`;
  const loudness = await hearCeremony('vows.wav', level);
  const vows = Math.min(...loudness.slice(230, 370));
  const voice = Math.max(...loudness.slice(50, 180), ...loudness.slice(420, 580));
  // Recorded at 0.04 of the voices, the whisper has to reach more than 0.048 of them.
  expect(vows / voice).toBeGreaterThan(1.2 * whispered);
});

test('a recorder whose cable turned one channel around is raised as any other', async () => {
  const right = await hearCeremony('right.wav', '0.05', 'pan=stereo|c0=c0|c1=c0');
  // The two channels cancel each other when added, so a plain sum would leave nothing to measure.
  const turned = await hearCeremony('turned.wav', '0.05', 'pan=stereo|c0=c0|c1=-1*c0');
  for (const at of [100, 300, 500]) {
    // The bounds allow the same ratio either way, as 1.25 is 1 / 0.8.
    expect(turned[at]).toBeGreaterThan(0.8 * (right[at] ?? 1));
    expect(turned[at]).toBeLessThan(1.25 * (right[at] ?? 0));
  }
});

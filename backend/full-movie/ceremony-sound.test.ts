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

test('where nobody speaks, the hiss of the room stays as far below the voices as it was recorded', async () => {
  const folder = app.folders.application;
  const seconds = 60;
  const room = ['-f', 'lavfi', '-i', `anoisesrc=duration=${seconds}:amplitude=0.2:seed=1`];
  const level = 'if(between(t,5,15)+gt(t,50),1,0.01)';
  const file = await makeMedia(folder, 'r.wav', ...room, '-af', `volume='${level}':eval=frame`);
  const sync = { fps: 25, recorder: 'r.wav', t0: 0, offsets: {}, durations: {} };
  const cut = { segments: [{ src: 'a.mp4', in: 0, dur: seconds }], sync, fileOf: () => file };
  const layers = soundLayers(cut, seconds);
  const lift = await ceremonyLift(layers, seconds, { records: join(folder, 'records') });
  const { inputs, graph } = ceremonySound(layers, seconds, lift);
  const film = join(folder, 'film.wav');
  await runFFmpeg({ inputs, output: ['-filter_complex', graph, '-map', '[sound]', film] });
  const loudness = await loudnessOfFilm(film);
  expect(loudness).toHaveLength(10 * seconds);
  const hiss = Math.max(...loudness.slice(0, 48), ...loudness.slice(152, 498));
  const voice = Math.min(...loudness.slice(60, 148), ...loudness.slice(510, 598));
  expect(voice).toBeGreaterThan(0.03);
  expect(hiss).toBeLessThan(voice / 50);
});

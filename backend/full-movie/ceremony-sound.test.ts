import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { testApplication } from '../../tests/support/application.ts';
import { makeMedia } from '../../tests/support/media.ts';
import { loudnessOfFilm } from '../../tests/support/play-sound.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';
import { ceremonySound, soundLayers } from './ceremony-sound.ts';

const app = testApplication();
afterAll(app.remove);

test('the hiss before anybody speaks stays far below the voices', async () => {
  const folder = app.folders.application;
  const speech = ['-f', 'lavfi', '-i', 'anoisesrc=duration=10:amplitude=0.2:seed=1'];
  const quietAtFirst = "volume='if(lt(t,5),0.005,1)':eval=frame";
  const file = await makeMedia(folder, 'r.wav', ...speech, '-af', quietAtFirst);
  const sync = { fps: 25, recorder: 'r.wav', t0: 0, offsets: {}, durations: {} };
  const cut = { segments: [{ src: 'a.mp4', in: 0, dur: 10 }], sync, fileOf: () => file };
  const { inputs, graph } = ceremonySound(soundLayers(cut, 10), 10);
  const film = join(folder, 'film.wav');
  await runFFmpeg({ inputs, output: ['-filter_complex', graph, '-map', '[sound]', film] });
  const loudness = await loudnessOfFilm(film);
  expect(loudness).toHaveLength(100);
  const hiss = Math.max(...loudness.slice(0, 48));
  const voice = Math.min(...loudness.slice(60, 98));
  expect(voice).toBeGreaterThan(0.04);
  expect(hiss).toBeLessThan(voice / 20);
});

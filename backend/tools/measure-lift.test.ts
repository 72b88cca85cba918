/*
 * Compares the envelope of measureLift with what the filters really do to a made recording. Its
 * loudness is taken second by second, once unchanged and once through the film's filters. The
 * first, raised by the envelope's gain, must come out close to the second. Both tests write into
 * one temporary folder, which is removed after them.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { gainAt } from '../../tests/support/gain-at.ts';
import { makeMedia } from '../../tests/support/media.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { measureLift } from './measure-lift.ts';
import { runFFmpeg } from './run-ffmpeg.ts';
import { EVEN_SPEECH } from './sound-filters.ts';

const folder = mkdtempSync(join(tmpdir(), 'tovix-lift-'));
afterAll(() => removeFolder(folder));

const RATE = 8000;
const SECONDS = 40;

/** How loud each second is, in dB. */
const loudness = async (file: string, filters: string): Promise<number[]> => {
  const format = ['-ar', `${RATE}`, '-ac', '1', '-f', 'f32le', '-'];
  const { output } = await runFFmpeg({ inputs: [{ file }], output: ['-af', filters, ...format] });
  // Copied first, because a Buffer may be a piece of a larger shared one, whose other bytes
  // `buffer` would bring along.
  const samples = new Float32Array(new Uint8Array(output).buffer);
  return Array.from({ length: SECONDS }, (_, second) => {
    const heard = samples.subarray(second * RATE, (second + 1) * RATE);
    return 10 * Math.log10(heard.reduce((sum, sample) => sum + sample ** 2, 0) / RATE);
  });
};

test('a soft speaker before a loud one is raised as much as the film raises him', async () => {
  // Words of a quarter of a second; nobody speaks from second 18 to 22.
  const words = "'random(0)*lt(mod(t,0.35),0.25)*(0.02*lt(t,18)+0.4*gt(t,22))'";
  const sound = ['-f', 'lavfi', '-i', `aevalsrc=${words}:s=${RATE}:d=${SECONDS}`];
  const file = await makeMedia(folder, 'speakers.wav', ...sound);
  const film = `${EVEN_SPEECH},loudnorm=I=-16:TP=-2:LRA=11`;
  const told: number[] = [];
  const lift = await measureLift({ inputs: [{ file }] }, film, {
    onHeard: (seconds) => told.push(seconds),
  });
  expect(told.at(-1)).toBeCloseTo(SECONDS, 0);
  const levels = lift.map(({ time, gain }) => [time, gain] as const);
  // Steps of half a second would give up to 80 points for 40 seconds, so fewer than 40 shows that
  // needless ones are left out.
  expect(levels.length).toBeLessThan(SECONDS);

  const [camera, heard] = await Promise.all([loudness(file, 'anull'), loudness(file, film)]);
  const misses = camera.map((level, second) => {
    const raised = level + 20 * Math.log10(gainAt(levels, second + 0.5));
    // In the pause the level is -Infinity, from which no useful difference can be taken.
    return second >= 17 && second <= 22 ? 0 : Math.abs(raised - (heard[second] ?? 0));
  });
  expect(Math.max(...misses)).toBeLessThan(1.5);
  // Otherwise filters that raise nothing would pass too.
  expect((heard[10] ?? 0) - (camera[10] ?? 0)).toBeGreaterThan(10);
});

test('a silent sound is left as it is', async () => {
  const file = await makeMedia(folder, 'silence.wav', '-f', 'lavfi', '-i', 'anullsrc', '-t', '1');
  // A mean square of 0 is below the threshold, so no step becomes a point.
  expect(await measureLift({ inputs: [{ file }] }, EVEN_SPEECH)).toEqual([]);
});

import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeMedia } from '../../tests/support/media.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';
import { buildDocumentary } from './documentary-build.ts';
import { documentaryChannels } from './documentary-channels.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;

/** Seconds from one flash to the next, each with a click. */
const BEAT = 1.001;

/** As American cameras film it. */
const film = (name: string, ...encoder: string[]) => {
  const flash = "drawbox=color=white:t=fill:enable='between(mod(n,30),15,17)'";
  const click = `0.8*sin(2000*PI*t)*lt(mod(t+${BEAT / 2}\\,${BEAT})\\,0.08)`;
  const picture = `color=black:s=64x36:r=30000/1001:d=9,${flash}`;
  const tracks = ['-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', `aevalsrc=${click}:d=9`];
  return makeMedia(folder, name, ...tracks, '-c:v', 'libx264', '-g', '30', ...encoder);
};

/** By how many frames each flash of a film comes after its click. */
const lagsOf = async (file: string): Promise<number[]> => {
  const read = async (...output: string[]) =>
    new Uint8Array((await runFFmpeg({ inputs: [{ file }], output: [...output, '-'] })).output);
  const light = await read('-vf', 'scale=1:1:flags=area,format=gray', '-an', '-f', 'rawvideo');
  const sound = await read('-ac', '1', '-ar', '8000', '-vn', '-f', 's16le');
  const loud = [...new Int16Array(sound.buffer)].flatMap((level, at) =>
    Math.abs(level) > 3000 ? at / 320 : [],
  );
  const clicks = loud.filter((at, index) => at - (loud[index - 1] ?? -9) > 5);
  const flashes = [...light].flatMap((level, at) =>
    level > 128 && (light[at - 1] ?? 0) <= 128 ? at : [],
  );
  expect(flashes).toHaveLength(clicks.length);
  return flashes.map((flash, index) => flash - (clicks[index] ?? 0));
};

/** Each holds a flash and ends between two frames. */
const ranges = Array.from({ length: 5 }, (_, index) => {
  const start = index * BEAT + 0.213 + index * 0.021;
  return { start, end: start + 0.51 };
});

test.each([
  { name: 'speech.mov', encoder: ['-c:a', 'pcm_s16le'], bed: 'recorder.m4a' },
  { name: '00001.MTS', encoder: ['-c:a', 'ac3', '-f', 'mpegts'] },
])('in $name every word stays under its picture, to the last range', async (speech) => {
  const file = await film(speech.name, ...speech.encoder);
  const audioPath = speech.bed && (await makeMedia(folder, speech.bed, '-i', file, '-vn'));
  const documentary = await buildDocumentary(
    { plan: { clips: [{ path: file, audioPath, text: '', ranges }] } },
    { canvas: { width: 64, height: 36 }, fps: 25, folder: join(folder, 'made'), report: () => {} },
  );
  const call = callerOf(app, documentaryChannels);
  const preview = await call('documentary-preview', { file, audioFile: audioPath, ranges });
  for (const made of [documentary.path ?? '', preview]) {
    const lags = await lagsOf(made);
    expect(lags).toHaveLength(ranges.length);
    expect(Math.max(...lags.map(Math.abs))).toBeLessThan(0.6);
  }
});

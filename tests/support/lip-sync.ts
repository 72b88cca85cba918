import { expect } from 'vitest';
import { runFFmpeg } from '../../backend/tools/run-ffmpeg.ts';
import { makeMedia } from './media.ts';

/** Seconds from one flash to the next, each with a click. */
export const BEAT = 1.001;

/** Filmed as American cameras do. */
export const filmFlashes = (folder: string, name: string, ...encoder: string[]) => {
  const flash = "drawbox=color=white:t=fill:enable='between(mod(n,30),15,17)'";
  const click = `0.8*sin(2000*PI*t)*lt(mod(t+${BEAT / 2}\\,${BEAT})\\,0.08)`;
  const picture = `color=black:s=64x36:r=30000/1001:d=9,${flash}`;
  const tracks = ['-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', `aevalsrc=${click}:d=9`];
  return makeMedia(folder, name, ...tracks, '-c:v', 'libx264', '-g', '30', ...encoder);
};

/** By how many frames each flash of a film comes after its click. */
const flashLags = async (file: string): Promise<number[]> => {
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

/** A film shows what stands when a frame begins: each flash with the first frame after its click. */
export const expectInSync = async (file: string, flashes: number): Promise<void> => {
  const lags = await flashLags(file);
  expect(lags).toHaveLength(flashes);
  expect(Math.min(...lags)).toBeGreaterThan(-0.2);
  expect(Math.max(...lags)).toBeLessThan(1);
};

import { writeFile } from 'node:fs/promises';

const WIDTH = 1600;
const HEIGHT = 900;

export interface Lights {
  count: number;
  /** Of the largest, in pixels; the smallest have a quarter. */
  radius: number;
  colours: [red: number, green: number, blue: number][];
  /** How much the brightest hide of what is behind them, 0 to 1. */
  strength: number;
}

/** Draws soft discs on a clear ground: dust in the sun, petals, lamps out of focus. */
export const drawLights = async (path: string, lights: Lights): Promise<string> => {
  const pixels = Buffer.alloc(WIDTH * HEIGHT * 4);
  for (let disc = 0; disc < lights.count; disc++) {
    const radius = lights.radius * (0.25 + 0.75 * Math.random() ** 2);
    const [left, top] = [Math.random() * WIDTH, Math.random() * HEIGHT];
    const colour = lights.colours[disc % lights.colours.length] ?? [255, 255, 255];
    const strength = lights.strength * (0.4 + 0.6 * Math.random());
    for (let y = Math.max(0, Math.ceil(top - radius)); y < Math.min(HEIGHT, top + radius); y++) {
      for (let x = Math.max(0, Math.ceil(left - radius)); x < Math.min(WIDTH, left + radius); x++) {
        const edge = 1 - Math.hypot(x - left, y - top) / radius;
        const alpha = Math.round(255 * strength * Math.min(1, Math.max(0, edge * 3)));
        const at = (y * WIDTH + x) * 4;
        if (alpha > (pixels[at + 3] ?? 0)) pixels.set([...colour, alpha], at);
      }
    }
  }
  const head = `P7\nWIDTH ${WIDTH}\nHEIGHT ${HEIGHT}\nDEPTH 4\nMAXVAL 255\nTUPLTYPE RGB_ALPHA\nENDHDR\n`;
  await writeFile(path, Buffer.concat([Buffer.from(head), pixels]));
  return path;
};

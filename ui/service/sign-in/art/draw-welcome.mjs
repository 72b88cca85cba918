// Draws the welcome picture: a lake shore at dusk, seen through a wide-open lens that is focused far
// away. Every light is a point; the nearer it is, the larger and fainter its disc.
//   node draw-welcome.mjs OUT.jpg
import { spawnSync } from 'node:child_process';

const WIDTH = 1760;
const HEIGHT = 990;
const HORIZON = 0.6 * HEIGHT;
const APERTURE = 300;

const CHAMPAGNE = [1, 0.58, 0.22];
const AMBER = [1, 0.36, 0.06];
const MOON = [0.34, 0.6, 1];

let seed = 20260417;
const random = () => {
  seed = (Math.imul(seed, 1664525) + 1013904223) >>> 0;
  return seed / 2 ** 32;
};
const between = (low, high) => low + (high - low) * random();
const normal = () => random() + random() + random() + random() - 2;
const smooth = (from, to, value) => {
  const t = Math.min(1, Math.max(0, (value - from) / (to - from)));
  return t * t * (3 - 2 * t);
};

const picture = new Float32Array(WIDTH * HEIGHT * 3);

const paint = (x, y, reach, colour, lightAt) => {
  const bottom = Math.min(HEIGHT, y + reach);
  const right = Math.min(WIDTH, x + reach);
  for (let row = Math.max(0, Math.floor(y - reach)); row < bottom; row++)
    for (let column = Math.max(0, Math.floor(x - reach)); column < right; column++) {
      const light = lightAt(column - x, row - y);
      if (light <= 0) continue;
      const at = (row * WIDTH + column) * 3;
      for (let part = 0; part < 3; part++) picture[at + part] += colour[part] * light;
    }
};

/** Light that strays in the lens: it falls off steeply and ends nowhere in particular. */
const glow = (x, y, size, colour, light) => {
  const reach = 7 * size;
  paint(x, y, reach, colour, (dx, dy) => {
    const square = dx * dx + dy * dy;
    return (light * (1 - smooth(0.3, 1, Math.sqrt(square) / reach))) / (1 + square / size ** 2);
  });
};

/** A point of light out of focus: the shape of the lens's opening, brighter towards its rim. */
const disc = (x, y, radius, colour, light) => {
  const soft = 1 + 0.03 * radius + radius ** 2 / 900;
  // Towards the corners the barrel of the lens cuts the disc.
  const cutX = (0.6 * radius * (x - WIDTH / 2)) / WIDTH;
  const cutY = (0.6 * radius * (y - HEIGHT / 2)) / WIDTH;
  paint(x, y, radius + soft, colour, (dx, dy) => {
    const distance = Math.hypot(dx, dy);
    const barrel = Math.hypot(dx + cutX, dy + cutY);
    const inside =
      (1 - smooth(radius - soft, radius + soft, distance)) *
      (1 - smooth(1.06 * radius - soft, 1.06 * radius + soft, barrel));
    const rim = smooth(0.7, 0.96, distance / radius);
    return light * inside * (0.7 + 0.7 * rim ** 2);
  });
};

/** Light spreads over its disc, so what is near shines softly and what is far burns. */
const shine = (x, y, away, colour, power) => {
  const radius = 3.5 + APERTURE / away;
  const light = (power * 75) / radius ** 1.6;
  disc(x, y, radius, colour, light);
  glow(x, y, 2.4 * radius, colour, 0.05 * light);
};

/** A lamp's image in the water, drawn out and broken by the waves. */
const streak = (x, y, width, length, colour, light) => {
  const phase = between(0, 6);
  paint(x, y, 4 * length, colour, (dx, down) => {
    if (down < 0 || Math.abs(dx) > 8 * width) return 0;
    const wave = 0.6 + 0.4 * Math.sin(phase + 26 * Math.log(1 + down / 60));
    const spread = width * (1 + down / length);
    const ends = smooth(0, 14, down) * (1 - smooth(2, 4, down / length));
    return light * wave * ends * Math.exp(-((dx / spread) ** 2) - down / length);
  });
};

/** The lamps of the far shore. */
const shore = (lamps) => {
  for (let lamp = 0; lamp < lamps; lamp++) {
    const away = 20 + 90 * random() ** 0.6;
    const x = 0.67 * WIDTH + 0.2 * WIDTH * Math.max(-1.4, normal());
    const y = 8 + 54 * random() ** 1.6;
    const colour = random() < 0.05 ? MOON : random() < 0.45 ? AMBER : CHAMPAGNE;
    const power = 0.7 * Math.exp(0.9 * normal());
    shine(x, HORIZON - y, away, colour, power);
    const image = HORIZON + 0.8 * y;
    streak(x, image, 5 + 90 / away, between(50, 120), colour, 0.7 * power);
    for (let glint = 0; glint < 3; glint++)
      shine(x + 9 * normal(), image + between(6, 190), away, colour, 0.5 * power * random() ** 2);
  }
};

/** The last light of the day behind the hills, and all of it once more in the water. */
const dusk = () => {
  for (let column = 0; column < WIDTH; column++) {
    const along = column / WIDTH;
    const west = Math.exp(-(((along - 0.62) / 0.24) ** 2));
    const hills =
      HEIGHT * (0.065 + 0.022 * Math.sin(7.3 * along + 0.4) + 0.01 * Math.sin(17 * along + 2));
    for (let row = 0; row < HEIGHT; row++) {
      const away = Math.abs(row - HORIZON);
      const up = away / HORIZON;
      const inWater = row > HORIZON;
      const open = smooth(hills - 14, hills + (inWater ? 60 : 14), away) * (inWater ? 0.4 : 1);
      const blue = 0.12 + 0.88 * Math.exp(-2.6 * up);
      const glowing = west * Math.exp(-up / 0.15);
      const at = (row * WIDTH + column) * 3;
      picture[at] = 0.0015 + open * (0.014 * blue + 2.4 * glowing);
      picture[at + 1] = 0.0025 + open * (0.045 * blue + 0.98 * glowing);
      picture[at + 2] = 0.007 + open * (0.14 * blue + 0.16 * glowing);
    }
  }
};

dusk();
shore(60);
// Candles on the terrace, just in front of the lens.
shine(0.57 * WIDTH, 1.03 * HEIGHT, 2, AMBER, 2.4);
shine(0.69 * WIDTH, 0.95 * HEIGHT, 2.6, CHAMPAGNE, 2.4);
shine(0.76 * WIDTH, 1.04 * HEIGHT, 1.7, AMBER, 2.4);
shine(0.88 * WIDTH, 0.93 * HEIGHT, 2.2, CHAMPAGNE, 2.4);

// A dark tint will lie over it all: colours stay pure up to the brightest.
const bytes = Buffer.alloc(picture.length);
for (let at = 0; at < picture.length; at += 3) {
  const peak = Math.max(picture[at], picture[at + 1], picture[at + 2]);
  const mapped = (1 - Math.exp(-2 * peak)) ** (1 / 2.2);
  const white = 0.25 * smooth(0.8, 4, peak);
  const grain = normal() * 0.017;
  for (let part = at; part < at + 3; part++) {
    const hue = (picture[part] / peak) ** (1 / 2.2);
    const light = mapped * (hue + (1 - hue) * white) + grain;
    bytes[part] = Math.round(255 * Math.min(1, Math.max(0, light)));
  }
}

const size = `${WIDTH}x${HEIGHT}`;
const input = ['-f', 'rawvideo', '-pix_fmt', 'rgb24', '-s', size, '-i', '-'];
const { status, stderr } = spawnSync(
  'ffmpeg',
  ['-y', '-v', 'error', ...input, '-pix_fmt', 'yuvj420p', '-q:v', '2', process.argv[2]],
  { input: bytes },
);
if (status !== 0) throw new Error(String(stderr));

// Draws the welcome picture: a long table under festoon lights at dusk, seen through a wide-open
// lens. Every light is a point in space; its distance from the plane of focus sets its disc.
//   node draw-welcome.mjs OUT.jpg
import { spawnSync } from 'node:child_process';

const WIDTH = 2240;
const HEIGHT = 1260;
const FOCAL = 1.18 * WIDTH;
const HORIZON = 0.6 * HEIGHT;
const VANISHING = 0.56 * WIDTH;
const FOCUS = 4.8;
const BLUR = 400;

const BULB = [1, 0.87, 0.68];
const CANDLE = [1, 0.85, 0.63];

let seed = 20260417;
const random = () => {
  seed = (Math.imul(seed, 1664525) + 1013904223) >>> 0;
  return seed / 2 ** 32;
};
const between = (low, high) => low + (high - low) * random();

const picture = new Float32Array(WIDTH * HEIGHT * 3);

const smooth = (from, to, value) => {
  const t = Math.min(1, Math.max(0, (value - from) / (to - from)));
  return t * t * (3 - 2 * t);
};

const addGlow = (x, y, wide, high, [red, green, blue]) => {
  for (
    let row = Math.max(0, Math.floor(y - 3 * high));
    row < Math.min(HEIGHT, y + 3 * high);
    row++
  ) {
    const down = ((row - y) / high) ** 2;
    for (
      let column = Math.max(0, Math.floor(x - 3 * wide));
      column < Math.min(WIDTH, x + 3 * wide);
      column++
    ) {
      const light = Math.exp(-0.5 * (down + ((column - x) / wide) ** 2)) - 0.011;
      if (light <= 0) continue;
      const at = (row * WIDTH + column) * 3;
      picture[at] += red * light;
      picture[at + 1] += green * light;
      picture[at + 2] += blue * light;
    }
  }
};

/** A point of light out of focus: a disc, a little brighter at its rim, cut by the lens's edge. */
const addDisc = (x, y, radius, strength, [red, green, blue], tall = 1) => {
  const edge = Math.max(1.2, radius * 0.05);
  const awayX = (x - WIDTH / 2) / WIDTH;
  const awayY = (y - HEIGHT / 2) / WIDTH;
  const reach = radius + edge;
  for (
    let row = Math.max(0, Math.floor(y - reach * tall));
    row < Math.min(HEIGHT, y + reach * tall);
    row++
  ) {
    for (
      let column = Math.max(0, Math.floor(x - reach));
      column < Math.min(WIDTH, x + reach);
      column++
    ) {
      const dx = column - x;
      const dy = (row - y) / tall;
      const distance = Math.hypot(dx, dy);
      const vignette = Math.hypot(dx + awayX * radius * 0.55, dy + awayY * radius * 0.55);
      const inside =
        (1 - smooth(radius - edge, radius + edge, distance)) *
        (1 - smooth(radius * 1.04 - edge, radius * 1.04 + edge, vignette));
      if (inside <= 0) continue;
      const light =
        strength *
        inside *
        (0.34 + (0.22 * distance) / radius + 0.44 * smooth(0.82, 0.97, distance / radius));
      const at = (row * WIDTH + column) * 3;
      picture[at] += red * light;
      picture[at + 1] += green * light;
      picture[at + 2] += blue * light;
    }
  }
};

const project = (x, y, z) => ({
  x: VANISHING + (FOCAL * x) / z,
  y: HORIZON - (FOCAL * y) / z,
  radius: Math.max(6, BLUR * Math.abs(1 / FOCUS - 1 / z)),
});

const addHalo = ({ x, y }, reach, light, colour) =>
  addGlow(
    x,
    y,
    reach,
    reach,
    colour.map((part) => part * light),
  );

const addFarBulb = (x, y, z) => {
  const power = between(0.6, 1.3);
  const seen = project(x, y, z);
  const strength = (power * 2600) / (seen.radius ** 2 + 260) / (0.4 + z * 0.055);
  addDisc(seen.x, seen.y, seen.radius, Math.min(strength, 0.95), BULB);
  addHalo(seen, seen.radius * 2.2, 0.02 * power, BULB);
};

/** A bulb in the plane of focus: its glass, the filament's glare, and the light in the air. */
const addBulb = (seen, power) => {
  addDisc(seen.x, seen.y + 9, 11, 0.55 * power, [1, 0.8, 0.52], 1.25);
  addHalo({ x: seen.x, y: seen.y + 9 }, 5.5, 4 * power, [1, 0.93, 0.8]);
  addHalo(seen, 26, 0.9 * power, [1, 0.78, 0.5]);
  addHalo(seen, 120, 0.14 * power, [1, 0.74, 0.46]);
};

// Dusk: the last blue high up, warm haze where the tables are.
for (let row = 0; row < HEIGHT; row++) {
  const height = row / HEIGHT;
  for (let column = 0; column < WIDTH; column++) {
    const at = (row * WIDTH + column) * 3;
    const sky = (1 - smooth(0.05, 0.7, height)) * (0.6 + (0.4 * column) / WIDTH);
    picture[at] = 0.012 + 0.035 * sky;
    picture[at + 1] = 0.013 + 0.075 * sky;
    picture[at + 2] = 0.018 + 0.14 * sky;
  }
}
addGlow(0.66 * WIDTH, HORIZON + 100, 620, 150, [0.1, 0.06, 0.032]);
addGlow(0.3 * WIDTH, HORIZON + 170, 460, 130, [0.06, 0.036, 0.02]);

/** Points along a wire that hangs between two posts. */
const hang = ([x0, y0, z0], [x1, y1, z1], sag, count, place) => {
  for (let point = 0; point <= count; point++) {
    const t = point / count;
    const at = (from, to) => from + (to - from) * t;
    place(at(x0, x1), at(y0, y1) - 4 * sag * t * (1 - t), at(z0, z1));
  }
};

hang([-8, 5.4, 20], [8, 3.2, 15], 1.2, 13, addFarBulb);
hang([-2, 1.6, 9], [6.5, 4.6, 11], 0.9, 9, addFarBulb);

const near = [[-3.1, 1.5, FOCUS], [3.1, 2, FOCUS], 1.2];
hang(...near, 4200, (x, y, z) => {
  const wire = project(x, y, z);
  addGlow(wire.x, wire.y, 1.1, 1.1, [0.045, 0.04, 0.034]);
});
hang(...near, 17, (x, y, z) => addBulb(project(x, y, z), between(0.85, 1.15)));

// Candles in loose groups on the tables, with their light on the cloth below.
for (const [x, z, candles] of [
  [-2.35, 6.6, 4],
  [-0.85, 7.6, 5],
  [0.25, 5.7, 4],
  [1.75, 6.9, 5],
  [-0.2, 12, 3],
  [3.4, 12, 3],
]) {
  for (let candle = 0; candle < candles; candle++) {
    const aside = x + ((candle + between(0.1, 0.9)) / candles - 0.5) * 0.12 * z;
    const deep = z + between(-0.5, 0.5);
    const flame = project(aside, -0.7 + between(-0.06, 0.14), deep);
    addDisc(flame.x, flame.y, flame.radius, 1.5 / (1 + flame.radius / 30), CANDLE, 1.12);
    addHalo(flame, 70, 0.085, CANDLE);
    const cloth = project(aside, -0.98, deep);
    addGlow(
      cloth.x,
      cloth.y,
      600 / z + 20,
      130 / z + 8,
      CANDLE.map((part) => part * 0.045),
    );
  }
}

// The sign-in screen lays a dark tint over the picture, so highlights keep their colour to the top.
const bytes = Buffer.alloc(picture.length);
for (let at = 0; at < picture.length; at += 3) {
  const peak = Math.max(picture[at], picture[at + 1], picture[at + 2]);
  const mapped = 1 - Math.exp(-2.5 * peak);
  const grain = (random() - 0.5) * 0.012;
  for (let part = at; part < at + 3; part++) {
    const hue = picture[part] / peak;
    const light = mapped * (hue + (1 - hue) * 0.16 * mapped ** 3) + grain;
    bytes[part] = Math.round(255 * Math.min(1, Math.max(0, light)));
  }
}

const size = `${WIDTH}x${HEIGHT}`;
const encode = ['-y', '-v', 'error', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-s', size, '-i', '-'];
const { status, stderr } = spawnSync(
  'ffmpeg',
  [...encode, '-pix_fmt', 'yuvj444p', '-q:v', '2', process.argv[2]],
  {
    input: bytes,
  },
);
if (status !== 0) throw new Error(String(stderr));

// Draws the welcome picture: a long table under festoon lights at dusk, seen through a wide-open
// lens. Every light is a point in space; its distance from the plane of focus sets its disc.
//   node draw-welcome.mjs OUT.jpg
import { spawnSync } from 'node:child_process';

const WIDTH = 2240;
const HEIGHT = 1260;
const FOCAL = 1.18 * WIDTH;
const HORIZON = 0.6 * HEIGHT;
const VANISHING = 0.56 * WIDTH;
const FOCUS = 5.2;
const BLUR = 430;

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
      const vignette = Math.hypot(dx + awayX * radius * 1.1, dy + awayY * radius * 1.1);
      const inside =
        (1 - smooth(radius - edge, radius + edge, distance)) *
        (1 - smooth(radius * 1.04 - edge, radius * 1.04 + edge, vignette));
      if (inside <= 0) continue;
      const light = strength * inside * (0.72 + 0.28 * smooth(0.4, 1, distance / radius));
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
  radius: Math.max(2.2, BLUR * Math.abs(1 / FOCUS - 1 / z)),
});

const addLight = (x, y, z, power, colour, tall) => {
  const seen = project(x, y, z);
  const strength = (power * 900) / (seen.radius ** 2 + 260) / (0.4 + z * 0.055);
  addDisc(seen.x, seen.y, seen.radius, Math.min(strength, 2.4), colour, tall);
  addGlow(
    seen.x,
    seen.y,
    seen.radius * 2.6,
    seen.radius * 2.6,
    colour.map((part) => part * strength * 0.05),
  );
};

// Dusk: the last blue high up, warm haze where the lights gather.
for (let row = 0; row < HEIGHT; row++) {
  const height = row / HEIGHT;
  for (let column = 0; column < WIDTH; column++) {
    const at = (row * WIDTH + column) * 3;
    const side = column / WIDTH;
    const sky = (1 - smooth(0, 0.62, height)) * (0.75 + 0.25 * side);
    picture[at] = 0.05 + 0.1 * sky;
    picture[at + 1] = 0.055 + 0.17 * sky;
    picture[at + 2] = 0.07 + 0.27 * sky;
  }
}
addGlow(VANISHING, HORIZON - 20, 620, 130, [0.5, 0.3, 0.14]);
addGlow(VANISHING, HORIZON + 250, 760, 150, [0.34, 0.2, 0.1]);

const BULB = [1, 0.72, 0.4];
const CANDLE = [1, 0.62, 0.3];

// Festoons hang from post to post along the table and meet in the distance.
for (const [side, top] of [
  [-3.1, 2.5],
  [-1.15, 3.1],
  [1.15, 3.1],
  [3.1, 2.5],
]) {
  for (let z = 2.1; z < 34; z += 0.62 + z * 0.018) {
    const sag = 0.42 * Math.sin((((z + side) % 5) / 5) * Math.PI);
    addLight(side + between(-0.05, 0.05), top - sag, z, between(0.8, 1.25), BULB);
  }
}

// Candles stand in pairs down the middle of the table, with their light on the cloth below.
for (let z = 2.5; z < 22; z += 0.75 + z * 0.05) {
  for (const side of [-0.34, 0.3]) {
    const x = side + between(-0.12, 0.12);
    const y = -0.42 + between(-0.05, 0.12);
    addLight(x, y, z, between(1.1, 1.7), CANDLE, 1.12);
    const cloth = project(x, -0.78, z);
    addGlow(
      cloth.x,
      cloth.y,
      190 / z + 14,
      60 / z + 6,
      CANDLE.map((part) => part * 0.16),
    );
  }
}

const curve = (light) => 1 - Math.exp(-1.55 * light);
const bytes = Buffer.alloc(WIDTH * HEIGHT * 3);
for (let at = 0; at < picture.length; at++)
  bytes[at] = Math.round(255 * Math.min(1, curve(picture[at]) + (random() - 0.5) * 0.006));

const size = `${WIDTH}x${HEIGHT}`;
const encode = ['-y', '-v', 'error', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-s', size, '-i', '-'];
const { status, stderr } = spawnSync('ffmpeg', [...encode, '-q:v', '5', process.argv[2]], {
  input: bytes,
});
if (status !== 0) throw new Error(String(stderr));

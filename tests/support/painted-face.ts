export const WIDTH = 240;
export const HEIGHT = 136;

export type Shade = [x: number, y: number, radiusX: number, radiusY: number, grey: number];

// Parts of a face in its own measure: hair, skin, brows, eyes, nose and mouth.
export const FACE: Shade[] = [
  [0, -0.27, 1, 0.84, 65],
  [0, 0.08, 0.64, 0.96, 235],
  ...[-1, 1].flatMap((side): Shade[] => [
    [side * 0.32, -0.25, 0.35, 0.08, 84],
    [side * 0.31, -0.09, 0.21, 0.09, 37],
  ]),
  [0, 0.26, 0.29, 0.17, 138],
  [0, 0.64, 0.44, 0.11, 85],
];

/** A picture of soft spots, so many pixels large, on a grey wall. */
export const paint = (shades: Shade[], size: number): Uint8Array => {
  const frame = new Uint8Array(WIDTH * HEIGHT).fill(110);
  for (const [left, top, radiusX, radiusY, grey] of shades)
    for (let at = 0; at < frame.length; at++) {
      const x = ((at % WIDTH) - 110) / size - left;
      const y = (Math.floor(at / WIDTH) - 70) / size - top;
      const cover = (1.15 - Math.hypot(x / radiusX, y / radiusY)) / 0.3;
      const share = Math.max(0, Math.min(1, cover));
      frame[at] = (frame[at] as number) * (1 - share) + grey * share;
    }
  return frame;
};

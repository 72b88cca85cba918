/** A picture as grey values, row after row. */
export type Grey = { values: Uint8Array; width: number; height: number };

export type Look = {
  /** Mean brightness, 0 black to 1 white. */
  light: number;
  /** How far brightness spreads around its mean: next to nothing in an empty picture. */
  contrast: number;
  /** Strength of fine detail: falls with blur, whether from focus or from movement. */
  sharpness: number;
};

export const lookOf = ({ values, width, height }: Grey): Look => {
  let sum = 0;
  let squares = 0;
  for (const value of values) {
    sum += value;
    squares += value * value;
  }
  const mean = sum / values.length;

  // A pixel against its four neighbours: zero on any plain or evenly shaded surface.
  let detail = 0;
  for (let y = 1; y < height - 1; y++) {
    for (let x = 1; x < width - 1; x++) {
      const at = y * width + x;
      const around =
        (values[at - 1] as number) +
        (values[at + 1] as number) +
        (values[at - width] as number) +
        (values[at + width] as number);
      detail += (4 * (values[at] as number) - around) ** 2;
    }
  }
  return {
    light: mean / 255,
    contrast: Math.sqrt(Math.max(0, squares / values.length - mean * mean)) / 255,
    sharpness: Math.sqrt(detail / ((width - 2) * (height - 2))) / 255,
  };
};

const DARKEST = 0.03;
const BRIGHTEST = 0.97;
const LEAST_CONTRAST = 0.01;
/** Detail for the contrast there is: a misty morning is not a blur. */
const LEAST_DETAIL = 0.03;

/** False for a covered lens, a blown-out or empty picture, and a blur in which nothing shows. */
export const isUsable = ({ light, contrast, sharpness }: Look): boolean =>
  light > DARKEST &&
  light < BRIGHTEST &&
  contrast > LEAST_CONTRAST &&
  sharpness / contrast > LEAST_DETAIL;

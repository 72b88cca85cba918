/**
 * A colour grade changes pictures the same way everywhere: pages apply its tables to pixels,
 * renders hand the same tables to FFmpeg.
 */

/** Key, label, minimum, maximum, step and neutral value. */
export const COLOR_CONTROLS = [
  ['temperature', 'Temperature', -100, 100, 1, 0],
  ['tint', 'Tint', -100, 100, 1, 0],
  ['saturation', 'Saturation', 0, 200, 1, 100],
  ['exposure', 'Exposure', -3, 3, 0.05, 0],
  ['contrast', 'Contrast', -100, 100, 1, 0],
  ['highlights', 'Highlights', -100, 100, 1, 0],
  ['shadows', 'Shadows', -100, 100, 1, 0],
  ['whites', 'Whites', -100, 100, 1, 0],
  ['blacks', 'Blacks', -100, 100, 1, 0],
] as const;

export type ColorControl = (typeof COLOR_CONTROLS)[number][0];

/** Exposure in stops, saturation in percent, the rest from -100 to 100. */
export type ColorGrade = Record<ColorControl, number>;

const LEVELS = 256;

const clamp = (value: number, low = 0, high = 1): number => Math.min(high, Math.max(low, value));

const asNumber = (value: unknown): number =>
  value === null || ['number', 'string', 'boolean'].includes(typeof value)
    ? Number(value)
    : Number.NaN;

/** A whole grade from whatever was stored; values that are no numbers become neutral. */
export const normalizeColor = (value?: unknown): ColorGrade => {
  const given = (value ?? {}) as Record<string, unknown>;
  const settings = COLOR_CONTROLS.map(([key, , minimum, maximum, , neutral]) => {
    const setting = asNumber(given[key]);
    return [key, Number.isFinite(setting) ? clamp(setting, minimum, maximum) : neutral];
  });
  return Object.fromEntries(settings) as ColorGrade;
};

export const hasColor = (value?: unknown): boolean => {
  const grade = normalizeColor(value);
  return COLOR_CONTROLS.some(([key, , , , , neutral]) => grade[key] !== neutral);
};

const toneTable = (grade: ColorGrade, gain: number): Float32Array =>
  Float32Array.from({ length: LEVELS }, (_, level) => {
    // Exposure acts on light, so it goes through the display's gamma and back.
    const light = (level / 255) ** 2.2 * 2 ** grade.exposure;
    const balanced = light ** (1 / 2.2) * gain;
    const contrasted = (balanced - 0.5) * (1 + grade.contrast / 125) + 0.5;
    const t = clamp(contrasted);
    const shadows = (grade.shadows / 100) * 0.35 * (1 - t) ** 2 * t * 4;
    const highlights = (grade.highlights / 100) * 0.35 * t ** 2 * (1 - t) * 4;
    const whites = (grade.whites / 100) * 0.25 * t ** 3;
    const blacks = (grade.blacks / 100) * 0.25 * (1 - t) ** 3;
    return clamp(contrasted + shadows + highlights + whites + blacks);
  });

/** What each 8-bit level of red, green and blue becomes, from 0 to 1. */
export const colorTables = (value?: unknown): [Float32Array, Float32Array, Float32Array] => {
  const grade = normalizeColor(value);
  const { temperature, tint } = grade;
  return [
    toneTable(grade, 1 + 0.0015 * temperature + 0.0007 * tint),
    toneTable(grade, 1 - 0.001 * tint),
    toneTable(grade, 1 - 0.0015 * temperature + 0.0007 * tint),
  ];
};

/** The tables as a `.cube` file for FFmpeg's `lut1d`. */
export const colorCube = (value?: unknown): string => {
  const tables = colorTables(value);
  const rows = Array.from({ length: LEVELS }, (_, level) =>
    tables.map((table) => (table[level] as number).toFixed(8)).join(' '),
  );
  return `TITLE "Tovix Color"\nLUT_1D_SIZE ${LEVELS}\n${rows.join('\n')}\n`;
};

const LUMA = [0.2126, 0.7152, 0.0722];

/** Nine numbers, row by row. */
export const saturationMatrix = (value?: unknown): number[] => {
  const saturation = normalizeColor(value).saturation / 100;
  return [0, 1, 2].flatMap((row) =>
    LUMA.map((weight, column) => (1 - saturation) * weight + (row === column ? saturation : 0)),
  );
};

const MATRIX_OPTIONS = ['rr', 'rg', 'rb', 'gr', 'gg', 'gb', 'br', 'bg', 'bb'];

export const colorSaturationFilter = (value?: unknown): string => {
  const options = saturationMatrix(value).map(
    (entry, index) => `${MATRIX_OPTIONS[index]}=${entry.toFixed(8)}`,
  );
  return `colorchannelmixer=${options.join(':')}`;
};

/** Grades RGBA pixels in place. */
export const applyColorPixels = (pixels: Uint8ClampedArray, value?: unknown): Uint8ClampedArray => {
  if (!hasColor(value)) return pixels;
  const [reds, greens, blues] = colorTables(value);
  const [rr, rg, rb, gr, gg, gb, br, bg, bb] = saturationMatrix(value) as [
    ...[number, number, number],
    ...[number, number, number],
    ...[number, number, number],
  ];
  for (let at = 0; at < pixels.length; at += 4) {
    const red = reds[pixels[at] as number] as number;
    const green = greens[pixels[at + 1] as number] as number;
    const blue = blues[pixels[at + 2] as number] as number;
    // The array itself clamps what it stores and rounds halves to even.
    pixels[at] = (rr * red + rg * green + rb * blue) * 255;
    pixels[at + 1] = (gr * red + gg * green + gb * blue) * 255;
    pixels[at + 2] = (br * red + bg * green + bb * blue) * 255;
  }
  return pixels;
};

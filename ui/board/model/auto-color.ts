/*
 * Works in two steps: the pixels are reduced to percentiles of lightness and means of the middle
 * tones, and the grade is computed from those numbers alone. The second step first judges whether
 * the picture is low key, bright or flat, and this decides which corrections apply and how
 * strongly. Corrections are held within limits, and those for a flat picture come last, over the
 * others.
 */
import { type ColorGrade, normalizeColor } from '../../../common/picture/color-grade.ts';
import { clamp } from '../../shared/clamp.ts';

/** Finds the grade that a picture needs from how its light and its colours are spread. */

export interface GradeStatistics {
  /** So dark, from 0 to 1, is this share of the picture at most. */
  p1: number;
  p5: number;
  p50: number;
  p95: number;
  p99: number;
  /** Means of the pixels that are neither dark nor bright, from 0 to 255. */
  midR: number;
  midG: number;
  midB: number;
  /** How colourful those are, from 0 to 1. */
  chroma: number;
}

/**
 * A fifth of the scale from 0 to 255 is left out at either end, the limits included.
 */
const MID_TONES = { above: 51, below: 204 };

export const imageGradeStatistics = (
  pixels: Uint8ClampedArray,
  width: number,
  height: number,
): GradeStatistics => {
  const histogram = new Uint32Array(256);
  const count = width * height;
  const mid = { count: 0, red: 0, green: 0, blue: 0, saturation: 0, coloured: 0 };
  // Four bytes a pixel; the fourth, alpha, is not looked at.
  for (let at = 0; at < count * 4; at += 4) {
    const [red, green, blue] = [pixels[at], pixels[at + 1], pixels[at + 2]] as [
      number,
      number,
      number,
    ];
    // The Rec. 709 weights add up to 1, so luma keeps the scale of the channels.
    const luma = 0.2126 * red + 0.7152 * green + 0.0722 * blue;
    const level = Math.min(255, Math.round(luma));
    histogram[level] = (histogram[level] as number) + 1;
    if (luma <= MID_TONES.above || luma >= MID_TONES.below) continue;
    mid.count++;
    mid.red += red;
    mid.green += green;
    mid.blue += blue;
    const most = Math.max(red, green, blue);
    if (most === 0) continue;
    mid.saturation += (most - Math.min(red, green, blue)) / most;
    mid.coloured++;
  }
  // Walks up from black until the share is reached: with three pixels at levels 0, 132 and 255,
  // half is 1.5 pixels, which is reached at 132.
  const percentile = (share: number): number => {
    let seen = 0;
    const level = histogram.findIndex((pixelsOfLevel) => {
      seen += pixelsOfLevel;
      return seen >= share * count;
    });
    return level < 0 ? 1 : level / 255;
  };
  // Without middle tones the three means are equal, so no colour cast is found.
  const meanOf = (sum: number): number => (mid.count > 0 ? sum / mid.count : 128);
  return {
    p1: percentile(0.01),
    p5: percentile(0.05),
    p50: percentile(0.5),
    p95: percentile(0.95),
    p99: percentile(0.99),
    midR: meanOf(mid.red),
    midG: meanOf(mid.green),
    midB: meanOf(mid.blue),
    chroma: mid.coloured > 0 ? mid.saturation / mid.coloured : 0.2,
  };
};

/** A picture that is nearly right stays as it is. */
const deadZone = (value: number, width: number): number => (Math.abs(value) < width ? 0 : value);

export interface AutoColor {
  color: ColorGrade;
  flags: {
    /** Dark on purpose: lights in the night. */
    lowKey: boolean;
    /** Filmed flat, to be graded later. */
    flatLog: boolean;
  };
}

export const autoColorGrade = (statistics: GradeStatistics): AutoColor => {
  const { p1, p5, p50, p95, p99, midR, midG, midB, chroma } = statistics;
  const range = p95 - p5;
  // A median in the dark together with some bright lights. A picture dark throughout lacks the
  // lights and is brightened like others.
  const lowKey = p50 < 0.16 && p99 > 0.6;
  const bright = p50 > 0.55;
  const flatLog =
    p1 > 0.12 && p99 < 0.82 && range < 0.55 && chroma < 0.08 && p50 > 0.3 && p50 < 0.6;
  const color = normalizeColor();

  // Low key aims lower and goes less of the way, so a night is not turned into day.
  const [target, strength] = lowKey ? [0.2, 0.4] : [0.42, 0.7];
  // Exposure is in stops, each a doubling: a median of 0.21 is one stop below 0.42 and gives 0.7.
  // The floor of 0.01 keeps a black picture from an infinite result.
  const stops = Math.log2(target / Math.max(0.01, p50)) * strength;
  color.exposure = clamp(deadZone(stops, 0.15), -1.5, 1.5);
  // Usually 12, but 15 for a narrow range and 10 for a very wide one.
  color.contrast = clamp(12 + (range < 0.45 ? 3 : 0) - (range > 0.85 ? 2 : 0), 10, 15);
  // Pulls washed-out blacks down: a p1 of 0.12 gives -7.5, or -3.6 in a bright picture.
  if (p1 > 0.1 && !lowKey) color.blacks = clamp((0.06 - p1) * (bright ? 60 : 125), -12, 0);
  if (p99 < 0.85 && !lowKey && !bright) color.whites = clamp((0.92 - p99) * 100, 0, 15);
  if (p99 > 0.995) color.highlights = -12;
  const green = Math.max(1, midG);
  // More red than blue gives a negative value, which cools. The floor of 1 for green prevents a
  // division by zero.
  color.temperature = clamp(deadZone((midB / green - midR / green) * 70, 8), -15, 15);
  const magenta = Math.max(1, (midR + midB) / 2);
  // One per cent too much green gives 1.5, which the dead zone turns into 0.
  color.tint = clamp(deadZone((midG / magenta - 1) * 150, 4), -10, 10);
  // Has to come last, or its contrast of 25 would be replaced by the usual 10 to 15.
  if (flatLog) {
    color.contrast = 25;
    color.blacks = Math.min(color.blacks, -12);
    color.whites = Math.max(color.whites, 15);
    color.saturation = 110;
  }
  return { color, flags: { lowKey, flatLog } };
};

export const autoColorFromImage = ({
  data,
  width,
  height,
}: Pick<ImageData, 'data' | 'width' | 'height'>): AutoColor =>
  autoColorGrade(imageGradeStatistics(data as Uint8ClampedArray, width, height));

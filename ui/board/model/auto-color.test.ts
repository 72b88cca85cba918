/*
 * Tests the automatic grade from pixels to grade, from given statistics to grade, and from pixels
 * to statistics alone. Pictures of one to three pixels keep the expected numbers within reach of a
 * hand calculation.
 */
import { expect, test } from 'vitest';
import { autoColorFromImage, autoColorGrade, imageGradeStatistics } from './auto-color.ts';

/**
 * One row of opaque pixels, four bytes each as in ImageData.
 */
const pictureOf = (...colours: [number, number, number][]) => ({
  data: new Uint8ClampedArray(colours.flatMap((colour) => [...colour, 255])),
  width: colours.length,
  height: 1,
});

test('a flat grey picture gets its depth back, and keeps its balance', () => {
  const { color, flags } = autoColorFromImage(pictureOf([128, 128, 128], [128, 128, 128]));
  expect(flags).toEqual({ lowKey: false, flatLog: true });
  // The median is 128 / 255, about 0.502, and log2(0.42 / 0.502) * 0.7 is about -0.18, just
  // outside the dead zone of 0.15.
  expect(color.exposure).toBeCloseTo(-0.18, 2);
  expect(color).toMatchObject({
    ...{ contrast: 25, blacks: -12, whites: 15, highlights: 0 },
    ...{ temperature: 0, tint: 0, saturation: 110 },
  });
});

test('lights in the night stay in the night', () => {
  const grey = { midR: 128, midG: 128, midB: 128, chroma: 0.2 };
  // In a picture that is not low key, this p1 and p99 would move the blacks and the whites.
  const { color, flags } = autoColorGrade({
    p1: 0.2,
    p5: 0,
    p50: 0.1,
    p95: 0.6,
    p99: 0.7,
    ...grey,
  });
  expect(flags.lowKey).toBe(true);
  // From 0.1 to the target of 0.2 is one stop, of which 0.4 is applied.
  expect(color.exposure).toBeCloseTo(0.4, 6);
  expect(color).toMatchObject({ blacks: 0, whites: 0 });
});

test('a warm picture is cooled, a green one gets magenta, within limits', () => {
  // (60 - 200) / 128 * 70 is about -77, held at -15.
  expect(autoColorFromImage(pictureOf([200, 128, 60])).color).toMatchObject({ temperature: -15 });
  expect(autoColorFromImage(pictureOf([100, 160, 100])).color).toMatchObject({
    temperature: 0,
    tint: 10,
  });
});

test('statistics count the middle tones alone, and tell what is usual without any', () => {
  const picture = pictureOf([0, 0, 0], [100, 150, 50], [255, 255, 255]);
  const { midR, midG, midB, chroma, p1, p50, p99 } = imageGradeStatistics(picture.data, 3, 1);
  expect([midR, midG, midB, p1, p99]).toEqual([100, 150, 50, 0, 1]);
  expect(chroma).toBeCloseTo(2 / 3, 6);
  // The middle pixel's luma is 132.15, which is counted at level 132.
  expect(p50).toBeCloseTo(132 / 255, 6);
  expect(imageGradeStatistics(pictureOf([0, 0, 0]).data, 1, 1)).toMatchObject({
    midG: 128,
    chroma: 0.2,
  });
});

/*
 * Checks that a stored grade is made whole, that its tone tables hold known values, and that
 * pixels graded in JavaScript match those FFmpeg grades. FFmpeg draws one colour chart while the
 * file loads, so the program must be on the path even for the tests that use no pictures. Each
 * rendering case then reads that shared chart and must leave it unchanged.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { filterPath } from '../../backend/tools/filters.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import {
  applyColorPixels,
  colorCube,
  colorSaturationFilter,
  colorTables,
  hasColor,
  normalizeColor,
} from './color-grade.ts';

/**
 * The apostrophe, colon and spaces have meaning in FFmpeg's filter syntax, so the path works there
 * only if `filterPath` escapes it.
 */
const folder = mkdtempSync(join(tmpdir(), "Dana's films: May "));
afterAll(() => removeFolder(folder));

test('whatever was stored becomes a whole grade', () => {
  const neutral = normalizeColor(null);
  expect(neutral).toMatchObject({ saturation: 100, exposure: 0, blacks: 0 });
  const stored = { saturation: 250, exposure: '1', tint: 'warm', whites: [5], hue: 3 };
  // 250 is cut to 200 and '1' is read as 1; a word and an array fall back to neutral, and an
  // unknown key is dropped.
  expect(normalizeColor(stored)).toEqual({ ...neutral, saturation: 200, exposure: 1 });
  // Null counts as the number 0, unlike a missing value, which would give 100.
  expect(normalizeColor({ saturation: null }).saturation).toBe(0);
  expect([{}, null, neutral, { tint: 0.5 }].map(hasColor)).toEqual([false, false, false, true]);
});

test('the tables keep a neutral picture and brighten by stops', () => {
  const rows = colorCube({}).split('\n');
  // Two header lines, 256 levels and the empty text after the last line break make 259.
  expect([rows.length, rows[2], rows[257], rows[258]]).toEqual([
    259,
    '0.00000000 0.00000000 0.00000000',
    '1.00000000 1.00000000 1.00000000',
    '',
  ]);
  for (const table of colorTables({ exposure: 1 })) {
    // One stop multiplies by 2 ** (1 / 2.2), about 1.3703: 128 / 255 becomes 0.6879, and level 187
    // is the first to reach 1.
    expect(table[128]).toBeCloseTo(0.68786246, 7);
    expect([(table[186] as number) < 1, table[187]]).toEqual([true, 1]);
  }
});

/** One pixel of every colour, in steps of 17. */
const colours = (...args: string[]): Uint8ClampedArray => {
  const source = ['-v', 'error', '-f', 'lavfi', '-i', 'haldclutsrc=level=4,format=rgba'];
  const output = ['-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'rgba', '-'];
  return new Uint8ClampedArray(execFileSync('ffmpeg', [...source, ...args, ...output]));
};

const original = colours();

const meanDifference = (some: Uint8ClampedArray, others: Uint8ClampedArray): number =>
  some.reduce((sum, byte, index) => sum + Math.abs(byte - (others[index] ?? 0)), 0) / some.length;

test.each([
  { temperature: 40, tint: -30, exposure: 0.6, contrast: 25 },
  { saturation: 160, highlights: -60, shadows: 50, whites: 20, blacks: -40 },
  { saturation: 0, exposure: -1.5 },
])('a page and a render show %j alike', (grade) => {
  const cube = join(folder, 'grade.cube');
  writeFileSync(cube, colorCube(grade));
  const tones = `lut1d=file=${filterPath(cube)}:interp=linear`;
  const rendered = colours('-vf', `${tones},${colorSaturationFilter(grade)}`);
  // Grading writes in place, so it gets a copy: the original is compared below and used by the
  // next case.
  const drawn = applyColorPixels(original.slice(), grade);
  expect(meanDifference(drawn, rendered)).toBeLessThan(1);
  // Without this, two pictures that were both left ungraded would pass.
  expect(meanDifference(drawn, original)).toBeGreaterThan(10);
});

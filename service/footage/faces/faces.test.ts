/*
 * Checks face detection on painted pictures, upright and flipped.
 */
import { expect, test } from 'vitest';
import { FACE, HEIGHT, paint, type Shade, WIDTH } from '../../../tests/support/painted-face.ts';
import { showsFace } from './faces.ts';

test('a face is seen, whatever its size, and not in the same spots upside down', () => {
  for (const size of [20, 27, 34]) {
    expect(showsFace(paint(FACE, size), WIDTH, HEIGHT)).toBe(true);
    // Only y changes sign, so the flipped picture keeps its shades and differs in layout alone.
    const turned = FACE.map(([x, y, ...rest]): Shade => [x, -y, ...rest]);
    expect(showsFace(paint(turned, size), WIDTH, HEIGHT)).toBe(false);
  }
});

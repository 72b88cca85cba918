import { expect, test } from 'vitest';
import { timelineConcatPath } from './concat-list.ts';

// Backslashes turn into slashes first, or the quote's own escape would be lost.
test('a path survives in a list of files to join', () => {
  expect(timelineConcatPath("C:\\Dana's\\a.mp4")).toBe("C:/Dana'\\''s/a.mp4");
});

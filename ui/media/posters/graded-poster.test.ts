/*
 * Checks, with a stubbed image and canvas, that grades asked for while a poster is being worked on
 * join the same run, and that an abandoned one is skipped.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { normalizeColor } from '../../../common/picture/color-grade.ts';
import { awaitGradedPoster } from './graded-poster.ts';

afterEach(() => vi.unstubAllGlobals());

test('of one poster every grade is made that somebody waits for', async () => {
  vi.stubGlobal(
    'Image',
    class {
      decode = async () => {};
    },
  );
  const toDataURL = vi.fn(() => 'data:');
  vi.stubGlobal('document', { createElement: () => ({ getContext: () => null, toDataURL }) });
  const shown: number[] = [];
  const want = (contrast: number) => {
    const look = { key: `${contrast}`, grade: normalizeColor({ contrast }) };
    return awaitGradedPoster('data:poster', look, () => shown.push(contrast));
  };
  // Starts the work, which then waits for the image; the grades below join the map that it is
  // still walking through.
  want(1);
  const doWithout = want(2);
  want(3);
  want(4);
  doWithout();
  await vi.waitFor(() => expect(shown).toEqual([1, 3, 4]));
  expect(toDataURL).toHaveBeenCalledTimes(3);
});

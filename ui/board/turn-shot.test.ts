/*
 * Tests that turning a shot starts from the rotation its file was filmed with, as seen in the cuts
 * that a build asks for.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { openBoard, openRenders } from '../../tests/support/open-board.ts';
import { desktopBridge } from '../bridge.ts';
import { turnShot } from './turn-shot.ts';

afterEach(() => {
  vi.unstubAllGlobals();
});

test('a clip that was filmed upright is turned from there, also the first time', async () => {
  const { asked } = openRenders();
  Object.assign(desktopBridge() ?? {}, {
    probeRotations: async (files: string[]) => ({
      ok: true,
      rotTags: Object.fromEntries(
        files.flatMap((file) => (file === '/day/A1.mp4' ? [[file, 90]] : [])),
      ),
    }),
  });
  const { board } = openBoard({ initialRoundPreparedJobId: 'job_1' });
  const turn = async (place: number) => {
    const shot = board.shown.getState().entries[place];
    if (shot) await turnShot(board, shot.rawRow);
  };
  await turn(0);
  await turn(1);
  await turn(1);
  void board.build.generate();
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  // The first shot starts at 90 and is turned once, to 180. The second starts at 0 and is turned
  // twice, also to 180. The third was not touched and has no rotation.
  expect(asked[0]?.cuts.map(({ rotation }) => rotation)).toEqual([180, 180, null]);
});

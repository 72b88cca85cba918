/*
 * Opens a board, renders one round and asks which shot the monitor stands at while playing and
 * when stopped.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { openBoard, openRenders, settle } from '../../../tests/support/open-board.ts';

afterEach(() => {
  vi.unstubAllGlobals();
});

test('a film stands at the shot that is seen, and at its end at the last one', async () => {
  const renders = openRenders();
  const { board } = openBoard({ initialRoundPreparedJobId: 'job_1' });
  const built = board.build.generate();
  await settle();
  await renders.asked[0]?.finish('/round1.mp4');
  await built;
  // At 4.5 of 5 seconds the pictures are over but the song plays, so there is no shot. Stopped at
  // 5, the last shot counts.
  const at = (currentTime: number, playing: boolean) => {
    board.monitor.attach({ currentTime, pause: () => {} } as HTMLVideoElement);
    board.monitor.report({ current: currentTime, duration: 5, playing });
    return board.position.shot()?.name;
  };
  // After the pictures comes the end of the song.
  expect([at(1.5, true), at(4.5, true), at(5, false)]).toEqual(['A2@1', undefined, 'B1@3']);
});

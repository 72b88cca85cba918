/*
 * Checks createCamera without a page: settle is given a task made by hand, so window and bounds
 * are plain numbers.
 */
import { expect, test } from 'vitest';
import { createCamera } from './camera.ts';

const bounds = { left: 0, top: 0, right: 1596 };

test('the sections stay where they were fitted, in another window and when one comes back to an open one', () => {
  const camera = createCamera();
  const settle = (width: number, height: number, bottom: number) => {
    const task = { bounds: { ...bounds, bottom }, width, height, isAllOpen: false };
    camera.settle(() => task, { resized: true });
    return camera.state.getState();
  };
  camera.fit();
  const first = settle(1440, 750, 32);
  // Nobody moved the fitted view, so the smaller window fits it again; y stays although the bottom
  // went from 32 to 300.
  expect(settle(1024, 530, 300)).toMatchObject({ x: 16, y: first.y });
  camera.fit();
  expect(settle(1440, 750, 300)).toEqual(first);
});

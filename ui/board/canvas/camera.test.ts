import { expect, test } from 'vitest';
import type { FitTask } from '../model/camera.ts';
import { createCamera } from './camera.ts';

const bounds = { left: 0, top: 0, right: 1596, bottom: 300 };

test('in a window of another size the sections stay where they were fitted, also with one open', () => {
  const camera = createCamera();
  const settle = (width: number, height: number, open: FitTask['open']) => {
    camera.settle(() => ({ bounds, width, height, open }), { resized: true });
    return camera.state.getState();
  };
  camera.fit();
  const { y } = settle(1440, 750, 'none');
  expect(settle(1024, 530, 'some')).toMatchObject({ x: 16, y });
  expect(settle(1440, 750, 'some')).toMatchObject({ x: 16, y });
});

import { expect, test } from 'vitest';
import { fileRotation } from './file-rotation.ts';

test.each([
  [{ tags: { rotate: '90' }, side_data_list: [{ rotation: -90 }] }, 90],
  // A copy may keep the tag of a camera whose picture has been set upright since.
  [{ tags: { rotate: '90' }, side_data_list: [{ rotation: 0 }] }, 0],
  [{ tags: { rotate: '180' }, side_data_list: [{}, { rotation: 90 }] }, 270],
  [{ tags: { rotate: '-180' } }, 180],
  [{ tags: { rotate: 'upright' } }, 0],
  [{ side_data_list: [{ rotation: -90.5 }] }, 91],
  [{ side_data_list: [{ rotation: 90.5 }] }, 270],
  [{ side_data_list: [{ rotation: -450 }] }, 90],
  [{ side_data_list: [{ rotation: -0 }] }, 0],
  [undefined, 0],
])('FFprobe saying %j is a turn by %i', (stream, degrees) => {
  expect(fileRotation(stream)).toBe(degrees);
});

/*
 * Runs findMedia against a mocked search of other disks that notes which paths it gets and finds
 * only those under CARD.
 */
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { findMedia } from './media-places.ts';

/**
 * Hoisted too, because vi.mock is moved above the other declarations and its factory uses this
 * array.
 */
const asked = vi.hoisted(() => [] as string[]);
vi.mock('../projects/project-media-relink.ts', () => ({
  relinkProjectMedia: (paths: string[]) => {
    asked.push(...paths);
    return paths.map((path) => path.replace('/CARD/', '/CARD 1/'));
  },
}));

test('only missing clips are looked for on other disks, which holds up everything else', async () => {
  const here = join(import.meta.dirname, 'media-places.ts');
  const [moved, gone] = ['/Volumes/CARD/a.mp4', '/Volumes/DISK/b.mp4'];
  expect(await findMedia([here, moved, gone, here])).toEqual([
    { path: here, exists: true },
    { path: '/Volumes/CARD 1/a.mp4', exists: true },
    { path: gone, exists: false },
    { path: here, exists: true },
  ]);
  // Sorted, as the checks run side by side and may end in either order.
  expect(asked.sort()).toEqual([moved, gone]);
});

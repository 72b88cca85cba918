import { afterEach, expect, test, vi } from 'vitest';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';
import { findFilmsWith } from './films-with.ts';

afterEach(() => vi.unstubAllGlobals());

const clip = (name: string, bytes: number) => ({ path: `/Card/${name}`, name, bytes });

test('what a film knows of its clips is not told of the next card’s, which lie where they lay', async () => {
  openCloudPage({
    resolveMediaPaths: async (paths) => paths.map((path) => ({ path, exists: true, bytes: 2 })),
  });
  const dupScan = { status: 'done' as const };
  // Both added clips measure 2 bytes: ana's two of 1 byte are others, so it drops out; both keeps
  // C2 alone and loses its scan; lia matches and stays whole.
  const films = [
    { projectId: 'ana', files: [clip('C1.mp4', 1), clip('C2.mp4', 1)], dupScan },
    { projectId: 'both', files: [clip('C1.mp4', 1), clip('C2.mp4', 2)], dupScan },
    { projectId: 'lia', files: [clip('C1.mp4', 2)], dupScan },
  ];
  const storage = { findFootage: async () => films };
  const added = ['C1.mp4', 'C2.mp4'].map((name) => ({ path: `/Card/${name}`, name }));
  expect(await findFilmsWith(storage, added)).toEqual([
    { projectId: 'both', files: [clip('C2.mp4', 2)], dupScan: null },
    { projectId: 'lia', files: [clip('C1.mp4', 2)], dupScan },
  ]);
});

/*
 * Checks that a file tagged for the ceremony in the library comes out of cameraFootage with the
 * party's tag when the party is being cut.
 */
import { expect, test } from 'vitest';
import { cameraFootage } from './camera-footage.ts';

test('a recording of the ceremony that the party is cut from as well is shown as chosen there', () => {
  const camera = { id: 'a', name: 'Camera A', role: 'primary' as const, files: ['/A.MP4'] };
  const files = [{ path: '/A.MP4', name: 'A.MP4', tag: 'ceremony' }];
  const footage = cameraFootage(camera, { files, sections: [] }, { section: 'party', lengths: {} });
  expect(footage.map(({ tag }) => tag)).toEqual(['party']);
});

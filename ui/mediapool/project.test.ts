/*
 * Checks that opening a project starts from empty defaults instead of the film before it, and how
 * its id and name come from its footage's path.
 */
import { expect, test } from 'vitest';
import { openMediaPool, useMediaPool } from './project.ts';
import { projectIdFromClips, projectIdFromPath, projectNameFromClips } from './project-names.ts';

test('a project takes nothing over from the one that was open before it', () => {
  const clip = (name: string) => ({ name, path: `/${name}` });
  openMediaPool('proj_a', {
    mpClips: [clip('a.mp4')],
    sections: { party: ['/a.mp4'] },
    sectionOrder: ['party'],
    songPath: '/a.mp3',
    song2Path: '/b.mp3',
    crossfadeDuration: 3,
  });
  openMediaPool('proj_b', { mpClips: [clip('b.mp4')], songPath: '/c.mp3' });
  expect(useMediaPool.getState()).toMatchObject({
    id: 'proj_b',
    film: {
      mpClips: [clip('b.mp4')],
      sections: { preparation: [], party: [] },
      songPath: '/c.mp3',
      song1Enabled: true,
      song2Path: null,
      song2Enabled: false,
      crossfadeDuration: 0,
    },
  });
});

test('the footage’s folder gives a project its id', () => {
  // The hash runs 97, 3105, 96354, which is 22ci in base 36.
  expect(projectIdFromPath('abc')).toBe('proj_22ci');
  // A backslash parts folders too, so the folder is again 'abc'.
  expect(projectIdFromClips([{ path: 'abc\\1.mp4' }])).toBe('proj_22ci');
  expect(projectIdFromClips([])).toBe(projectIdFromPath('project'));
});

// A section word such as 'ceremony' gives way to the folder above it, unless there is none.
test.each([
  ['/films/Noa & Dan/Ceremony/1.mp4', 'Noa & Dan'],
  ['C:\\Noa & Dan\\1.mp4', 'Noa & Dan'],
  ['/ceremony/1.mp4', 'ceremony'],
])('%s is a film of %s', (path, name) => {
  expect(projectNameFromClips([{ path }])).toBe(name);
});

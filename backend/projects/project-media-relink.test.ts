/*
 * Paths below /Volumes are checked for being rewritten when a disk comes back under a numbered
 * name, using a made-up listing of four volumes instead of the real disk. A path counts as present
 * only when it stands in the list that a test hands over.
 */
import { expect, test, vi } from 'vitest';
import { relinkProjectMedia } from './project-media-relink.ts';

const relink = <T>(value: T, present: string[], platform: NodeJS.Platform = 'darwin'): T =>
  relinkProjectMedia(value, {
    platform,
    files: {
      // Wedding 1 and Wedding 2 both reduce to Wedding and so can replace it; Weddings has no
      // number to drop and is no candidate.
      list: () => ['Wedding 1', 'Wedding 2', 'Other', 'Weddings'],
      exists: (path) => {
        if (path.includes('broken')) throw new Error('unreadable');
        return present.includes(path);
      },
    },
  });

const moved = ['/Volumes/Wedding 1/day/a.mp4'];

test.each([
  ['a path on the renamed disk', '/Volumes/Wedding/day/a.mp4', '/Volumes/Wedding 1/day/a.mp4'],
  ['two disks that hold it', '/Volumes/Wedding/day/b.mp4', '/Volumes/Wedding/day/b.mp4'],
  ['a path with ..', '/Volumes/Wedding/x/../day/a.mp4', '/Volumes/Wedding/x/../day/a.mp4'],
  ['a disk alone', '/Volumes/Wedding', '/Volumes/Wedding'],
  ['a path that cannot be tested', '/Volumes/Wedding/broken', '/Volumes/Wedding/broken'],
  ['a label', 'Ceremony', 'Ceremony'],
  [
    'paths joined by unit separators',
    'x\x1f/Volumes/Wedding 3/day/a.mp4',
    'x\x1f/Volumes/Wedding 1/day/a.mp4',
  ],
  [
    'JSON text',
    ' {"clips":["/Volumes/Wedding/day/a.mp4"]}',
    '{"clips":["/Volumes/Wedding 1/day/a.mp4"]}',
  ],
  ['JSON text that does not parse', '{"/Volumes/Wedding/day/a.mp4', '{"/Volumes/Wedding/day/a.mp4'],
])('relinks %s', (_case, path, expected) => {
  // b.mp4 lies on two namesakes, so the choice would be a guess and its path stays; a.mp4 lies on
  // one alone.
  const both = ['/Volumes/Wedding 1/day/b.mp4', '/Volumes/Wedding 2/day/b.mp4'];
  expect(relink(path, [...moved, ...both])).toBe(expected);
});

test('keys are paths too, and what has not changed is the same object', () => {
  const value = {
    tags: { '/Volumes/Wedding/day/a.mp4': 'party' },
    kept: [{ name: 'x' }],
    clash: { '/Volumes/Wedding/day/a.mp4': 1, '/Volumes/Wedding 1/day/a.mp4': 2 },
  };
  const result = relink(value, moved);
  expect(result.tags).toEqual({ '/Volumes/Wedding 1/day/a.mp4': 'party' });
  expect(result.kept).toBe(value.kept);
  // Relinking the first key would give the second, which already has a value of its own.
  expect(result.clash).toBe(value.clash);
  expect(relink(value, [])).toBe(value);
  expect(relink(value, moved, 'linux')).toBe(value);
});

test('a disk may sleep on while no other one has its name', () => {
  // With no namesake mounted there is nowhere to move the path to, so the disk is not even asked.
  const exists = vi.fn(() => false);
  const files = { list: () => ['Wedding', 'Other'], exists };
  relinkProjectMedia('/Volumes/Wedding/day/a.mp4', { platform: 'darwin', files });
  expect(exists).not.toHaveBeenCalled();
});

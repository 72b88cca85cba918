/*
 * Checks the order of clips in a pool: where added files and moved clips land, and how the moments
 * of a long clip are counted and toggled. Results are mostly compared by id, with small pools
 * built by one helper.
 */
import { expect, test } from 'vitest';
import type { MediaPoolClip } from '../../../common/projects/media-pool-project.ts';
import { addPoolClips, moveClips } from './clips.ts';
import { momentStarts, withMoment } from './moments.ts';

const clip = (id: number, more: Partial<MediaPoolClip> = {}): MediaPoolClip => ({
  ...{ id, name: `${id}`, path: `/${id}`, duration: 4, tag: null },
  ...more,
});

test('new clips follow the others by their names, each file once', () => {
  // One path is known and one comes twice, so two of the four files are added.
  const files = ['/b/clip10.mp4', '/known.mp4', '/a/clip2.mp4', '/a/clip2.mp4'].map((path) => ({
    path,
    name: path.split('/').at(-1) as string,
  }));
  const pool = [clip(50, { path: '/z.mp4' }), clip(3, { path: '/known.mp4' })];
  const added = addPoolClips(pool, files, { '/a/clip2.mp4': 7 });
  // Ids are given before sorting: after the highest, 50, clip10 gets 51 and clip2 gets 52, then
  // the numeric comparison puts clip2 first. A file without a known duration gets 0.
  expect(added.map(({ id, name, duration }) => [id, name, duration])).toEqual([
    [50, '50', 4],
    [3, '3', 4],
    [52, 'clip2.mp4', 7],
    [51, 'clip10.mp4', 0],
  ]);
  // toBe asks for the very same array when nothing is new.
  expect(addPoolClips(added, files)).toBe(added);
});

// The target is an index in the list before the move: clip 1 to 3 lands at index 2 once it is
// taken out. A block dropped on one of its own clips finds no target among the rest and goes to
// the end.
test.each<[string, { id: number; to: number; selected?: number[] }, number[]]>([
  ['to the right half of the third card', { id: 1, to: 3 }, [2, 3, 1, 4, 5]],
  ['backwards', { id: 4, to: 1 }, [1, 4, 2, 3, 5]],
  ['onto the next card’s left half', { id: 1, to: 1 }, [1, 2, 3, 4, 5]],
  ['alone, with only itself selected', { id: 1, to: 3, selected: [1] }, [2, 3, 1, 4, 5]],
  ['alone, beside a selection', { id: 1, to: 3, selected: [4, 5] }, [2, 3, 1, 4, 5]],
  ['as a block in its order', { id: 4, to: 1, selected: [4, 1, 3] }, [1, 3, 4, 2, 5]],
  ['as a block onto itself', { id: 1, to: 2, selected: [1, 3] }, [2, 4, 5, 1, 3]],
  ['as a block to the end', { id: 1, to: 5, selected: [1, 2] }, [3, 4, 5, 1, 2]],
])('a clip moves %s', (_how, { selected = [], ...move }, ids) => {
  const clips = [1, 2, 3, 4, 5].map((id) => clip(id));
  const moved = moveClips(clips, { ...move, selected: new Set(selected) });
  expect(moved.map(({ id }) => id)).toEqual(ids);
});

// The last second is taken off first: 60 / 10 gives 6, while 60.5 / 10 rounds up to 7.
test.each([
  [61, 6],
  [61.5, 7],
])('a clip of %s s has %s moments', (duration, count) => {
  expect(momentStarts(clip(1, { duration }))).toHaveLength(count);
});

test('moments are kept in their order and can be taken back', () => {
  // Marking 50 twice removes it again, and 10 is sorted before 30.
  const marked = [30, 10, 50, 50].reduce(withMoment, clip(1));
  expect(marked.moments).toEqual([10, 30]);
});

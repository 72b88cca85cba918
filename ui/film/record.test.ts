/*
 * Checks what restoreFilm fills in for stored films that lack their tags or cuts.
 */
import { expect, test } from 'vitest';
import { smallReview } from '../../tests/support/board.ts';
import { restoreFilm } from './record.ts';

// The snapshot notes no tags. zaze counts as the same section as ceremony, so the tag stays; party
// does not, so it becomes null.
test.each([
  ['this footage', 'zaze', 'ceremony'],
  ['footage with other tags', 'party', null],
])('a film that lost what it was made of: %s', (_case, section_id, tag) => {
  const film = restoreFilm({
    files: [{ path: '/a.mp4', name: 'a.mp4', tag: 'ceremony' }],
    review: { ...smallReview(), sources: [{ file: 'a.mp4', section_id }] },
    boardAssignmentSnapshot: {},
  });
  expect(film.made?.files[0]?.tag).toBe(tag);
});

test('a film of which only its file was found again has no cuts', () => {
  const { drafts } = restoreFilm({ drafts: [{ moviePath: '/old.mp4', mediaOnly: true }] });
  expect(drafts[0]?.picks).toEqual([]);
});

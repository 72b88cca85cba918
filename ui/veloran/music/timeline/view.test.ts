/*
 * Checks where a new timeline ends, with and without room behind the last song.
 */
import { expect, test } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { Song } from '../../../../common/films/songs.ts';
import type { FilmStore } from '../../../film/saving.ts';
import { createTimelineView } from './view.ts';

const song = (path: string, times: Partial<Song>) => ({ path, duration: 100, ...times }) as Song;

// A song heard up to 40 s gets a quarter more, 50. One that runs whole from 38 ends at 138 and
// gets none.
test.each([
  ['has room behind a last song that was shortened', [song('a', { trimEnd: 40 })], 50],
  [
    'ends with a last song that is whole',
    [song('a', { trimEnd: 40 }), song('b', { startTime: 38 })],
    138,
  ],
])('the timeline %s', (_case, songs, end) => {
  // Only the songs are read when the view is created, so a bare store will do.
  const film = createStore(() => ({ songs })) as unknown as FilmStore;
  expect(createTimelineView(film).getState().end).toBe(end);
});

/*
 * Opens films against a stubbed desktop bridge and checks whether they come from a kept edit or
 * from the delivered clip list. Every kept edit loads with a single clip named after the edit's
 * id, so the path of the opened clip tells where the film came from.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { KeptEdit, StudioPayload } from '../common/bridge/studio.ts';
import { loadStudioModel } from './load.ts';
import { editFromSelectedClips } from './model/film-rows.ts';
import { serializeStudioEdit } from './model/stored-edit.ts';

// The stubbed `window` is global and would otherwise still be there for the next test.
afterEach(() => vi.unstubAllGlobals());

/**
 * An edit kept under the project's id alone counts only if it was saved later than this: 2001
 * opens, 1999 does not.
 */
const MADE_AT = 2000;
/**
 * There is no `outputDir`, so the clip list is fetched. An edit of this very film has the id
 * 'proj_a.job_2'.
 */
const film: StudioPayload = {
  ...{ projectId: 'proj_a', jobId: 'job_2', madeAt: MADE_AT, selectedClipsUrl: 'clips' },
  songs: [{ path: '/own.mp3', tlStartSec: 3, inSec: 1, outSec: 5, fadeOutSec: 2 }],
};

/** A disk on which each edit has one clip, called as the edit is. */
const openStudio = (kept: KeptEdit[], rows: object[] = [{ file: 'C0001.MP4', duration: 2 }]) =>
  vi.stubGlobal('window', {
    desktopBridge: {
      // Two cards hold a file of the same name. The media pool knows the one on card 2, but the
      // film was made from card 1, and that must win. The made film lists no songs, so the
      // payload's are used and not the song chosen later.
      loadProject: async () => ({
        ...{ songPath: '/chosen later.mp3', song1Enabled: true },
        mpClips: [{ path: '/card 2/C0001.MP4', name: 'C0001.MP4', cloudName: 'C0001.MP4' }],
        madeFilms: { job_2: { clips: { 'C0001.MP4': '/card 1/C0001.MP4' }, songs: [] } },
      }),
      studioListEdits: async () => kept,
      studioLoadEdit: async (file: string) =>
        serializeStudioEdit(editFromSelectedClips([{ file }], [])),
      fetchJson: async () => ({ ok: true, data: rows }),
    },
  });

test.each<[string, KeptEdit[], string, boolean]>([
  ['as it was made', [], '/card 1/C0001.MP4', false],
  ['as it was left', [{ id: 'proj_a.job_2', savedAt: 1 }], 'proj_a.job_2', false],
  [
    'as it was made, beside the edit of an earlier one',
    [{ id: 'proj_a.job_1', savedAt: 9000 }],
    '/card 1/C0001.MP4',
    true,
  ],
  [
    'as an older version kept it, where that was after it was made',
    [{ id: 'proj_a', savedAt: MADE_AT + 1 }],
    'proj_a',
    false,
  ],
  [
    'as it was made, where an older version’s edit is of the film before',
    [{ id: 'proj_a', savedAt: MADE_AT - 1 }],
    '/card 1/C0001.MP4',
    true,
  ],
])('a film opens %s', async (_how, kept, clip, hasEarlierEdit) => {
  // A film's own edit opens whatever its time: the one saved at 1 is far older than the film. An
  // edit of another film is not opened, only reported by `hasEarlierEdit`.
  openStudio(kept);
  const opened = await loadStudioModel(film);
  expect(opened.edit.clips.map(({ file }) => file)).toEqual([clip]);
  expect(opened.hasEarlierEdit).toBe(hasEarlierEdit);
});

test('a film has the songs that it was made with, and is not empty when it cannot be read', async () => {
  openStudio([]);
  const { edit } = await loadStudioModel(film);
  // The length follows from the song's in and out points, 5 - 1 = 4, and the name from the end of
  // its path.
  expect(edit.audio).toMatchObject([
    { file: '/own.mp3', name: 'own.mp3', tlStartSec: 3, inSec: 1, durSec: 4, fadeOutSec: 2 },
  ]);
  // No rows for a film that has a job means that its list could not be read, so loading fails and
  // no empty film is opened.
  openStudio([], []);
  await expect(loadStudioModel(film)).rejects.toThrow('The film could not be loaded.');
});

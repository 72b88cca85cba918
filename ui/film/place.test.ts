/*
 * Checks where a chapter's film is stored and which copy of it is opened. Each test opens an
 * account over its own string map, puts stored films straight into that map, and reads them back
 * through a place. The projectId of the film that comes back tells which stored copy was used.
 */
import { expect, test } from 'vitest';
import type { StoredFlow } from '../../common/films/flow.ts';
import { mapStorage } from '../../tests/support/map-storage.ts';
import { createProjectStorage } from '../projects/storage/project-storage.ts';
import { chapterPlace, highlightsPlace } from './place.ts';

const openAccount = () => {
  const kept = new Map<string, string>();
  const storage = createProjectStorage({
    browserStorage: mapStorage(kept),
    bridge: () => undefined,
    owner: () => 'usr_a',
    chapterWriter: () => undefined,
  });
  return { kept, account: { storage, getUserId: () => 'usr_a' } };
};

/**
 * The key below is built from the storageId intro_1 and not from this id or name, so a renamed
 * chapter still finds its film.
 */
const chapter = () => ({ id: 'opening', name: 'Intro', parentProjectId: 'zaze_1' });
const CHAPTER_KEY = 'tovix.veloran.flow.v2.chapter.intro_1.usr_a';

test('a chapter and the highlights lie beside each other', () => {
  const { kept, account } = openAccount();
  kept.set('tovix.veloran.flow.v2.usr_a', '{"projectId":"proj_h"}');
  kept.set(CHAPTER_KEY, '{"projectId":"proj_c"}');
  const place = chapterPlace(account, { storageId: 'intro_1', chapter });
  expect(place.read()).toMatchObject({ projectId: 'proj_c', chapterStorageId: 'intro_1' });
  expect(highlightsPlace(account).read().projectId).toBe('proj_h');
});

test.each<[string, StoredFlow, StoredFlow, boolean, string]>([
  ['its own copy, which is saved more often', {}, {}, false, 'own'],
  ['the movie’s, after its job was looked after', {}, {}, true, 'movie'],
  [
    'the movie’s, which has another job',
    { cloudJobId: 'job_1' },
    { cloudJobId: 'job_2' },
    false,
    'movie',
  ],
  ['its own, whose job the movie has not heard of', { cloudJobId: 'job_1' }, {}, false, 'own'],
  ['the movie’s, which got other footage', {}, { sharedModeRevision: 2 }, false, 'movie'],
])('a chapter opens with %s', (_case, own, movie, isReopened, expected) => {
  const { kept, account } = openAccount();
  // projectId goes last, so that no row can overwrite the mark. With job_1 here and job_2 in the
  // movie, the movie's copy wins; with no job in the movie, job_1 is no reason to leave this copy.
  kept.set(CHAPTER_KEY, JSON.stringify({ ...own, projectId: 'own' }));
  const saved = { ...movie, projectId: 'movie' };
  const place = chapterPlace(account, { storageId: 'intro_1', saved, isReopened, chapter });
  expect(place.read().projectId).toBe(expected);
});

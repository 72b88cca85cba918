/*
 * Checks that a film's record holds up across reloads, changes of account and quick presses. Whole
 * flows are built over one Map in place of browser storage, so a second call of open on the same
 * computer acts as a reload, and the owner of that moment decides whose film it finds.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Song } from '../../../common/films/songs.ts';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';
import { mapStorage } from '../../../tests/support/map-storage.ts';
import { createProjectStorage } from '../../projects/storage/project-storage.ts';
import { createHighlights } from './highlights.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** A computer that several accounts use, one after the other. */
const openComputer = () => {
  openCloudPage({ detectSongLeadingSilence: async () => 0 });
  // Opening a flow adds a beforeunload listener and closing it removes that, so the window needs
  // both.
  Object.assign(window, {
    addEventListener: () => {},
    removeEventListener: () => {},
  });
  const kept = new Map<string, string>();
  // An object, since storage and flows ask for the owner through functions: a test can change it
  // midway.
  const account = { owner: 'usr_a' as string | null };
  const storage = createProjectStorage({
    browserStorage: mapStorage(kept),
    bridge: () => undefined,
    owner: () => account.owner,
    chapterWriter: () => undefined,
  });
  const open = () =>
    createHighlights({
      storage,
      getUserId: () => account.owner,
      beginAnew: () => {},
      leave: () => {},
      askToStop: async () => true,
      remove: async () => {},
    });
  return { kept, account, open };
};

const song: Song = {
  path: '/a.mp3',
  name: 'a',
  duration: 60,
  trimStart: 0,
  trimEnd: 60,
  startTime: 0,
  fadeIn: 0,
  fadeOut: 0,
};

test('a film is there again after a reload, whatever a newer version kept in it', () => {
  const { kept, open } = openComputer();
  kept.set('tovix.veloran.flow.v2.usr_a', '{"projectId":"proj_1","mood":"calm","stepIndex":1}');
  const flow = open();
  // Without a version the two first steps stood the other way round.
  expect(flow.film.getState()).toMatchObject({ projectId: 'proj_1', stepIndex: 0, files: [] });
  flow.film.setState({ songs: [song] });
  flow.saving.flush();
  // Had the save left out the version, the steps would be swapped once more here and stepIndex
  // would be 1.
  expect(open().film.getState()).toMatchObject({ songs: [song], mood: 'calm', stepIndex: 0 });
});

test('nothing of a film reaches the next account', () => {
  const { kept, account, open } = openComputer();
  const flow = open();
  const close = flow.open();
  flow.film.setState({ songs: [song], analysisState: 'cancelled', weddingDate: '2026-06-20' });
  flow.saving.flush();
  flow.film.setState({ weddingDate: '2026-06-21' });
  // The owner goes before the film is closed, so the change to 2026-06-21 has no account to go to:
  // it must be dropped, while the flushed 2026-06-20 stays with usr_a.
  account.owner = null;
  close();
  vi.runOnlyPendingTimers();
  expect([...kept.keys()].filter((key) => key.includes('signed-out'))).toEqual([]);
  account.owner = 'usr_b';
  expect(open().film.getState().songs).toEqual([]);
  account.owner = 'usr_a';
  expect(open().film.getState().weddingDate).toBe('2026-06-20');
});

test('films that are begun in the same moment are different projects', () => {
  const { open } = openComputer();
  // The clock stands still under fake timers, so the time alone cannot tell these two ids apart.
  const ids = [open(), open()].map(({ film }) => film.getState().projectId);
  expect(ids[0]).toMatch(/^proj_[a-z0-9]+$/);
  expect(ids[0]).not.toBe(ids[1]);
});

test('pressed once more before the next page is drawn, "Continue" skips no step', () => {
  // The callback is never run, so no frame comes between the two presses.
  vi.stubGlobal('requestAnimationFrame', () => 0);
  const { film, steps } = openComputer().open();
  film.setState({ stepIndex: 1 });
  steps.next('footage');
  steps.next('footage');
  // The first press leads from 1 to 2; the second names a step already left and must not lead to
  // 3.
  expect(film.getState().stepIndex).toBe(2);
});

/*
 * Signs out while a film has unsaved changes and then reads a real project store in a temporary
 * folder. The film is saved under one job, changed to another without a save, and left to
 * `signOut` to store. Both versions must be on disk afterwards, with no window event sent on the
 * way.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { createProjectDiskStore } from '../../backend/projects/project-disk-store.ts';
import type { Review } from '../../common/films/review.ts';
import type { ProjectDiskReply } from '../../common/projects/disk-store.ts';
import { openCloudPage } from '../../tests/support/cloud-page.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { openFilm, useOpenFilm } from './open-film.ts';
import { signOut } from './sign-in-state.ts';

/**
 * Hoisted code runs before the imports are evaluated, so modules that touch `window` while loading
 * find one.
 */
const { emptyStorage } = vi.hoisted(() => {
  const emptyStorage = { length: 0, key: () => null, getItem: () => null, removeItem: () => {} };
  vi.stubGlobal('window', { localStorage: emptyStorage, addEventListener: () => {} });
  return { emptyStorage };
});

const folder = mkdtempSync(join(tmpdir(), 'tovix-sign-out-'));
afterEach(() => {
  vi.unstubAllGlobals();
  removeFolder(folder);
});

test('a film is saved up to its last change for the account that signs out, also one on its way', async () => {
  const disk = createProjectDiskStore(join(folder, 'store'), 'usr_1', join(folder, 'legacy'));
  openCloudPage({
    // Only requests for `usr_1` reach the disk; a save sent under another owner, or none, is
    // refused and would be missing below.
    projectDiskStore: (request) =>
      (request.ownerId === 'usr_1'
        ? { ok: true, value: disk.run(request as never) }
        : { ok: false, error: 'Signed out' }) as ProjectDiskReply<never>,
    authSecureClear: async () => ({ ok: true }),
    closeStudio: async () => ({ ok: true }),
  });
  // Collects the type of each event dispatched on `window`; the test expects none.
  const told: string[] = [];
  Object.assign(window, {
    addEventListener: () => {},
    removeEventListener: () => {},
    dispatchEvent: ({ type }: Event) => told.push(type),
  });
  vi.stubGlobal('localStorage', emptyStorage);
  vi.stubGlobal('sessionStorage', emptyStorage);
  vi.stubGlobal('document', { documentElement: { removeAttribute: () => {} } });

  const flow = openFilm(async () => {});
  useOpenFilm.setState({ flow });
  // Follows the film before it changes, as an open project would.
  const close = flow.project.follow();
  const files = [{ path: '/a.mp4', name: 'a.mp4' }];
  flow.film.setState({ files, review: { tovix_edit: {} } as Review, cloudJobId: 'job_first001' });
  flow.project.save();
  // No `save()` follows this change, so storing it is up to `signOut`.
  flow.film.setState({ weddingDate: '2026-06-20', review: null, cloudJobId: 'job_second02' });
  await signOut();
  close();
  expect(told).toEqual([]);
  const jobs = disk.run({ op: 'list' }).map(({ cloudJobId }) => cloudJobId);
  // Two entries show that the second job did not overwrite the first; sorting makes the list's
  // order irrelevant.
  expect(jobs.sort()).toEqual(['job_first001', 'job_second02']);
  // The date was set only in the last change, so finding it proves that this change was stored.
  const own = disk.run({ op: 'load', id: 'proj_second02' });
  expect(own?.flow.weddingDate).toBe('2026-06-20');
});

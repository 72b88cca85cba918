/*
 * Runs the storage facade against the real disk store in a temporary folder, which each test gets
 * anew. A call of `load` makes a facade with empty memory over the same folder and page Map, so
 * what it reads was really stored, while the facade that wrote may still answer from what is on
 * its way. Tests change `owner`, `failure` and `disk` in mid-course, and the facade notices
 * because it asks for them at each call. Chapter writes hang until a test releases them through
 * `finishWrites`.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createProjectDiskStore } from '../../../backend/projects/project-disk-store.ts';
import type { ProjectDiskReply, ProjectDiskRequest } from '../../../common/projects/disk-store.ts';
import { mapStorage } from '../../../tests/support/map-storage.ts';
import { removeFolder } from '../../../tests/support/remove-folder.ts';
import { createProjectStorage } from './project-storage.ts';

const FLOW = 'tovix.veloran.flow.v2';
const LIST = 'tovix.veloran.projects.v1';
const CHAPTER = `${FLOW}.chapter.montage_1`;

let folder: string;
let local: Map<string, string>;
let owner: string | null;
let failure: string | null;
let disk: (request: ProjectDiskRequest) => ProjectDiskReply;
let finishWrites: (() => void)[];
const onError = vi.fn();

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tovix-facade-'));
  local = new Map();
  owner = 'usr_a';
  failure = null;
  finishWrites = [];
  onError.mockClear();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // The store is chosen by the request's `ownerId`, so a change of `owner` leads the same facade
  // to another store.
  disk = vi.fn((request: ProjectDiskRequest): ProjectDiskReply => {
    if (failure) return { ok: false, error: failure };
    const store = createProjectDiskStore(folder, request.ownerId ?? '', join(folder, 'legacy'));
    return { ok: true, value: store.run(request as never) };
  });
});
afterEach(() => {
  vi.restoreAllMocks();
  removeFolder(folder);
});

/** Every call is a page that has just been loaded. */
const load = () => {
  return createProjectStorage({
    browserStorage: mapStorage(local),
    // With no patient bridge given, `request` falls back to this one too, so `disk` sees all
    // requests.
    bridge: () => disk,
    owner: () => owner,
    chapterWriter: () => async (entry) => {
      // The disk is asked only after the release, so a `failure` set in between still hits a write
      // that has begun.
      await new Promise<void>((resolve) => finishWrites.push(resolve));
      return disk({ op: 'write', ...entry });
    },
    onError,
  });
};

test('what was stored while signed out moves to the next owner, what is another’s stays', () => {
  owner = null;
  load().setItem(`${FLOW}.signed-out`, 'mine');
  local.set(`${FLOW}.usr_b`, 'theirs');
  local.set('tovix-theme', 'dark');
  local.set(LIST, 'damaged');
  expect(load().getItem(`${FLOW}.signed-out`)).toBe('mine');

  owner = 'usr_a';
  const storage = load();
  expect(storage.getItem(`${FLOW}.signed-out`)).toBe('mine');
  // Another owner's key and the theme are not offered for migration, and only keys that the
  // store's reply names leave the page. The damaged list therefore stays, though `keys` does not
  // show it.
  expect([...local.keys()]).toEqual([`${FLOW}.usr_b`, 'tovix-theme', LIST]);
  expect(storage.keys()).toEqual(['tovix-theme', `${FLOW}.signed-out`]);
  expect([storage.length, storage.key(1), storage.key(2)]).toEqual([2, `${FLOW}.signed-out`, null]);

  owner = 'usr_b';
  // A new owner makes the facade migrate again, which now moves the key of usr_b.
  expect(storage.getItem(`${FLOW}.signed-out`)).toBeNull();
  expect(storage.getItem(`${FLOW}.usr_b`)).toBe('theirs');
});

test('what a film still writes after its owner has signed out reaches nobody’s store', async () => {
  const storage = load();
  const writes = storage.writesOf('usr_a');
  writes.setItem(FLOW, 'last edit');
  local.set('tovix-theme', 'dark');
  // With nobody signed in, an unguarded write would land in the page's storage and move to whoever
  // signs in next; with usr_b it would go straight into that store.
  for (const present of [null, 'usr_b']) {
    owner = present;
    writes.setItem(`${FLOW}.signed-out`, 'A’s couple');
    writes.saveProjects([{ id: 'p', flow: {} }]);
    await writes.setChapterFlow(CHAPTER, 'A’s chapter');
    writes.removeItem('tovix-theme');
  }
  expect(finishWrites).toEqual([]);
  expect([load().keys(), load().listProjects()]).toEqual([['tovix-theme'], []]);

  owner = 'usr_a';
  expect(load().getItem(FLOW)).toBe('last edit');
});

test('a film that is written later is read at once, and never takes the place of a newer one', async () => {
  vi.useFakeTimers();
  const storage = load();
  const later = async () => {
    // Longer than the 3000 ms that `writeItemSoon` waits.
    await vi.advanceTimersByTimeAsync(5000);
    return load().getItem(FLOW);
  };
  const write = () => void storage.writeItemSoon(FLOW, '{"songs":[1]}');
  write();
  expect([storage.getItem(FLOW), load().getItem(FLOW)]).toEqual(['{"songs":[1]}', null]);
  expect(await later()).toBe('{"songs":[1]}');

  write();
  const whole = { op: 'change-film', key: FLOW, isWhole: true } as const;
  // The first part replaces the waiting entry, which also stops its delayed write. The old text
  // answers until a part without `hasMore` removes the entry and reads go to the disk again.
  await storage.request({ ...whole, members: {}, hasMore: true });
  // Half of a film is none.
  expect(storage.getItem(FLOW)).toBe('{"songs":[1]}');
  await storage.request({ ...whole, members: { songs: '[2]' } });
  expect([storage.getItem(FLOW), await later()]).toEqual(['{"songs":[2]}', '{"songs":[2]}']);
  write();
  storage.setItem(FLOW, '{}');
  expect(await later()).toBe('{}');
  write();
  storage.finishWrites();
  expect(load().getItem(FLOW)).toBe('{"songs":[1]}');
  write();
  // The entry is still the last one for usr_a, but its place no longer matches the present owner,
  // so the delayed write is skipped.
  owner = 'usr_b';
  expect(await later()).toBeNull();
  vi.useRealTimers();
});

test('a fresh session begins without the stored flow until the page writes one', () => {
  const key = `${FLOW}.usr_a`;
  load().setItem(key, 'stored');
  const storage = load();
  storage.startFreshSession();
  expect(storage.getItem(key)).toBeNull();
  // Removing a hidden key does nothing, so the stored flow survives for the next load.
  storage.removeItem(key);
  expect(storage.getItem(`${FLOW}.chapter.x.usr_a`)).toBeNull();
  expect(load().getItem(key)).toBe('stored');
  // Marks the key as written before the disk answers, which ends the hiding; from then on a
  // removal reaches the disk.
  void storage.setChapterFlow(key, 'on its way');
  expect(storage.getItem(key)).toBe('on its way');
  storage.setItem(key, 'new');
  expect(storage.getItem(key)).toBe('new');
  storage.removeItem(key);
  expect(load().getItem(key)).toBeNull();
});

test('a chapter reads back what is still being written, the newest first', async () => {
  const storage = load();
  const first = storage.setChapterFlow(CHAPTER, 'first');
  const second = storage.setChapterFlow(CHAPTER, 'second');
  expect(storage.getItem(CHAPTER)).toBe('second');
  finishWrites.shift()?.();
  // The first write clears only its own entry, and the second has already replaced that.
  await first;
  expect(storage.getItem(CHAPTER)).toBe('second');
  finishWrites.shift()?.();
  await second;
  expect(storage.getItem(CHAPTER)).toBe('second');
  expect(storage.keys()).toEqual([CHAPTER]);

  const failing = storage.setChapterFlow(CHAPTER, 'third');
  failure = 'Disk full';
  finishWrites.shift()?.();
  // Resolves despite the failure, which goes to `onError` alone. The third text is dropped from
  // memory, so the disk's "second" shows again.
  await failing;
  expect(onError).toHaveBeenCalledOnce();
  failure = null;
  expect(storage.getItem(CHAPTER)).toBe('second');
});

test('a chapter that cannot be saved when the page is left costs no other', () => {
  const storage = load();
  const [lost, kept] = [`${FLOW}.chapter.lost`, `${FLOW}.chapter.kept`];
  storage.keys();
  for (const key of [lost, kept]) void storage.setChapterFlow(key, 'last');
  const works = disk;
  disk = (request) =>
    'key' in request && request.key === lost ? { ok: false, error: 'full' } : works(request);
  // Neither chapter write was released, so "kept" can reach the disk only through the blocking
  // write here, after the one for "lost" has thrown.
  storage.finishWrites();
  expect(onError).toHaveBeenCalledOnce();
  expect(load().getItem(kept)).toBe('last');
});

test('the projects list is read and written as one value of whole records', () => {
  const storage = load();
  const project = { id: 'p', savedAt: 1, flow: { projectId: 'p' } };
  // Null and the entry without a flow are skipped on saving; the list is put together from single
  // records when read.
  storage.setItem(LIST, JSON.stringify([project, null, { id: 'entry without flow' }]));
  expect(JSON.parse(storage.getItem(LIST) ?? '')).toEqual([{ ...project, ownerId: 'usr_a' }]);
  storage.deleteProject('p');
  expect(storage.listProjects()).toEqual([]);
});

test('footage is found in every film that holds it, a few films at a time', async () => {
  const path = 'C:\\חתונה "א"\\1.mp4';
  const file = { path, name: '1.mp4', tag: 'party', taggedAt: 5, moments: [3] };
  const storage = load();
  storage.saveProjects([
    { id: 'tagged', flow: { files: [{ ...file, size: 9 }], musicBed: null, projectId: 'x' } },
    { id: 'neighbour', flow: { files: [{ path: path.replace('1', '2'), name: '2.mp4' }] } },
    { id: 'other', flow: { files: [{ path: '/x/1.mp4', name: '1.mp4' }] } },
  ]);
  const submitted = { files: [], submittedFiles: [{ path, name: '1.mp4', submittedAt: 7 }] };
  storage.setItem(`${CHAPTER}.usr_a`, JSON.stringify(submitted));
  storage.setItem(`${FLOW}.usr_a`, JSON.stringify(submitted));
  storage.setItem(`${FLOW}.signed-out`, JSON.stringify(submitted));
  let clock = 0;
  // Each look at the clock adds a second, so the search has to be split over several requests,
  // each going on from the last one's `next`.
  vi.spyOn(performance, 'now').mockImplementation(() => (clock += 1000));
  const asked = vi.mocked(disk).mock.calls.length;
  expect(await storage.findFootage([path, '/y/3.mp4'], `${FLOW}.usr_a`)).toEqual([
    { projectId: 'x', files: [file] },
    submitted,
  ]);
  expect(vi.mocked(disk).mock.calls.length - asked).toBeGreaterThan(3);

  const leaving = storage.findFootage([path]);
  // The first answer is still awaited here; the owner is compared after each one, and what was
  // found is thrown away.
  owner = 'usr_b';
  expect(await leaving).toEqual([]);
});

test('a failed call raises the store’s sentence, reports it once and leaves the page’s storage', () => {
  local.set(FLOW, 'kept');
  const storage = load();
  failure = 'Check the available disk space';
  // The page still holds a key to migrate, so it is the migration that fails, before "x" is sent.
  // The next read repeats it and finds "kept".
  expect(() => storage.setItem(FLOW, 'x')).toThrow(failure);
  expect(onError).toHaveBeenCalledOnce();
  expect(local.get(FLOW)).toBe('kept');
  failure = null;
  expect(storage.getItem(FLOW)).toBe('kept');
});

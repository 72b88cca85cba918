/*
 * Runs the keeper on the real project storage, with one Map as the disk and another as the page's
 * own storage. `answer` looks at `isAway` and `isFull` on every request, so a test can make the
 * disk fail while a value is held. Fake timers drive the delayed writes; `flush` alone needs no
 * time to pass. Both Maps outlive `load`, so a second call plays a restart.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type {
  DiskOperations,
  ProjectDiskReply,
  ProjectDiskRequest,
} from '../../../common/projects/disk-store.ts';
import { mapStorage } from '../../../tests/support/map-storage.ts';
import { createKeeper } from './kept-value.ts';
import { createProjectStorage } from './project-storage.ts';

/** As large as a page's own storage may grow. */
const PAGE_LIMIT = 5_000_000;
const NOTES = 'tovix.corrections.v1:job_1';

let disk: Map<string, string>;
let page: Map<string, string>;
let owner: string | null;
let isFull: boolean;
let isAway: boolean;

beforeEach(() => {
  vi.useFakeTimers();
  [disk, page, owner, isFull, isAway] = [new Map(), new Map(), 'usr_a', false, false];
});
afterEach(() => {
  vi.useRealTimers();
});

const answer = (request: ProjectDiskRequest): ProjectDiskReply => {
  if (isAway) return { ok: false, error: 'The disk is busy.' };
  if (request.op === 'read') return { ok: true, value: disk.get(request.key) ?? null };
  if (request.op !== 'write') return { ok: true, value: [] };
  if (isFull) return { ok: false, error: 'The disk is full.' };
  disk.set(request.key, (request as DiskOperations['write']['sent']).value);
  return { ok: true, value: true };
};

/** As a page that has just been loaded. */
const load = () => {
  const storage = createProjectStorage({
    browserStorage: Object.assign(mapStorage(page), {
      setItem: (key: string, value: string) => {
        if (value.length > PAGE_LIMIT) throw new Error('QuotaExceededError');
        page.set(key, value);
      },
    }),
    // `get` and `flush` go through this blocking bridge, `load` and the timed writes through the
    // patient one below.
    bridge: () => answer,
    patientBridge: () => async (request) => answer(request),
    owner: () => owner,
    chapterWriter: () => undefined,
  });
  return createKeeper(storage, owner);
};

test('notes that cannot be read for a moment are not taken for none', async () => {
  load().keep(NOTES).set({ text: 'As here' });
  await vi.advanceTimersByTimeAsync(300);
  isAway = true;
  const notes = load().keep(NOTES);
  // Neither failure is remembered: the held value stays undefined, so the next `get` asks the disk
  // again.
  expect([notes.get(), await notes.load()]).toEqual([null, null]);
  isAway = false;
  expect(notes.get()).toEqual({ text: 'As here' });
});

test('notes with a large picture are there after a restart', async () => {
  // The picture alone has 5,000,000 characters, so the JSON around it exceeds what the page's
  // storage takes.
  const notes = { text: 'As here', images: [{ name: 'a.png', data: 'x'.repeat(PAGE_LIMIT) }] };
  load().keep(NOTES).set(notes);
  await vi.advanceTimersByTimeAsync(300);
  expect(await load().keep(NOTES).load()).toEqual(notes);
  expect(load().keep(NOTES).get()).toEqual(notes);
});

test('a burst of changes is written once, and the last of them also when the page is left', async () => {
  const keeper = load();
  const value = keeper.keep<number>(NOTES);
  for (const change of [1, 2, 3]) value.set(change);
  expect(disk.size).toBe(0);
  await vi.advanceTimersByTimeAsync(300);
  expect(disk.get(NOTES)).toBe('3');
  value.set(4);
  keeper.flush();
  expect(disk.get(NOTES)).toBe('4');
  // The next account's store gets nothing of it.
  value.set(5);
  // The keeper still belongs to usr_a, so its writes are dropped. Both accounts share this one
  // Map, where a 5 let through would show.
  owner = 'usr_b';
  keeper.flush();
  await vi.advanceTimersByTimeAsync(300);
  expect(disk.get(NOTES)).toBe('4');
});

test('what is changed without a pause is written every two seconds', async () => {
  const value = load().keep<number>(NOTES);
  for (let change = 1; change <= 30; change++) {
    value.set(change);
    await vi.advanceTimersByTimeAsync(200);
  }
  // Changes come 200 ms apart, ten in two seconds, so after the 30th the stored one may lag by ten
  // at most.
  expect(Number(disk.get(NOTES))).toBeGreaterThanOrEqual(20);
});

test.each<[string, (keeper: ReturnType<typeof load>) => unknown]>([
  ['when the page is left', (keeper) => keeper.flush()],
  ['once there is room again', () => vi.advanceTimersByTimeAsync(2000)],
])('what could not be written is written %s', async (_when, goOn) => {
  const keeper = load();
  isFull = true;
  keeper.keep(NOTES).set('kept');
  await vi.advanceTimersByTimeAsync(300);
  // The failed write left the value marked as unwritten, so `flush` or the timer's retry still has
  // something to send.
  isFull = false;
  await goOn(keeper);
  expect(disk.get(NOTES)).toBe('"kept"');
});

test('what was changed while it was read is not undone by that', async () => {
  disk.set(NOTES, '"old"');
  const value = load().keep<string>(NOTES);
  const loading = value.load();
  // The read has already fetched "old", but its result counts only while no value is held.
  value.set('new');
  expect(await loading).toBe('new');
  expect(value.get()).toBe('new');
});

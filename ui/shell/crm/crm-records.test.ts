/*
 * Checks that notes outlive a killed browser, lost browser storage, a change of account and a disk
 * that fails for a while. One map plays the browser's storage, shared by both accounts, and each
 * account has a map for its disk. Opening a book again on the same maps plays the next start of
 * the program. Time is faked, so the saves and retries run when a test moves the clock. Clearing
 * the page before the last opening proves that a note came from the disk.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type {
  DiskOperations,
  ProjectDiskReply,
  ProjectDiskRequest,
} from '../../../common/projects/disk-store.ts';
import { mapStorage } from '../../../tests/support/map-storage.ts';
import { createProjectStorage } from '../../projects/storage/project-storage.ts';
import { openCrmBook } from './crm-records.ts';

type Book = ReturnType<typeof openCrmBook>;

let page: Map<string, string>;
/** Each account has its own. */
let disks: Record<string, Map<string, string>>;
/**
 * Read anew at each call, so changing it also changes the account that books opened earlier see.
 */
let owner: string | null;
/**
 * Requests of this kind fail on every disk until it is null again.
 */
let failing: ProjectDiskRequest['op'] | null;

beforeEach(() => {
  vi.useFakeTimers();
  page = new Map();
  disks = { usr_a: new Map(), usr_b: new Map() };
  failing = null;
});
afterEach(() => void vi.useRealTimers());

const answer = (request: ProjectDiskRequest): ProjectDiskReply => {
  // With nobody signed in no disk is found, so the request fails like one to a broken disk.
  const disk = disks[request.ownerId ?? ''];
  if (!disk || request.op === failing) return { ok: false, error: 'The disk does not answer.' };
  if (request.op === 'read') return { ok: true, value: disk.get(request.key) ?? null };
  if (request.op !== 'write') return { ok: true, value: [] };
  disk.set(request.key, (request as DiskOperations['write']['sent']).value);
  return { ok: true, value: true };
};

const open = (account: string): Book => {
  // Set before the book is opened, since the book takes its owner then and keeps it.
  owner = account;
  const browserStorage = mapStorage(page);
  const disk = createProjectStorage({
    browserStorage,
    bridge: () => answer,
    patientBridge: () => async (request) => answer(request),
    owner: () => owner,
    chapterWriter: () => undefined,
  });
  return openCrmBook({ page: browserStorage, disk, owner: () => owner });
};

const aWhile = () => vi.advanceTimersByTimeAsync(5000);

/**
 * Cleared first, so that keys written after the snapshot are gone as well.
 */
const putBack = (written: Map<string, string>) => {
  page.clear();
  for (const [key, value] of written) page.set(key, value);
};

/**
 * The gaps of 250 ms are short on purpose: a save that waited for a pause in the notes would not
 * come in time.
 */
const noteSteadily = async (book: Book, notes: number[]) => {
  for (const note of notes) {
    book.patch('p', { note: `${note}` });
    await vi.advanceTimersByTimeAsync(250);
  }
};

test('notes that the browser did not write down before it was killed are there all the same', async () => {
  const book = open('usr_a');
  await noteSteadily(book, [1]);
  // The browser's storage as it was at note 1; everything after it has to come from the disk.
  const written = new Map(page);
  await noteSteadily(book, [2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20]);

  const kill = () => {
    // Without this the killed book would go on saving, and the test would pass for the wrong
    // reason.
    vi.clearAllTimers();
    putBack(written);
  };
  kill();
  const found = open('usr_a');
  // The last two seconds may be missing.
  expect(Number(found.records.getState().p?.note)).toBeGreaterThanOrEqual(12);

  // The clock was an hour fast.
  vi.setSystemTime(Date.now() - 3_600_000);
  // The new time must still come after the one from the fast clock, or note 20 or an earlier one
  // would win over 21. The kill follows after 250 ms and takes the page back to note 1, so the
  // disk must have 21 by then.
  await noteSteadily(found, [21]);
  kill();
  expect(open('usr_a').records.getState()).toMatchObject({ p: { note: '21' } });
});

test.each<[string, (written: Map<string, string>) => void]>([
  ['the browser was killed', putBack],
  ['the browser’s folder was lost', () => page.clear()],
])('%s, and another account noted something: each finds its own', async (_what, harm) => {
  const maya = { coupleName: 'Maya & Tom', weddingDate: '2026-06-07' };
  open('usr_a').patch('a', { ...maya, revisions: 1 });
  await aWhile();
  const written = new Map(page);
  const book = open('usr_a');
  // The name is not sent again and has to be kept, while the null must win over the earlier date.
  book.patch('a', { revisions: 3, weddingDate: null });
  book.patch('a2', { coupleName: 'Ada & Jo' });
  await aWhile();
  harm(written);

  // This book may find records of the first account on the shared page, but must not copy them to
  // its own disk.
  open('usr_b').patch('b', { coupleName: 'Noa & Dan' });
  await aWhile();
  expect([...(disks.usr_b?.values() ?? [])].join()).not.toContain('Ada');
  const noted = {
    a: { ...maya, revisions: 3, weddingDate: null },
    a2: { coupleName: 'Ada & Jo' },
    b: { coupleName: 'Noa & Dan' },
  };
  // The records a and a2 come from the first account's disk, b from the page that the second
  // account has just written.
  expect(open('usr_a').records.getState()).toMatchObject(noted);

  page.clear();
  expect(open('usr_b').records.getState()).toMatchObject({ b: noted.b });
});

test('what found no room on the disk is written there later, by its own account', async () => {
  failing = 'write';
  open('usr_a').patch('a', { note: 'first' });
  await aWhile();
  // The first book may still be trying to write. It reads the page again before it writes, so its
  // older note cannot replace this one.
  open('usr_a').patch('a', { note: 'second' });
  await aWhile();
  // The waiting books now see another account and must give up their write, though the disk works
  // again.
  owner = 'usr_b';
  failing = null;
  await aWhile();
  expect(disks.usr_b?.size).toBe(0);

  // Opening is enough: the page has a record that the disk lacks, which starts a save without any
  // new note.
  open('usr_a');
  await aWhile();
  page.clear();
  expect(open('usr_a').records.getState()).toMatchObject({ a: { note: 'second' } });
});

test('notes that cannot be read for a moment are not written over', async () => {
  open('usr_a').patch('a', { coupleName: 'Maya & Tom', revisions: 1 });
  await aWhile();
  page.clear();
  failing = 'read';
  const book = open('usr_a');
  // Neither page nor disk tells the name now, so the book holds the revisions alone. Written as it
  // is, this would lose the name.
  book.patch('a', { revisions: 2 });
  await aWhile();
  failing = null;
  await aWhile();
  const noted = { a: { coupleName: 'Maya & Tom', revisions: 2 } };
  // The open book has to take in the name too, once the disk can be read.
  expect(book.records.getState()).toMatchObject(noted);
  page.clear();
  expect(open('usr_a').records.getState()).toMatchObject(noted);
});

test('of records with one time for all, as they were once, each keeps what only one place tells', async () => {
  // The old form: one time beside all the records, and no account.
  const store = (records: object, savedAt: number) => JSON.stringify({ records, savedAt });
  page.set('tovix-crm', JSON.stringify({ a: { revisions: 2 }, b: { note: 'b' } }));
  page.set('tovix-crm-saved-at', '200');
  disks.usr_a?.set(
    'tovix.veloran.crm',
    store({ a: { coupleName: 'Maya & Tom', revisions: 1 }, a2: { note: 'a2' } }, 100),
  );
  const noted = {
    a: { coupleName: 'Maya & Tom', revisions: 2 },
    a2: { note: 'a2' },
    b: { note: 'b' },
  };
  // Record a is on both sides: 200 is later than 100, so revisions is 2, and the name comes from
  // the older copy. The other two are each on one side and are taken as they are.
  const book = open('usr_a');
  expect(book.records.getState()).toMatchObject(noted);
  await aWhile();
  page.clear();
  expect(open('usr_a').records.getState()).toMatchObject(noted);
});

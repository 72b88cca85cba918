/*
 * Tests createSafeStorage on real files in a temporary folder, and systemKeyStore through programs
 * found by way of PATH. Each storage remembers its key in memory, so the tests play a restart by
 * creating another storage on the same file. The keys folder is removed after each test, so no key
 * or ticket reaches the next one, while the programs' folder stays until the end.
 */
import {
  existsSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { placePrograms } from '../tests/support/programs/index.ts';
import { removeFolder } from '../tests/support/remove-folder.ts';
import { createSafeStorage, type KeyStore } from './safe-storage.ts';
import { systemKeyStore } from './system-keys.ts';

const folder = mkdtempSync(join(tmpdir(), 'safe-storage-'));
const file = join(folder, 'keys/key');
const programs = placePrograms(
  join(folder, 'programs'),
  ...['powershell', 'security', 'secret-tool', 'dbus-send'],
);

beforeEach(() => vi.stubEnv('PATH', programs.searchPath));
afterEach(() => {
  vi.unstubAllEnvs();
  removeFolder(join(folder, 'keys'));
});
afterAll(() => removeFolder(folder));

test('a key that a power cut left half written is made anew', () => {
  const old = createSafeStorage(file).encrypt('old');
  truncateSync(file, 0);
  const storage = createSafeStorage(file);
  expect(storage.available()).toBe(true);
  // The emptied file counts as no key, so a random one replaced it, and GCM refuses data sealed
  // under another key.
  expect(() => storage.decrypt(old)).toThrow();
  // Another storage has nothing in memory, so this passes only if the new key reached the file.
  expect(createSafeStorage(file).decrypt(storage.encrypt('new'))).toBe('new');
});

test('what was stored under a key in its earlier place still opens, and the key leaves that place', () => {
  const earlierFile = join(folder, 'earlier');
  const stored = createSafeStorage(earlierFile).encrypt('signed in');
  const storage = createSafeStorage(file, { earlierFile });
  // This first call moves the key: it is written to the new file before the earlier one is
  // removed.
  expect(storage.available()).toBe(true);
  expect(storage.decrypt(stored)).toBe('signed in');
  expect(existsSync(earlierFile)).toBe(false);
  expect(createSafeStorage(file, { earlierFile }).decrypt(stored)).toBe('signed in');
});

test.each(['linux', 'darwin', 'win32'] as const)(
  'on %s the key moves from its file to the system, which gives it back',
  async (system) => {
    programs.setState('dbus-send', { locked: false });
    const store = systemKeyStore('Ana\'s "Tovix"', system);
    const first = createSafeStorage(file, { store, storeAfterMs: 0 });
    const stored = first.encrypt('signed in');
    // Read in the same turn as encrypt, before even a zero delay lets the move start and delete
    // the file.
    const key = readFileSync(file);
    // Deleting the file is the last step of the move, so the ticket is certain to be there
    // afterwards.
    await vi.waitFor(() => expect(existsSync(file)).toBe(false), 100_000);
    const ticket = readFileSync(`${file}.ticket`);
    expect(ticket.includes(key) || ticket.includes(key.toString('base64'))).toBe(false);

    const next = createSafeStorage(file, { store });
    expect(next.available()).toBe(true);
    // With only a ticket there, available() says yes but the key is not in memory until unlocked()
    // has recalled it.
    expect(() => next.decrypt(stored)).toThrow();
    await next.unlocked();
    expect(next.decrypt(stored)).toBe('signed in');
    expect(existsSync(file)).toBe(false);
  },
);

test('a locked keyring is not asked to take the key', async () => {
  programs.setState('dbus-send', { locked: true });
  programs.setState('secret-tool', {});
  await expect(systemKeyStore('Tovix', 'linux').keep(Buffer.alloc(32))).rejects.toThrow('locked');
  expect(programs.stateOf('secret-tool')).toEqual({});
});

test('a store that gives back something else does not get the key', async () => {
  // The answer has a key's length, so it is the comparison with the real key that must turn it
  // down.
  const recall = vi.fn(async () => Buffer.alloc(32));
  const store: KeyStore = { keep: async () => 'ticket', recall };
  const stored = createSafeStorage(file, { store, storeAfterMs: 0 }).encrypt('signed in');
  await vi.waitFor(() => expect(recall).toHaveBeenCalled());
  // Lets the steps that follow the recall run, so that a file deleted by mistake would be missed
  // below.
  await new Promise(setImmediate);
  expect(createSafeStorage(file).decrypt(stored)).toBe('signed in');
});

test('who signs in while the store hangs stays signed in, whatever it gives later', async () => {
  let answer = (_key: Buffer) => {};
  const recalled = new Promise<Buffer>((resolve) => {
    answer = resolve;
  });
  const store: KeyStore = { keep: () => Promise.reject(new Error()), recall: () => recalled };
  // Creates the keys folder as well. Swapping the key file for a ticket then leaves the state that
  // follows a finished move.
  createSafeStorage(file).available();
  rmSync(file);
  writeFileSync(`${file}.ticket`, 'ticket');
  const storage = createSafeStorage(file, { store });
  const unlocked = storage.unlocked();
  // No file and no recalled key yet, so this makes a new key and writes it to the file.
  const stored = storage.encrypt('signed in anew');
  answer(Buffer.alloc(32));
  await unlocked;
  expect(storage.decrypt(stored)).toBe('signed in anew');
  const next = createSafeStorage(file, { store });
  // The file is there now, so the key comes from it and the store is not asked.
  await next.unlocked();
  expect(next.decrypt(stored)).toBe('signed in anew');
});

import { mkdtempSync, rmSync, truncateSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { createSafeStorage } from './safe-storage.ts';

const folder = mkdtempSync(join(tmpdir(), 'safe-storage-'));
afterAll(() => rmSync(folder, { recursive: true }));

test('a key that a power cut left half written is made anew', () => {
  const file = join(folder, 'key');
  const old = createSafeStorage(file).encrypt('old');
  truncateSync(file, 0);
  const storage = createSafeStorage(file);
  expect(storage.available()).toBe(true);
  expect(() => storage.decrypt(old)).toThrow();
  expect(createSafeStorage(file).decrypt(storage.encrypt('new'))).toBe('new');
});

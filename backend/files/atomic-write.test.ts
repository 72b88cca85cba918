/*
 * Runs atomicWrite and clearAbandonedWork on real files in a new folder for each test, and breaks
 * single calls of node:fs to reach the paths a healthy disk never takes. The checks look at the
 * contents and also at the names in the folder, since a work file left behind would show there.
 */
import fs, { mkdtempSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { atomicWrite, clearAbandonedWork } from './atomic-write.ts';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tovix-write-'));
});
afterEach(() => {
  vi.restoreAllMocks();
  // The module under test imports from node:fs by name. Those names follow a change of the fs
  // object only after this call, so it is needed after restoring as well as after mocking.
  syncBuiltinESMExports();
  removeFolder(folder);
});

const failing = (call: 'linkSync' | 'fsyncSync', code: string) => {
  vi.spyOn(fs, call).mockImplementation(() => {
    throw Object.assign(new Error(code), { code });
  });
  syncBuiltinESMExports();
};

test.each([true, false])('keeps the last content and copies of each (links: %s)', (hasLinks) => {
  if (!hasLinks) failing('linkSync', 'EPERM');
  const file = join(folder, 'a.json');
  for (const content of ['"first"', '"second"', '"third"']) {
    // The copy is named by the length of its content: 7 for "first" with its quotes, 8 for
    // "second", 7 again for "third". The third write finds kept/7.json there and must leave it
    // alone.
    atomicWrite(file, content, { copies: [join(folder, 'kept', `${content.length}.json`)] });
  }
  const contents = Object.fromEntries(
    ['a.json', 'a.json.bak', 'kept/7.json', 'kept/8.json'].map((name) => {
      expect(statSync(join(folder, name)).mode & 0o777).toBe(0o600);
      return [name, JSON.parse(readFileSync(join(folder, name), 'utf8'))];
    }),
  );
  expect(contents).toEqual({
    'a.json': 'third',
    'a.json.bak': 'second',
    'kept/7.json': 'first',
    'kept/8.json': 'second',
  });
  // With links, the second content has two names at the end, the copy and a.json.bak, as a.json
  // itself has moved on to the third. Without links each is a file of its own.
  expect(statSync(join(folder, 'kept/8.json')).nlink).toBe(hasLinks ? 2 : 1);
  expect(readdirSync(folder).sort()).toEqual(['a.json', 'a.json.bak', 'kept']);
});

test('a write that fails on a full disk changes nothing', () => {
  const file = join(folder, 'a.json');
  for (const content of ['"first"', '"second"']) atomicWrite(file, content);
  // The flush fails while the work file is written, before any copy, backup or rename. So
  // copy.json must not appear either, and the backup must still hold the first content.
  failing('fsyncSync', 'ENOSPC');
  expect(() => atomicWrite(file, '"third"', { copies: [join(folder, 'copy.json')] })).toThrow(
    'ENOSPC',
  );
  expect(readdirSync(folder).sort()).toEqual(['a.json', 'a.json.bak']);
  expect(readFileSync(file, 'utf8')).toBe('"second"');
  expect(readFileSync(`${file}.bak`, 'utf8')).toBe('"first"');
});

test('clears away what killed writes left, and nothing else', () => {
  const id = crypto.randomUUID();
  // Only the two names with an id between .json and .tmp are work files; b.tmp has none and stays.
  const names = ['a.json', 'a.json.bak', `a.json.${id}.tmp`, `a.json.${id}.backup.tmp`, 'b.tmp'];
  for (const name of names) writeFileSync(join(folder, name), '');
  expect(clearAbandonedWork(folder).sort()).toEqual(['a.json', 'a.json.bak', 'b.tmp']);
  expect(readdirSync(folder)).toHaveLength(3);
  expect(clearAbandonedWork(join(folder, 'missing'))).toEqual([]);
});

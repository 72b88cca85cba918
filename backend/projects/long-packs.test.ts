import { constants } from 'node:buffer';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { lastKeptState } from './kept-states.ts';

/** Of memory that is never touched: a real one would take a gigabyte of it. */
vi.mock('node:zlib', async (original) => ({
  ...(await original<typeof import('node:zlib')>()),
  brotliDecompressSync: () => {
    const states = Buffer.alloc(constants.MAX_STRING_LENGTH + 100);
    states.write('\n{"savedAt":1}\n{"savedAt":2}\n', states.length - 29);
    return states;
  },
}));

test('the last state is found in a pack whose states are longer than a string can be', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tovix-pack-'));
  writeFileSync(join(folder, '1.jsonl.br'), '');
  expect(lastKeptState(folder, JSON.parse)).toEqual({ savedAt: 2 });
  await removeFolder(folder);
});

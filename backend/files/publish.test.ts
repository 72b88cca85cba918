import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { codedError } from '../../common/coded-error.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { publishFile } from './publish.ts';

const folder = mkdtempSync(join(tmpdir(), 'tovix-publish-'));
afterAll(() => removeFolder(folder));

test('a file that is made twice at once is whole, whoever is done first', async () => {
  const target = join(folder, 'cut.mp4');
  await publishFile(target, async (work) => {
    writeFileSync(work, 'the slow one’s');
    await publishFile(target, async (other) => writeFileSync(other, 'the quick one’s'));
    expect(readFileSync(target, 'utf8')).toBe('the quick one’s');
  });
  expect(readFileSync(target, 'utf8')).toBe('the slow one’s');
  expect(readdirSync(folder)).toEqual(['cut.mp4']);
});

test.each([
  ['for whose end the drive has no room after all is none, and the one before stays', 'ENOSPC'],
  ['is there on a drive that does not tell whether it has all of it', 'ENOTSUP'],
])('a film %s', async (_what, code) => {
  const target = join(folder, 'film.mp4');
  const make = (text: string) => async (work: string) => writeFileSync(work, text);
  await publishFile(target, make('before'), { flush: true });
  const file = await open(target);
  const flush = vi.spyOn(Object.getPrototypeOf(file), 'sync');
  flush.mockRejectedValue(codedError('No answer', code));
  await file.close();
  const isMade = await publishFile(target, make('after'), { flush: true }).then(
    () => true,
    () => false,
  );
  flush.mockRestore();
  expect(isMade).toBe(code !== 'ENOSPC');
  expect(readFileSync(target, 'utf8')).toBe(isMade ? 'after' : 'before');
  expect(readdirSync(folder)).not.toContainEqual(expect.stringContaining('.part'));
});

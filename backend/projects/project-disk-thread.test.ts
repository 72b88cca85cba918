/*
 * Checks the disk thread from outside: that each question gets its own answer, and how a process
 * ends while a request is still open. Each test has a fresh temporary folder with the owner's
 * projects folder in it, where files can be placed before the store opens. The tests about ending
 * start a separate process, because the exit handling may kill the one it runs in.
 */
import { execFile, execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { ownerFolder } from './project-disk-store.ts';
import { openProjectDisk } from './project-disk-thread.ts';

let folder: string;
let projects: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tovix-thread-'));
  projects = join(ownerFolder(join(folder, 'project-store'), 'usr_a'), 'projects');
  mkdirSync(projects, { recursive: true });
});
afterEach(() => removeFolder(folder));

test('what cannot be told is no answer to the next question', async () => {
  // 20,000 nested arrays are valid JSON, yet the reply about them is expected to fail.
  const deep = `${'['.repeat(20_000)}${']'.repeat(20_000)}`;
  writeFileSync(join(projects, 'proj_1.json'), `{"id":"proj_1","flow":{"deep":${deep}}}`);
  const ask = openProjectDisk(folder);
  const load = (id: string) =>
    ask({
      ...{ ownerId: 'usr_a', page: 1, isBlocking: false },
      request: { ownerId: 'usr_a', op: 'load', id },
    });
  // Both are asked before either is answered. Replies are matched by order alone, so a missing
  // first one would hand the second answer to the first question.
  const replies = await Promise.all([load('proj_1'), load('proj_2')]);
  expect(replies.map((reply) => JSON.parse(reply))).toMatchObject([{ ok: false }, { value: null }]);
});

/** The signal that ended a process which asks its store for something and goes. */
const askAndEnd = (lastWritesMs: number, request: object): Promise<string | null> => {
  const program = join(import.meta.dirname, '../../tests/support/ending-process.ts');
  const sent = JSON.stringify({ ownerId: 'usr_a', ...request });
  const args = ['--import', 'tsx', program, folder, String(lastWritesMs), sent];
  return new Promise((resolve) => {
    // Null means that no signal ended the process, whatever its exit code was.
    execFile(process.execPath, args, (error) => resolve(error?.signal ?? null));
  });
};

test('the last thing that was asked for is written when the application ends', async () => {
  const flow = { weddingDate: 'long '.repeat(20_000) };
  const signal = await askAndEnd(60_000, { op: 'save', project: { id: 'proj_1', flow } });
  expect([signal, existsSync(join(projects, 'proj_1.json'))]).toEqual([null, true]);
});

test('a disk that never answers does not keep the application from its end', async () => {
  // Whoever opens it for reading waits for a writer.
  execFileSync('mkfifo', [join(projects, 'proj_1.json')]);
  // The read blocks on the pipe, so after 100 ms the exit handler stops waiting and kills the
  // process.
  expect(await askAndEnd(100, { op: 'load', id: 'proj_1' })).toBe('SIGKILL');
});

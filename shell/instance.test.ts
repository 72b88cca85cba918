/*
 * Starts real second processes to check that one folder has one running instance. A holder process
 * takes the folder and prints what it is told, while the test process plays the later start. The
 * cases run in order on the same folder, so each holder must be gone before the next begins.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { removeFolder } from '../tests/support/remove-folder.ts';
import { pipeFor, requestSingleInstance } from './instance.ts';

const folder = mkdtempSync(join(tmpdir(), 'instance ü '));
afterAll(() => removeFolder(folder));

/** Another process that holds the folder; it ends soon after it was told of a second start. */
const startHolder = async (answer: boolean) => {
  // The server does not keep its process alive, so the interval does. The 200 ms before the exit
  // leave time for the answer to go out.
  const program = `
    const { requestSingleInstance } = await import(${JSON.stringify(import.meta.resolve('./instance.ts'))});
    const told = (args) => {
      console.log(args.join());
      setTimeout(() => process.exit(), 200);
      return ${answer};
    };
    console.log(await requestSingleInstance(${JSON.stringify(folder)}, [], told));
    setInterval(() => {}, 1000);`;
  const args = ['--import', 'tsx/esm', '--input-type=module', '-e', program];
  const holder = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] });
  const lines: string[] = [];
  holder.stdout.on('data', (chunk: Buffer) => lines.push(chunk.toString().trim()));
  // The first output is the "true" of a holder that already listens; starting earlier would race
  // with it.
  await once(holder.stdout, 'data');
  return { holder, lines };
};

test('a second start hands over its arguments, or takes the place of one that ends', async () => {
  const running = await startHolder(true);
  expect(await requestSingleInstance(folder, ['a', 'b'], () => true)).toBe(false);
  await once(running.holder, 'exit');
  expect(running.lines).toEqual(['true', 'a,b']);

  const killed = await startHolder(true);
  // SIGKILL leaves no chance to tidy up, so the next holder has to clear what remains.
  killed.holder.kill('SIGKILL');
  await once(killed.holder, 'exit');

  // Answering false sends nothing back; the connection ends with the holder, and the caller then
  // takes the folder.
  const ending = await startHolder(false);
  expect(await requestSingleInstance(folder, ['c'], () => true)).toBe(true);
  expect(ending.lines).toEqual(['true', 'c']);
});

test('on Windows each user’s folder has a pipe of its own, whatever letters it is written in', () => {
  const pipeOf = (user: string) => pipeFor(`C:\\Users\\${user}\\AppData\\Roaming\\Tovix`);
  expect(pipeOf('נועה')).not.toBe(pipeOf('יואב'));
  expect(pipeOf('Noa')).toBe(pipeOf('noa'));
});

import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { expect, test, vi } from 'vitest';
import { lives } from '../../tests/support/processes.ts';
import { childProcesses, killAllChildren, killExport, slots } from './children.ts';

/** A shell that started a program of its own and says its process id. */
const parent = async (detached: boolean) => {
  const child = spawn('sh', ['-c', 'sleep 60 & echo $!; wait'], { detached });
  const [output] = await once(child.stdout, 'data');
  return { child, grandchild: Number(output) };
};

test('quitting ends registered children with all that they started', async () => {
  const { child, grandchild } = await parent(true);
  const own = spawn('sleep', ['60']);
  childProcesses.add(child).add(own);
  killAllChildren();
  await Promise.all([once(child, 'exit'), once(own, 'exit')]);
  await expect.poll(() => lives(grandchild)).toBe(false);
  expect(childProcesses.size).toBe(0);
});

test('an export is stopped once, also without a group of its own', async () => {
  const child = spawn('sleep', ['60']);
  slots.exportProc = child;
  const exited = once(child, 'exit');
  killExport();
  expect(slots.exportProc).toBeNull();
  killExport();
  expect(await exited).toEqual([null, 'SIGKILL']);
});

test('once the application quits, what still waits starts nothing', async () => {
  vi.resetModules();
  const { endChildren } = await import('./children.ts');
  const { runProgram } = await import('./run-program.ts');
  expect((await runProgram(process.execPath, ['--version'])).code).toBe(0);
  endChildren();
  await expect(runProgram(process.execPath, ['--version'])).rejects.toThrow('quitting');
});

/*
 * Starts real processes and checks by their ids that none outlives what started it: neither when
 * the children are ended in an orderly way, nor when the application itself is killed. Programs
 * started by a child are followed too, since a signal to the child alone would miss them.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { expect, test, vi } from 'vitest';
import { lives } from '../../tests/support/processes.ts';
import { childProcesses, killAllChildren, killExport, slots } from './children.ts';

/** A shell that started a program of its own and says its process id. */
const parent = async (detached: boolean) => {
  // The `wait` keeps the shell alive, so that child and grandchild run at the same time.
  const child = spawn('sh', ['-c', 'sleep 60 & echo $!; wait'], { detached });
  const [output] = await once(child.stdout, 'data');
  return { child, grandchild: Number(output) };
};

test('quitting ends registered children with all that they started', async () => {
  const { child, grandchild } = await parent(true);
  // Not detached, it leads no group: the signal to its group fails, and the fallback ends it
  // directly.
  const own = spawn('sleep', ['60']);
  childProcesses.add(child).add(own);
  killAllChildren();
  await Promise.all([once(child, 'exit'), once(own, 'exit')]);
  // Nobody reports a grandchild's exit to this process, so its id is asked for until it is gone.
  await expect.poll(() => lives(grandchild)).toBe(false);
  expect(childProcesses.size).toBe(0);
});

test('an export is stopped once, also without a group of its own', async () => {
  const child = spawn('sleep', ['60']);
  slots.exportProc = child;
  const exited = once(child, 'exit');
  killExport();
  expect(slots.exportProc).toBeNull();
  // The slot was emptied before the signal went out, so a second call finds nothing to stop.
  killExport();
  // SIGTERM is meant for a group; without one, the fallback sends SIGKILL.
  expect(await exited).toEqual([null, 'SIGKILL']);
});

test('killed, the application leaves nothing behind that still computes', async () => {
  // The first child has ended before the second starts: striking its group off the keeper's list
  // must leave the later one on it.
  const program = `
    import { startChild } from '${import.meta.dirname}/children.ts';
    const ended = startChild('true', []);
    ended.once('close', () => {
      const child = startChild('sh', ['-c', 'sleep 60 & echo $!; wait'], { stdio: 'pipe' });
      child.stdout.once('data', (own) => console.log(child.pid, String(own)));
    });`;
  const args = ['--import', 'tsx', '--input-type=module', '--eval', program];
  const application = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] });
  const [told] = await once(application.stdout, 'data');
  const pids = String(told).trim().split(/\s+/).map(Number);
  expect(pids.map(lives)).toEqual([true, true]);
  // SIGKILL lets no exit handler run, so only the closed pipe can tell the keeper.
  application.kill('SIGKILL');
  await expect.poll(() => pids.map(lives)).toEqual([false, false]);
});

test('once the application quits, what still waits starts nothing', async () => {
  // Quitting cannot be taken back within a module, so this test sets it in a fresh copy, which
  // both imports share.
  vi.resetModules();
  const { endChildren } = await import('./children.ts');
  const { runProgram } = await import('./run-program.ts');
  expect((await runProgram(process.execPath, ['--version'])).code).toBe(0);
  endChildren();
  await expect(runProgram(process.execPath, ['--version'])).rejects.toThrow('quitting');
});

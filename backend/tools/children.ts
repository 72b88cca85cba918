import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process';
import { endWithApplication } from './left-behind.ts';

/** Children that must not outlive the application. */
export const childProcesses = new Set<ChildProcess>();

/** Single places: at most one local pipeline and one timeline-video export run at a time. */
export const slots: { pipelineProcess: ChildProcess | null; exportProc: ChildProcess | null } = {
  pipelineProcess: null,
  exportProc: null,
};

const isWindows = process.platform === 'win32';

/** Reaches a child with all that it started: `ffmpeg` may be a script that runs the real one. */
export const signalChild = (child: ChildProcess, name: NodeJS.Signals): void => {
  try {
    if (!isWindows && child.pid) process.kill(-child.pid, name);
    else child.kill(name);
  } catch {
    // The child leads no group of its own, or has ended.
    try {
      child.kill('SIGKILL');
    } catch {}
  }
};

const stopSlot = (slot: keyof typeof slots): void => {
  const child = slots[slot];
  if (!child) return;
  slots[slot] = null;
  signalChild(child, 'SIGTERM');
};

/** Puts a child into a single place; the one that is still there is stopped. */
export const takeSlot = (slot: keyof typeof slots, child: ChildProcess): void => {
  stopSlot(slot);
  slots[slot] = child;
  const leave = () => {
    if (slots[slot] === child) slots[slot] = null;
  };
  child.once('close', leave).once('error', leave);
};

export const killPipeline = (): void => stopSlot('pipelineProcess');
export const killExport = (): void => stopSlot('exportProc');

export const killAllChildren = (): void => {
  killPipeline();
  killExport();
  for (const child of childProcesses) signalChild(child, 'SIGKILL');
  childProcesses.clear();
};

let isQuitting = false;

/** Ends every child for good: what still waits in a queue starts no more of them. */
export const endChildren = (): void => {
  isQuitting = true;
  killAllChildren();
};

// A group of its own no longer hears a terminal's Ctrl+C.
process.on('exit', endChildren);

/** Starts a program as the leader of its own group; it ends with the application at the latest. */
export const startChild = (
  program: string,
  args: string[],
  options: Pick<SpawnOptions, 'cwd' | 'env' | 'stdio'> = {},
): ChildProcess => {
  if (isQuitting) throw new Error('The application is quitting');
  const child = spawn(program, args, { ...options, detached: !isWindows, windowsHide: true });
  childProcesses.add(child);
  endWithApplication(child);
  const forget = () => childProcesses.delete(child);
  return child.once('close', forget).on('error', forget);
};

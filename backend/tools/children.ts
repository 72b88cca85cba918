import type { ChildProcess } from 'node:child_process';

/** Long-running children that must not outlive the application. */
export const childProcesses = new Set<ChildProcess>();

/** Single places: at most one local pipeline and one timeline-video export run at a time. */
export const slots: { pipelineProcess: ChildProcess | null; exportProc: ChildProcess | null } = {
  pipelineProcess: null,
  exportProc: null,
};

const isWindows = process.platform === 'win32';

const signal = (child: ChildProcess, name: NodeJS.Signals): void => {
  try {
    if (!isWindows && child.pid) process.kill(-child.pid, name);
    else child.kill(name);
  } catch {
    // It leads no group of its own, or has ended.
    try {
      child.kill('SIGKILL');
    } catch {}
  }
};

const stopSlot = (slot: keyof typeof slots): void => {
  const child = slots[slot];
  if (!child) return;
  slots[slot] = null;
  signal(child, 'SIGTERM');
};

export const killPipeline = (): void => stopSlot('pipelineProcess');
export const killExport = (): void => stopSlot('exportProc');

export const killAllChildren = (): void => {
  killPipeline();
  killExport();
  for (const child of childProcesses) signal(child, 'SIGKILL');
  childProcesses.clear();
};

let isQuitting = false;

/** Ends every child for good: what still waits in a queue starts no more of them. */
export const endChildren = (): void => {
  isQuitting = true;
  killAllChildren();
};

export const assertMayStart = (): void => {
  if (isQuitting) throw new Error('The application is quitting');
};

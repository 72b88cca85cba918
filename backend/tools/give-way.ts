import type { ChildProcess } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { constants, setPriority } from 'node:os';

const LOW = constants.priority.PRIORITY_BELOW_NORMAL;
const AGAIN_MS = 100;

/**
 * Linux shares the processors out among sessions first, and each child begins one of its own: its
 * priority alone would count among its own threads only.
 */
const lowerSession = (child: ChildProcess): void => {
  if (child.exitCode !== null || child.signalCode !== null) return;
  try {
    writeFileSync(`/proc/${child.pid}/autogroup`, `${LOW}`);
  } catch (error) {
    // All users but root may do so ten times a second; other errors: this Linux knows no such sessions.
    if ((error as NodeJS.ErrnoException).code === 'EAGAIN')
      setTimeout(lowerSession, AGAIN_MS, child).unref();
  }
};

/** Work that nobody waits for runs on what the others leave: the window and its pictures go first. */
export const giveWay = (child: ChildProcess): void => {
  if (!child.pid) return;
  try {
    setPriority(child.pid, LOW);
  } catch {
    // It has ended already.
  }
  if (process.platform === 'linux') lowerSession(child);
};

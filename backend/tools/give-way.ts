import type { ChildProcess } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { constants, setPriority } from 'node:os';

const LOW = constants.priority.PRIORITY_BELOW_NORMAL;

/**
 * Linux shares the processors out among sessions first, and each child begins one of its own: its
 * priority alone would count among its own threads only.
 */
const lowerSession = (pid: number): void => writeFileSync(`/proc/${pid}/autogroup`, `${LOW}`);

/** Work that nobody waits for runs on what the others leave: the window and its pictures go first. */
export const giveWay = ({ pid }: Pick<ChildProcess, 'pid'>): void => {
  try {
    if (!pid) return;
    setPriority(pid, LOW);
    if (process.platform === 'linux') lowerSession(pid);
  } catch {
    // It has ended already, or this Linux knows no such sessions.
  }
};

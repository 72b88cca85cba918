import type { ChildProcess } from 'node:child_process';
import { constants, setPriority } from 'node:os';

/** Work that nobody waits for runs on what the others leave: the window and its pictures go first. */
export const giveWay = ({ pid }: Pick<ChildProcess, 'pid'>): void => {
  try {
    if (pid) setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL);
  } catch {
    // It has ended already.
  }
};

import { execFileSync } from 'node:child_process';
import { setImmediate } from 'node:timers/promises';
import { vi } from 'vitest';

/** Who opens it waits for ever, as for a file on a drive that went away. */
export const makeEndlessFile = (path: string): void => {
  execFileSync('mkfifo', [path]);
};

/** Lets as much time pass as the answer takes, without waiting for it. */
export const inTime = async <T>(ask: () => Promise<T>): Promise<T> => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'setTimeout', 'clearTimeout'] });
  try {
    let answered = false;
    const answer = ask().finally(() => {
      answered = true;
    });
    answer.catch(() => {});
    while (!answered) {
      vi.advanceTimersByTime(1000);
      await setImmediate();
    }
    return await answer;
  } finally {
    vi.useRealTimers();
  }
};

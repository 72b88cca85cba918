import { rmSync } from 'node:fs';

const pause = (ms: number) => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms);

/**
 * Removes a test's folder, though something may still be written there: what comes while a folder is
 * emptied would fail the test, and the retries of `rmSync` never look for it.
 */
export const removeFolder = (folder: string): void => {
  for (let triesLeft = 20; ; triesLeft--) {
    try {
      rmSync(folder, { recursive: true, force: true });
      return;
    } catch (error) {
      if (triesLeft === 0) throw error;
      pause(50);
    }
  }
};

/*
 * Checks on a real child that its session's priority falls while that of this process stays.
 */
import { existsSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { startChild } from './children.ts';
import { giveWay } from './give-way.ts';

/**
 * Other systems, and kernels without such sessions, lack this file, so the test is skipped there.
 */
const hasSessions = existsSync('/proc/self/autogroup');

test.runIf(hasSessions)(
  'what gives way does so to the window too, not only to its own kind',
  async () => {
    const own = readFileSync('/proc/self/autogroup', 'utf8');
    const child = startChild('sleep', ['60']);
    try {
      giveWay(child);
      // The write may be refused at first and tried again later.
      await expect
        .poll(() => readFileSync(`/proc/${child.pid}/autogroup`, 'utf8'))
        .toMatch(/nice 10$/m);
      expect(readFileSync('/proc/self/autogroup', 'utf8')).toBe(own);
    } finally {
      child.kill('SIGKILL');
    }
  },
);

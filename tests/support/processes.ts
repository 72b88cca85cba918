import { spawnSync } from 'node:child_process';

/** A process that ended may wait as a zombie for a parent that does not look. */
export const lives = (pid: number): boolean => {
  const { stdout } = spawnSync('ps', ['-o', 'stat=', '-p', String(pid)], { encoding: 'utf8' });
  return /^[^Z]/.test(stdout.trim());
};

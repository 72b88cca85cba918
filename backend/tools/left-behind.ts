import { type ChildProcess, spawn } from 'node:child_process';
import type { Socket } from 'node:net';
import type { Writable } from 'node:stream';

/**
 * Hears which groups of processes run, a line each, and ends them once nobody can tell any more:
 * however the application ends, the system closes its end of the pipe.
 */
const KEEPER = `
while read -r sign group; do
  others=
  for one in $groups; do [ "$one" = "$group" ] || others="$others $one"; done
  groups="$others"
  [ "$sign" = + ] && groups="$groups $group"
done
for group in $groups; do kill -9 "-$group"; done
`;

let keeper: Writable | null = null;

const startKeeper = (): Writable => {
  const shell = spawn('/bin/sh', ['-c', KEEPER], {
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
  });
  // Without it only this last help is lost.
  shell.on('error', () => {});
  shell.stdin.on('error', () => {});
  shell.unref();
  (shell.stdin as Socket).unref();
  return shell.stdin;
};

/** Has the keeper ready for the first child; true when it was started for that. */
export const prepareKeeper = (): boolean => {
  if (process.platform === 'win32' || keeper) return false;
  keeper = startKeeper();
  return true;
};

/**
 * Lets a child that leads its own group end also when the application is killed and cannot end it.
 * On Windows a child that is not detached ends with its parent anyway.
 */
export const endWithApplication = (child: ChildProcess): void => {
  const { pid } = child;
  if (process.platform === 'win32' || !pid) return;
  prepareKeeper();
  keeper?.write(`+ ${pid}\n`);
  child.once('close', () => keeper?.write(`- ${pid}\n`));
};

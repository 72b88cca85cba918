import { spawn } from 'node:child_process';
import { stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Desktop } from './types.ts';

/** What the desktop around the application does for it: open things, show where they lie. */

/** Some openers last as long as what they opened: one that still runs by then has done its work. */
const OPENED_AFTER_MS = 2000;

const run = (program: string, args: string[]): Promise<string> =>
  new Promise((resolve) => {
    const child = spawn(program, args, { stdio: 'ignore', detached: true });
    child.once('error', (error) => resolve(error.message));
    child.once('exit', (code) => resolve(code ? `${program} ended with code ${code}` : ''));
    child.unref();
    setTimeout(() => resolve(''), OPENED_AFTER_MS).unref();
  });

const opener = (target: string): Promise<string> => {
  if (process.platform === 'darwin') return run('open', [target]);
  if (process.platform === 'win32') return run('explorer.exe', [target]);
  return run('xdg-open', [target]);
};

const reveal = async (path: string): Promise<string> => {
  if (process.platform === 'darwin') return run('open', ['-R', path]);
  if (process.platform === 'win32') return run('explorer.exe', [`/select,${path}`]);
  // A comma would begin another file.
  const address = pathToFileURL(path).href.replaceAll(',', '%2C');
  const failure = await run('dbus-send', [
    '--session',
    '--dest=org.freedesktop.FileManager1',
    '--type=method_call',
    '/org/freedesktop/FileManager1',
    'org.freedesktop.FileManager1.ShowItems',
    `array:string:${address}`,
    'string:',
  ]);
  return failure && opener(dirname(path));
};

export const createDesktop = (): Desktop => ({
  openAddress: async (url) => {
    const failure = await opener(url);
    if (failure) throw new Error(failure);
  },
  openPath: async (path) => {
    const exists = await stat(path).then(
      () => true,
      () => false,
    );
    return exists ? opener(path) : 'The file does not exist';
  },
  revealPath: async (path) => {
    await reveal(path);
  },
  quickLook: async (path) => {
    if (process.platform !== 'darwin') return false;
    return (await run('qlmanage', ['-p', path])) === '';
  },
  userPresence: null,
});

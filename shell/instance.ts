import { existsSync, mkdirSync, rmSync, statSync } from 'node:fs';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { join } from 'node:path';

/** At most one running application for a folder; a second start hands over its arguments. */

const NAME = 'instance.sock';

const place = (folder: string): string =>
  process.platform === 'win32'
    ? `\\\\.\\pipe\\${folder.replace(/[^\w]/g, '_')}`
    : // Relative: the system limits a socket's path to about a hundred characters.
      NAME;

const inside = <T>(folder: string, act: () => T): T => {
  const before = process.cwd();
  process.chdir(folder);
  try {
    return act();
  } finally {
    process.chdir(before);
  }
};

const handOver = (folder: string, args: string[]): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = inside(folder, () => connect(place(folder)));
    socket.once('error', () => resolve(false));
    socket.once('connect', () => socket.end(JSON.stringify(args)));
    socket.once('close', (failed) => resolve(!failed));
    socket.resume();
  });

const listen = (folder: string, onConnection: (socket: Socket) => void): Promise<Server | null> =>
  new Promise((resolve, reject) => {
    const server = createServer({ allowHalfOpen: true }, onConnection);
    server.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(null) : reject(error),
    );
    server.once('listening', () => resolve(server));
    inside(folder, () => server.listen(place(folder)));
  });

const identity = (folder: string): number | null => {
  const file = join(folder, NAME);
  return existsSync(file) ? statSync(file).ino : null;
};

/**
 * True: this is the one instance, and later starts' arguments arrive at `onSecond`. False: another
 * runs and has been told.
 */
export const requestSingleInstance = async (
  folder: string,
  args: string[],
  onSecond: (args: string[]) => void,
): Promise<boolean> => {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const receive = (socket: Socket) => {
    let text = '';
    socket.setEncoding('utf8');
    socket.on('data', (chunk: string) => {
      text += chunk;
    });
    socket.on('error', () => {});
    socket.on('end', () => {
      socket.end();
      try {
        onSecond(JSON.parse(text).map(String));
      } catch {
        // Not a start of this application.
      }
    });
  };
  for (let attempt = 0; attempt < 5; attempt++) {
    if (await handOver(folder, args)) return false;
    // Nobody answers: what lies there was left by an instance that was killed.
    if (process.platform !== 'win32') rmSync(join(folder, NAME), { force: true });
    const server = await listen(folder, receive);
    if (!server) continue;
    server.unref();
    const own = identity(folder);
    await new Promise((resolve) => setTimeout(resolve, 30));
    // Two starts may both have cleared the place; the later one holds it. The other's server stays
    // open unused: closing it would remove the place once more.
    if (process.platform === 'win32' || identity(folder) === own) return true;
  }
  throw new Error('Another start of the application is in the way. Try again.');
};

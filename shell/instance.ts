import { createHash } from 'node:crypto';
import { rmSync, statSync } from 'node:fs';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { join } from 'node:path';

/** At most one running application for a folder; a second start hands over its arguments. */

const NAME = 'instance.sock';

/** Pipes belong to the whole computer, and letters of any script may tell its users' folders apart. */
export const pipeFor = (folder: string): string =>
  `\\\\.\\pipe\\${createHash('sha256').update(folder.toLowerCase()).digest('hex')}`;

const place = (folder: string): string =>
  // Relative: the system limits a socket's path to about a hundred characters.
  process.platform === 'win32' ? pipeFor(folder) : NAME;

const inside = <T>(folder: string, act: () => T): T => {
  const before = process.cwd();
  process.chdir(folder);
  try {
    return act();
  } finally {
    process.chdir(before);
  }
};

const ANSWER_MS = 20_000;

/** True once another instance took the arguments; one that is ending just goes, which is waited for. */
const handOver = (folder: string, args: string[]): Promise<boolean> =>
  new Promise((resolve, reject) => {
    const socket = inside(folder, () => connect(place(folder)));
    let taken = false;
    socket.setTimeout(ANSWER_MS, () => {
      socket.destroy();
      reject(new Error('It already runs but does not answer. End it and start again.'));
    });
    socket.once('connect', () => socket.end(JSON.stringify(args)));
    socket.once('data', () => {
      taken = true;
    });
    socket.on('error', () => {});
    socket.once('close', () => resolve(taken));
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

const identity = (folder: string): string | null => {
  const facts = statSync(join(folder, NAME), { throwIfNoEntry: false });
  return facts ? `${facts.ino} ${facts.ctimeMs}` : null;
};

/**
 * True: this is the one instance, and later starts' arguments arrive at `onSecond`, which answers
 * false when this one is about to end. False: another runs and has been told.
 */
export const requestSingleInstance = async (
  folder: string,
  args: string[],
  onSecond: (args: string[]) => boolean,
): Promise<boolean> => {
  const receive = (socket: Socket) => {
    let text = '';
    socket.unref();
    socket.setEncoding('utf8');
    socket.on('data', (chunk: string) => {
      text += chunk;
    });
    socket.on('error', () => {});
    socket.on('end', () => {
      try {
        if (onSecond(JSON.parse(text).map(String))) socket.end('taken');
      } catch {
        // Not a start of this application.
        socket.destroy();
      }
    });
  };
  for (let attempt = 0; attempt < 5; attempt++) {
    const found = identity(folder);
    if (await handOver(folder, args)) return false;
    // Nobody answers: what lies there was left by an instance that was killed.
    if (found && identity(folder) === found) rmSync(join(folder, NAME), { force: true });
    const server = await listen(folder, receive);
    if (!server) continue;
    server.unref();
    const own = identity(folder);
    await new Promise((resolve) => setTimeout(resolve, found ? 30 : 5));
    // Two starts may both have cleared the place; the later one holds it. (Where nothing lay, only a
    // start in the very act of clearing could come between.) The other's server stays
    // open unused: closing it would remove the place once more.
    if (process.platform === 'win32' || identity(folder) === own) {
      process.once('exit', () => {
        if (identity(folder) === own) rmSync(join(folder, NAME), { force: true });
      });
      return true;
    }
  }
  throw new Error('Another start of the application is in the way. Try again.');
};

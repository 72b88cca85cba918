import { readFileSync } from 'node:fs';
import type { Socket } from 'node:net';

/** Linux tells whose every connection is; a client may have made it either way. */
const TABLES = ['/proc/net/tcp', '/proc/net/tcp6'];

const place = (port = 0): string => `0100007F:${port.toString(16).toUpperCase().padStart(4, '0')}`;

/** The user at the other end of a connection within this machine, where the system tells. */
export const userOf = ({ remotePort, localPort }: Pick<Socket, 'remotePort' | 'localPort'>) => {
  const ends = new RegExp(`${place(remotePort)} \\S*${place(localPort)} (?:\\S+ +){4}(\\d+)`);
  for (const table of TABLES) {
    try {
      const user = ends.exec(readFileSync(table, 'utf8'))?.[1];
      if (user !== undefined) return Number(user);
    } catch {
      // Another system.
    }
  }
  return undefined;
};

/**
 * Whoever reaches this service is believed to be who they say, so only its own user may. (As root it
 * serves the browser of whoever called for it.)
 */
export const mayCall = (socket: Socket, own = process.getuid?.() ?? 0): boolean => {
  if (own === 0) return true;
  const user = userOf(socket);
  return user === undefined || user === own || user === 0;
};

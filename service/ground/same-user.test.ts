/*
 * Opens a real connection within the machine and checks whose it is found to be, over plain and
 * IPv6-mapped addresses.
 */
import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { expect, test } from 'vitest';
import { mayCall, userOf } from './same-user.ts';

test.runIf(process.platform === 'linux').each(['127.0.0.1', '::ffff:127.0.0.1'])(
  'a connection to %s is known for its user’s, and no other user may call',
  async (address) => {
    const server = createServer().listen(0, '127.0.0.1');
    await once(server, 'listening');
    const client = connect((server.address() as AddressInfo).port, address);
    const [socket] = (await once(server, 'connection')) as [Socket];
    const own = process.getuid?.() ?? -1;
    expect(userOf(socket)).toBe(own);
    expect(mayCall(socket)).toBe(true);
    // Skipped for root: mayCall admits user 0 whatever `own` is, so no refusal could be seen.
    if (own !== 0) expect(mayCall(socket, own + 1)).toBe(false);
    client.destroy();
    server.close();
  },
);

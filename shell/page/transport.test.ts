import { expect, test, vi } from 'vitest';

const socket = { send: vi.fn(), onopen: () => {}, onclose: () => {} };

vi.stubGlobal('addEventListener', () => {});
vi.stubGlobal('window', {
  crypto,
  fetch,
  WebSocket: function WebSocket() {
    return socket;
  },
});

/**
 * Imported after the stubs, since the module takes its classes from `window` while it loads.
 */
const { connectTransport } = await import('./transport.ts');

test('what is asked for once the application has ended fails, as what waited for it does', async () => {
  const { request } = connectTransport({ address: 'http://here', key: 'k', inspectable: false });
  socket.onopen();
  const waiting = request('statFile', ['/film.mp4']);
  socket.onclose();
  const late = request('statFile', ['/film.mp4']);
  // Lets a request that never settles fail the test after 100 ms.
  const unanswered = new Promise((resolve) => setTimeout(resolve, 100, 'no answer'));
  const ended = { message: 'The application has ended' };
  await expect(waiting).rejects.toMatchObject(ended);
  await expect(Promise.race([late, unanswered])).rejects.toMatchObject(ended);
});

import { decode, decodeFrame } from '../wire.ts';

/**
 * A browser refuses the blocking requests of a page that is being left, and with them its last
 * saves. A worker may still make them, while the page waits for the reply in memory they share.
 */

interface Call {
  address: string;
  body: string;
  shared: SharedArrayBuffer;
}

const LARGEST_REPLY = 32 * 1024 * 1024;

/** A page that is left must go at last; a busy machine takes seconds for its last words. */
const LONGEST_WAIT_MS = 15_000;

/** The worker's whole program: what stands outside this function is not there. */
const work = (): void => {
  self.onmessage = ({ data: { address, body, shared } }: MessageEvent<Call>) => {
    const [state, reply] = [new Int32Array(shared, 0, 2), new Uint8Array(shared, 8)];
    try {
      const call = new XMLHttpRequest();
      call.open('POST', address, false);
      call.responseType = 'arraybuffer';
      call.send(body);
      if (call.status !== 200) throw new Error();
      reply.set(new Uint8Array(call.response));
      Atomics.store(state, 1, call.response.byteLength);
      Atomics.store(state, 0, call.getResponseHeader('Content-Type')?.includes('json') ? 1 : 2);
    } catch {
      Atomics.store(state, 0, 3);
    }
  };
  self.postMessage('ready');
};

const { SharedArrayBuffer: SharedMemory, Worker } = window;

/** Answers the reply's content, or null when none can be had. */
export const prepareLastCalls = (): ((address: string, body: string) => unknown) => {
  let worker: Worker | null = null;
  addEventListener('load', () => {
    if (!SharedMemory) return;
    const started = new Worker(URL.createObjectURL(new Blob([`(${work})()`])));
    // Before it runs it needs the page's thread, which waits during a call: nobody would go on.
    started.onmessage = () => {
      worker = started;
    };
  });
  return (address, body) => {
    if (!worker) return null;
    const shared = new SharedMemory(8 + LARGEST_REPLY);
    const state = new Int32Array(shared, 0, 2);
    worker.postMessage({ address, body, shared } satisfies Call);
    const latest = performance.now() + LONGEST_WAIT_MS;
    let outcome = 0;
    while (outcome === 0 && performance.now() < latest) outcome = Atomics.load(state, 0);
    if (outcome === 0 || outcome === 3) return null;
    const reply = new Uint8Array(shared, 8, Atomics.load(state, 1)).slice();
    return outcome === 1 ? decode(new TextDecoder().decode(reply)) : decodeFrame(reply);
  };
};

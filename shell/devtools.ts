/*
 * Sends commands to the browser and hands its messages to whoever waits for them. An outgoing call
 * gets a number and a waiting entry, and the answer with that number settles its promise; messages
 * without a number are events and go to the listeners of their session and method. Sessions share
 * the one pipe, the counter and the maps. Once the pipe closes, open calls are rejected and later
 * ones fail at once.
 */
import type { Readable, Writable } from 'node:stream';

/** The browser's control protocol over a pipe: JSON messages that end with a zero byte. */

export type Params = Record<string, unknown>;

export interface DevtoolsSession {
  /** Answers of the protocol are records whose fields its documentation names. */
  send<T = Params>(method: string, params?: Params): Promise<T>;
  on(method: string, listener: (params: Params) => void): void;
}

export interface Devtools extends DevtoolsSession {
  session(sessionId: string): DevtoolsSession;
  onClosed(listener: () => void): void;
}

interface Incoming {
  id?: number;
  method?: string;
  params?: Params;
  result?: unknown;
  error?: { message: string };
  sessionId?: string;
}

export const connectDevtools = (input: Writable, output: Readable): Devtools => {
  let lastId = 0;
  let closed = false;
  const waiting = new Map<
    number,
    { resolve: (value: never) => void; reject: (error: Error) => void }
  >();
  const listeners = new Map<string, Set<(params: Params) => void>>();
  const closeListeners = new Set<() => void>();
  // Events outside a session get an empty first part, so " Target.attached" and "s1
  // Target.attached" are different keys.
  const keyOf = (sessionId: string | undefined, method: string) => `${sessionId ?? ''} ${method}`;

  const send = <T>(method: string, params: Params = {}, sessionId?: string): Promise<T> => {
    if (closed) return Promise.reject(new Error('The browser has ended'));
    const id = ++lastId;
    return new Promise<T>((resolve, reject) => {
      waiting.set(id, { resolve, reject });
      // JSON leaves out an undefined sessionId, so a call without a session carries no such field.
      input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  };

  const receive = (message: Incoming) => {
    if (message.id !== undefined) {
      const call = waiting.get(message.id);
      waiting.delete(message.id);
      if (message.error) call?.reject(new Error(message.error.message));
      else call?.resolve(message.result as never);
      return;
    }
    const heard = listeners.get(keyOf(message.sessionId, message.method ?? ''));
    for (const listener of heard ?? []) listener(message.params ?? {});
  };

  let rest: Buffer[] = [];
  output.on('data', (chunk: Buffer) => {
    let start = 0;
    // One chunk may hold several messages or a part of one: from `{"id":1}\0{"me` the first is
    // delivered and `{"me` waits in rest. Decoding happens only after joining, so a character
    // split between two chunks stays whole.
    for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
      rest.push(chunk.subarray(start, end));
      receive(JSON.parse(Buffer.concat(rest).toString('utf8')));
      rest = [];
      start = end + 1;
    }
    if (start < chunk.length) rest.push(chunk.subarray(start));
  });

  const close = () => {
    // An error and the close after it may both arrive; the listeners must run only once.
    if (closed) return;
    closed = true;
    for (const call of waiting.values()) call.reject(new Error('The browser has ended'));
    waiting.clear();
    for (const listener of closeListeners) listener();
  };
  output.on('close', close);
  output.on('error', close);
  input.on('error', close);

  const on = (sessionId: string | undefined, method: string, listener: (p: Params) => void) => {
    const key = keyOf(sessionId, method);
    if (!listeners.has(key)) listeners.set(key, new Set());
    listeners.get(key)?.add(listener);
  };

  return {
    send: (method, params) => send(method, params),
    on: (method, listener) => on(undefined, method, listener),
    session: (sessionId) => ({
      send: (method, params) => send(method, params, sessionId),
      on: (method, listener) => on(sessionId, method, listener),
    }),
    onClosed: (listener) => {
      // A listener that comes too late is called at once, or it would wait forever.
      if (closed) listener();
      else closeListeners.add(listener);
    },
  };
};

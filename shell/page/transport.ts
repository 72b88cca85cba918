import { createTextJoiner, cutText, decode, decodeFrame, encode, frameHead } from '../wire.ts';
import { prepareLastCalls } from './last-calls.ts';

/** The page's end of the messages, started by the shell before the page's own code. */

export interface PageParameters {
  /** The shell's server, as the page reaches it. */
  address: string;
  /** Proves which window the messages come from. */
  key: string;
  /** The browser's shortcuts and menus stay, its tools for developers among them. */
  inspectable: boolean;
}

export interface Transport {
  request(channel: string, args: unknown[]): Promise<unknown>;
  message(channel: string, args: unknown[]): void;
  sync(channel: string, args: unknown[]): unknown;
  on(event: string, listener: (payload: unknown) => void): () => void;
}

/** `ok` null: the reply is large and waits to be fetched. */
type Reply = [id: number, ok: boolean | null, value: unknown];
type Event = [id: 0, event: string, payload: unknown];
/** So many bytes come next, in pieces; together they are a message. */
type Announcement = [id: 0, event: null, length: number];
type Message = Reply | Event | Announcement;

// Taken before the page's code runs, so that nothing of it can stand in between.
const { WebSocket, XMLHttpRequest, crypto } = window;
const fetch = window.fetch.bind(window);

const ENDED = 'The application has ended';

const framesOf = ({ text, parts }: ReturnType<typeof encode>): (string | Blob)[] =>
  parts.length === 0 ? cutText(text) : [new Blob([frameHead(text), ...parts] as BlobPart[])];

/** Puts together what comes in pieces. */
const createGathering = () => {
  let whole = new Uint8Array();
  let filled = 0;
  return {
    expect: (length: number) => {
      whole = new Uint8Array(length);
      filled = 0;
    },
    /** The bytes, once the last piece is there. */
    add: (piece: ArrayBuffer): Uint8Array | null => {
      whole.set(new Uint8Array(piece), filled);
      filled += piece.byteLength;
      return filled === whole.length ? whole : null;
    },
  };
};

export const connectTransport = ({ address, key }: PageParameters): Transport => {
  const page = crypto.randomUUID();
  const query = `key=${key}&page=${page}`;
  const socket = new WebSocket(`${address.replace(/^http/, 'ws')}/_shell/messages?${query}`);
  socket.binaryType = 'arraybuffer';

  const lastCall = prepareLastCalls();
  let hasEnded = false;
  let lastId = 0;
  let unsent: (string | Blob)[] | null = [];
  const waiting = new Map<
    number,
    { resolve: (value: unknown) => void; reject: (error: Error) => void }
  >();
  const listeners = new Map<string, Set<(payload: unknown) => void>>();

  const send = (content: unknown) => {
    for (const frame of framesOf(encode(content))) {
      if (unsent) unsent.push(frame);
      else socket.send(frame);
    }
  };

  socket.onopen = () => {
    for (const frame of unsent ?? []) socket.send(frame);
    unsent = null;
  };

  const gathering = createGathering();
  const joinText = createTextJoiner();

  socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => {
    if (typeof data === 'string') {
      const text = joinText(data);
      if (text !== null) take(decode(text) as Message);
    } else {
      const frame = gathering.add(data);
      if (frame) take(decodeFrame(frame) as Message);
    }
  };

  const take = (content: Message) => {
    const [id, second, value] = content;
    if (id === 0 && second === null) {
      gathering.expect(value as number);
      return;
    }
    if (id === 0) {
      for (const listener of [...(listeners.get(second as string) ?? [])]) listener(value);
      return;
    }
    if (second === null) {
      fetchReply(id).then(settle, (error) => settle([id, false, error.message]));
      return;
    }
    settle(content as Reply);
  };

  const fetchReply = async (id: number): Promise<Reply> => {
    const reply = await fetch(`${address}/_shell/reply?${query}&id=${id}`);
    if (!reply.ok) throw new Error('The reply was lost');
    return decodeFrame(new Uint8Array(await reply.arrayBuffer())) as Reply;
  };

  const settle = ([id, ok, value]: Reply) => {
    const call = waiting.get(id);
    waiting.delete(id);
    if (ok) call?.resolve(value);
    else call?.reject(new Error(String(value)));
  };

  socket.onclose = () => {
    hasEnded = true;
    for (const call of waiting.values()) call.reject(new Error(ENDED));
    waiting.clear();
  };

  return {
    request: (channel, args) =>
      new Promise((resolve, reject) => {
        if (hasEnded) throw new Error(ENDED);
        const id = ++lastId;
        waiting.set(id, { resolve, reject });
        send([id, channel, args]);
      }),
    message: (channel, args) => send([0, channel, args]),
    sync: (channel, args) => {
      const target = `${address}/_shell/sync?${query}`;
      const { text } = encode([channel, args]);
      const reply = askSync(target, text) ?? lastCall(target, text);
      if (!reply) throw new Error(ENDED);
      const [ok, value] = reply as [boolean, unknown];
      if (!ok) throw new Error(String(value));
      return value;
    },
    on: (event, listener) => {
      const own = (payload: unknown) => listener(payload);
      if (!listeners.has(event)) listeners.set(event, new Set());
      listeners.get(event)?.add(own);
      return () => listeners.get(event)?.delete(own);
    },
  };
};

/**
 * Null when the request failed. A blocking call can only bring text: bytes travel as one character
 * each, and say so.
 */
const askSync = (target: string, body: string): unknown => {
  const call = new XMLHttpRequest();
  call.open('POST', target, false);
  try {
    call.send(body);
  } catch {
    return null;
  }
  if (call.status !== 200) return null;
  if (!call.getResponseHeader('Content-Type')?.includes('x-user-defined'))
    return decode(call.responseText);
  const text = call.responseText;
  const bytes = new Uint8Array(text.length);
  for (let index = 0; index < text.length; index++) bytes[index] = text.charCodeAt(index);
  return decodeFrame(bytes);
};

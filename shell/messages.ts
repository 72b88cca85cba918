/*
 * Takes calls from pages over a WebSocket or a blocking request, runs the handler of their channel
 * and returns its result. `admit` gives each window's owner a random key, by which later requests
 * find that owner. The first request under a new page name makes that page the current one and
 * ends its predecessor. Results and events travel on the socket, except that very large results
 * are held until the page fetches them by the id of the call.
 */
import { randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { WebSocket } from 'ws';
import type { Caller, Page } from './types.ts';
import { createTextJoiner, cutText, decode, decodeFrame, encode, frameHead } from './wire.ts';

/** Carries calls from the pages to their handlers, and replies and events back. */

export type MessageHandler = (caller: Caller, ...args: unknown[]) => unknown;

export interface PageOwner {
  /** A page of this window began to talk; the one before it is gone. */
  onPage: (page: Page) => void;
  /** Where the window's page is. */
  address: () => Promise<string>;
  handlers: ReadonlyMap<string, MessageHandler>;
}

export interface Messages {
  /** Lets a window's pages in; the key goes into its script. */
  admit: (owner: PageOwner) => { key: string; dismiss: () => void };
  /**
   * True from `admit` until `dismiss`; the name of the page plays no part.
   */
  knows: (url: URL) => boolean;
  connect: (url: URL, socket: WebSocket) => void;
  answerSync: (url: URL, request: IncomingMessage, response: ServerResponse) => Promise<unknown>;
  answerHeld: (url: URL, request: IncomingMessage, response: ServerResponse) => unknown;
}

interface LivePage extends Page {
  name: string;
  socket: WebSocket | null;
  /** Large replies that wait to be fetched, by the id of their call. */
  held: Map<string, Uint8Array[]>;
  end: () => void;
}

/** A page that takes in a few megabytes at once is deaf meanwhile: it gets them in pieces. */
const PIECE_BYTES = 128 * 1024;

const sendFrame = (socket: WebSocket | null, { text, parts }: ReturnType<typeof encode>): void => {
  // 1 is the state of an open socket. In any other state, or without a socket, the message is
  // dropped.
  if (socket?.readyState !== 1) return;
  if (parts.length === 0) {
    for (const piece of cutText(text)) socket.send(piece);
    return;
  }
  const frame = [frameHead(text), ...parts];
  // The length goes ahead so that the page knows when it has all the pieces: 300 KiB arrive as
  // 128, 128 and 44. Nothing here may wait, or another message could get in between them.
  socket.send(encode([0, null, sizeOf(frame)]).text);
  for (const part of frame)
    for (let from = 0; from < part.length; from += PIECE_BYTES)
      socket.send(part.subarray(from, from + PIECE_BYTES));
};

const sizeOf = (parts: Uint8Array[]): number => parts.reduce((sum, part) => sum + part.length, 0);

/**
 * Larger replies are fetched, so that other messages don't wait behind them. The socket is faster
 * and holds the page up far less.
 */
const FETCHED_FROM_BYTES = 32 * 1024 * 1024;

let lastPageId = 0;

const createPage = (name: string): LivePage => {
  const goneListeners = new Set<() => void>();
  const early: unknown[] = [];
  const held = new Map<string, Uint8Array[]>();
  let alive = true;
  let socket: WebSocket | null = null;
  return {
    id: ++lastPageId,
    name,
    held,
    get alive() {
      return alive;
    },
    get socket() {
      return socket;
    },
    // Events sent before the socket was there go out now, in their order, and `splice` empties the
    // queue so that none is sent twice.
    set socket(connected) {
      socket = connected;
      for (const content of early.splice(0)) sendFrame(socket, encode(content));
    },
    send: (event, payload) => {
      if (!alive) return;
      if (socket) sendFrame(socket, encode([0, event, payload]));
      else early.push([0, event, payload]);
    },
    onGone: (listener) => {
      // Whoever registers after the end is called at once and doesn't miss it.
      if (alive) goneListeners.add(listener);
      else listener();
    },
    end: () => {
      // A closing socket, a newer page and `dismiss` can each end the same page; its listeners run
      // only the first time.
      if (!alive) return;
      // Set before the listeners run, so that whatever they still send to this page is ignored.
      alive = false;
      held.clear();
      for (const listener of goneListeners) listener();
    },
  };
};

const reply = (page: LivePage, id: number, value: unknown): void => {
  const frame = encode([id, true, value]);
  // Nothing is held for a page that has ended: its `held` was cleared already, and nobody would
  // fetch the reply.
  if (page.alive && sizeOf(frame.parts) >= FETCHED_FROM_BYTES) {
    page.held.set(String(id), [frameHead(frame.text), ...frame.parts]);
    // Null in the place of true or false tells the page to fetch the reply under this id.
    sendFrame(page.socket, encode([id, null]));
  } else sendFrame(page.socket, frame);
};

const sendBody = (
  response: ServerResponse,
  request: IncomingMessage,
  type: string,
  body: Uint8Array[],
): void => {
  response.writeHead(200, {
    'Content-Type': type,
    'Content-Length': sizeOf(body),
    'Access-Control-Allow-Origin': request.headers.origin ?? '*',
    'Access-Control-Expose-Headers': 'Content-Type',
  });
  for (const part of body) response.write(part);
  response.end();
};

const readBody = async (request: IncomingMessage): Promise<string> => {
  // The chunks are joined before decoding, because a character of several bytes may be split
  // between two of them.
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk);
  return Buffer.concat(chunks).toString('utf8');
};

const errorText = (error: unknown): string =>
  error instanceof Error ? error.message : String(error);

export const createMessages = (): Messages => {
  const owners = new Map<string, PageOwner & { current: LivePage | null; past: Set<string> }>();
  const ownerOf = (url: URL) => owners.get(url.searchParams.get('key') ?? '');

  // Finds the page that a request names, or creates it. While A is current, the first request from
  // B moves A into `past`, ends it and reports B to the owner; a late request from A then gets
  // null.
  const pageOf = (url: URL): LivePage | null => {
    const owner = ownerOf(url);
    const name = url.searchParams.get('page') ?? '';
    // The last words of a page that was left must not bring it back.
    if (!owner || !name || owner.past.has(name)) return null;
    if (owner.current?.name === name) return owner.current;
    if (owner.current) {
      owner.past.add(owner.current.name);
      owner.current.end();
    }
    // A blocking request can create the page before its socket connects; events wait in the page
    // until then.
    owner.current = createPage(name);
    owner.onPage(owner.current);
    return owner.current;
  };

  const call = (url: URL, page: Page, channel: string, args: unknown[]): unknown => {
    const owner = ownerOf(url);
    const handler = owner?.handlers.get(channel);
    // Both ways of calling catch this and send its text to the page as a failed reply.
    if (!owner || !handler) throw new Error(`No handler for "${channel}"`);
    return handler({ page, address: owner.address }, ...args);
  };

  return {
    admit: (owner) => {
      const key = randomBytes(32).toString('base64url');
      // The copy is shallow: `handlers` is still the owner's map, so handlers that are added to it
      // later are found too.
      owners.set(key, { ...owner, current: null, past: new Set() });
      return {
        key,
        dismiss: () => {
          owners.get(key)?.current?.end();
          owners.delete(key);
        },
      };
    },
    knows: (url) => ownerOf(url) !== undefined,
    connect: (url, socket) => {
      const page = pageOf(url);
      if (!page) return socket.terminate();
      page.socket = socket;
      socket.on('close', () => page.end());
      socket.on('error', () => socket.terminate());
      const joinText = createTextJoiner();
      socket.on('message', async (data: Buffer, isBinary) => {
        // Null from the joiner means that more of this text is still to come.
        const text = isBinary ? '' : joinText(data.toString('utf8'));
        if (text === null) return;
        // Stays 0 until the message could be read. A message with id 0 gets no answer, not even
        // when its handler fails.
        let id = 0;
        try {
          const content = isBinary ? decodeFrame(data) : decode(text);
          const [callId, channel, args] = content as [number, string, unknown[]];
          id = callId;
          // Other messages are taken in during this wait, so replies may leave in another order
          // than their calls came; the id matches them up.
          const value = await call(url, page, channel, args);
          if (id !== 0) reply(page, id, value);
        } catch (error) {
          if (id !== 0) sendFrame(socket, encode([id, false, errorText(error)]));
        }
      });
    },
    answerSync: async (url, request, response) => {
      const page = pageOf(url);
      if (!page) return response.writeHead(403).end();
      let answer: [boolean, unknown];
      try {
        const [channel, args] = decode(await readBody(request)) as [string, unknown[]];
        answer = [true, await call(url, page, channel, args)];
      } catch (error) {
        answer = [false, errorText(error)];
      }
      const { text, parts } = encode(answer);
      // The type tells the page which of the two forms it got, plain JSON or a frame with bytes.
      const type = parts.length === 0 ? 'application/json; charset=utf-8' : BYTES_AS_TEXT;
      const body = parts.length === 0 ? [Buffer.from(text)] : [frameHead(text), ...parts];
      sendBody(response, request, type, body);
    },
    answerHeld: (url, request, response) => {
      const owner = ownerOf(url);
      // Unlike `pageOf`, this never creates a page or replaces the current one.
      const page = owner?.current?.name === url.searchParams.get('page') ? owner?.current : null;
      const id = url.searchParams.get('id') ?? '';
      const body = page?.held.get(id);
      if (!body) return response.writeHead(404).end();
      // Each held reply is given out once, which frees its memory; a second request for it gets a
      // 404.
      page?.held.delete(id);
      sendBody(response, request, 'application/octet-stream', body);
    },
  };
};

/**
 * With this charset a browser makes one character of each byte and keeps the byte in the lower
 * eight bits: 0x80 arrives as U+F780, from which the page takes 0x80 again.
 */
const BYTES_AS_TEXT = 'text/plain; charset=x-user-defined';

import { randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { WebSocket } from 'ws';
import type { Caller, Page } from './types.ts';
import { decode, decodeFrame, encode, frameHead } from './wire.ts';

/** Carries calls from the pages to their handlers, and replies and events back. */

export type MessageHandler = (caller: Caller, ...args: unknown[]) => unknown;

export interface PageOwner {
  /** A page of this window began to talk; the one before it is gone. */
  onPage: (page: Page) => void;
  handlers: ReadonlyMap<string, MessageHandler>;
}

export interface Messages {
  /** Lets a window's pages in; the key goes into its script. */
  admit: (owner: PageOwner) => { key: string; dismiss: () => void };
  knows: (url: URL) => boolean;
  connect: (url: URL, socket: WebSocket) => void;
  answerSync: (url: URL, request: IncomingMessage, response: ServerResponse) => Promise<unknown>;
}

interface LivePage extends Page {
  name: string;
  socket: WebSocket | null;
  end: () => void;
}

const sendFrame = (socket: WebSocket | null, content: unknown): void => {
  if (socket?.readyState !== 1) return;
  const { text, parts } = encode(content);
  if (parts.length === 0) {
    socket.send(text);
    return;
  }
  socket.send(frameHead(text), { binary: true, fin: false });
  parts.forEach((part, index) => {
    socket.send(part, { binary: true, fin: index === parts.length - 1 });
  });
};

let lastPageId = 0;

const createPage = (name: string): LivePage => {
  const goneListeners = new Set<() => void>();
  const early: unknown[] = [];
  let alive = true;
  let socket: WebSocket | null = null;
  return {
    id: ++lastPageId,
    name,
    get alive() {
      return alive;
    },
    get socket() {
      return socket;
    },
    set socket(connected) {
      socket = connected;
      for (const content of early.splice(0)) sendFrame(socket, content);
    },
    send: (event, payload) => {
      if (!alive) return;
      if (socket) sendFrame(socket, [0, event, payload]);
      else early.push([0, event, payload]);
    },
    onGone: (listener) => {
      if (alive) goneListeners.add(listener);
      else listener();
    },
    end: () => {
      if (!alive) return;
      alive = false;
      for (const listener of goneListeners) listener();
    },
  };
};

const readBody = async (request: IncomingMessage): Promise<string> => {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk);
  return Buffer.concat(chunks).toString('utf8');
};

const errorText = (error: unknown): string =>
  error instanceof Error ? error.message : String(error);

export const createMessages = (): Messages => {
  const owners = new Map<string, PageOwner & { current: LivePage | null }>();
  const ownerOf = (url: URL) => owners.get(url.searchParams.get('key') ?? '');

  const pageOf = (url: URL): LivePage | null => {
    const owner = ownerOf(url);
    const name = url.searchParams.get('page') ?? '';
    if (!owner || !name) return null;
    if (owner.current?.name === name) return owner.current;
    owner.current?.end();
    owner.current = createPage(name);
    owner.onPage(owner.current);
    return owner.current;
  };

  const call = (url: URL, page: Page, channel: string, args: unknown[]): unknown => {
    const handler = ownerOf(url)?.handlers.get(channel);
    if (!handler) throw new Error(`No handler for "${channel}"`);
    const address = url.searchParams.get('address') ?? '';
    return handler({ page, address, isTopFrame: true }, ...args);
  };

  return {
    admit: (owner) => {
      const key = randomBytes(32).toString('base64url');
      owners.set(key, { ...owner, current: null });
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
      socket.on('message', async (data: Buffer, isBinary) => {
        const content = isBinary ? decodeFrame(data) : decode(data.toString('utf8'));
        const [id, channel, args] = content as [number, string, unknown[]];
        try {
          const value = await call(url, page, channel, args);
          if (id !== 0) sendFrame(socket, [id, true, value]);
        } catch (error) {
          if (id !== 0) sendFrame(socket, [id, false, errorText(error)]);
        }
      });
    },
    answerSync: async (url, request, response) => {
      const page = pageOf(url);
      if (!page) return response.writeHead(403).end();
      const [channel, args] = decode(await readBody(request)) as [string, unknown[]];
      let reply: [boolean, unknown];
      try {
        reply = [true, await call(url, page, channel, args)];
      } catch (error) {
        reply = [false, errorText(error)];
      }
      const { text, parts } = encode(reply);
      const type = parts.length === 0 ? 'application/json; charset=utf-8' : BYTES_AS_TEXT;
      const body = parts.length === 0 ? [Buffer.from(text)] : [frameHead(text), ...parts];
      response.writeHead(200, {
        'Content-Type': type,
        'Content-Length': body.reduce((sum, part) => sum + part.length, 0),
        'Access-Control-Allow-Origin': request.headers.origin ?? '*',
        'Access-Control-Expose-Headers': 'Content-Type',
      });
      for (const part of body) response.write(part);
      response.end();
    },
  };
};

const BYTES_AS_TEXT = 'text/plain; charset=x-user-defined';

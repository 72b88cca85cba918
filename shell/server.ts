import { randomBytes, timingSafeEqual } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname, join, normalize, sep } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { WebSocketServer } from 'ws';
import type { Messages } from './messages.ts';

/**
 * The loopback server behind the windows: the pages, the files of the media scheme and the messages
 * between pages and back-end. It answers only requests that name its host and prove that they come
 * from a window of this run.
 */

export interface SchemeRequest {
  url: string;
  method: string;
  headers: Record<string, string | undefined>;
  /**
   * Aborted when the response closes, so a handler can stop reading for a browser that has gone.
   */
  signal: AbortSignal;
}

export interface SchemeResponse {
  status: number;
  headers?: Record<string, string>;
  body?: Readable | string;
}

export type SchemeHandler = (request: SchemeRequest) => Promise<SchemeResponse>;

export interface ServerOptions {
  /**
   * Given without a port, because isOurHost strips the port from the Host header before comparing.
   */
  host: string;
  /** The folder of the pages; nothing outside it is served. */
  pages: string;
  messages: Messages;
  media: SchemeHandler;
}

export interface Server {
  port: number;
  /** The cookie that lets a window of this run fetch the pages' files. */
  cookie: { name: string; value: string };
  /** Where a request of the media scheme is sent on to. */
  mediaAddress: (url: string) => string;
  close: () => void;
}

/**
 * Looked up by the extension exactly as written; an extension not listed is sent as
 * application/octet-stream.
 */
const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.avif': 'image/avif',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};

const COOKIE = 'shell-run';

export const EMPTY_PAGE = '/_shell/empty';
/** Empty as well; it hands itself over to the page for which it was opened. */
export const POPUP_PAGE = '/_shell/popup';
const HAND_OVER = `<script>
  onload = () => opener.parent.dispatchEvent(new CustomEvent('shell-popup', { detail: window }))
</script>`;

/**
 * Texts of different lengths are turned down at once; otherwise the time taken does not tell where
 * they first differ.
 */
const same = (one: string, other: string): boolean =>
  one.length === other.length && timingSafeEqual(Buffer.from(one), Buffer.from(other));

export const startServer = async (options: ServerOptions): Promise<Server> => {
  const { host, messages } = options;
  // In base64url, 32 bytes become 43 characters that need no escaping in a cookie or a path. Media
  // addresses from an earlier run stop working.
  const secret = randomBytes(32).toString('base64url');

  const refuse = (response: ServerResponse, status: number, text: string) =>
    response.writeHead(status, { 'Content-Type': 'text/plain' }).end(text);

  const hasCookie = (request: IncomingMessage): boolean =>
    (request.headers.cookie ?? '')
      .split('; ')
      .some((cookie) => same(cookie, `${COOKIE}=${secret}`));

  // Names below the host pass too, since mediaAddress puts a label in front of it. With the host
  // "shell", "m1x.shell:4100" loses its port and passes, while "myshell" fails for want of the
  // dot.
  const isOurHost = (request: IncomingMessage): boolean => {
    const name = (request.headers.host ?? '').replace(/:\d+$/, '');
    return name === host || name.endsWith(`.${host}`);
  };

  const servePage = async (path: string, response: ServerResponse) => {
    // Decoded before it is normalized, so that encoded dots are resolved before the folder check
    // below. A malformed escape throws and ends as a 500.
    const name = normalize(decodeURIComponent(path === '/' ? '/index.html' : path));
    const file = join(options.pages, name);
    // The separator keeps a neighbour such as "pages-old" from matching "pages". The folder must
    // therefore be given in normalized form without a trailing separator.
    const facts = file.startsWith(options.pages + sep) ? await stat(file).catch(() => null) : null;
    if (!facts?.isFile()) return refuse(response, 404, 'Not found');
    response.writeHead(200, {
      'Content-Type': TYPES[extname(file)] ?? 'application/octet-stream',
      'Content-Length': facts.size,
      // Names under assets carry a hash of their content.
      'Cache-Control': name.startsWith(`${sep}assets${sep}`)
        ? 'max-age=31536000, immutable'
        : 'no-cache',
    });
    await pipeline(createReadStream(file), response);
  };

  const serveMedia = async (url: string, request: IncomingMessage, response: ServerResponse) => {
    const aborted = new AbortController();
    response.on('close', () => aborted.abort());
    const { status, headers, body } = await options.media({
      url,
      method: request.method ?? 'GET',
      headers: request.headers as Record<string, string | undefined>,
      signal: aborted.signal,
    });
    // The origin header comes last so that it wins over the handler's own. Media lies on other
    // hosts than the page, which makes its requests cross-origin.
    response.writeHead(status, { ...headers, 'Access-Control-Allow-Origin': '*' });
    if (!body || typeof body === 'string') response.end(body);
    else await pipeline(body, response);
  };

  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    const url = new URL(request.url ?? '/', `http://${host}`);
    if (!isOurHost(request)) return refuse(response, 403, 'Forbidden');
    if (url.pathname === EMPTY_PAGE || url.pathname === POPUP_PAGE) {
      // Only a full six-digit colour gets into the markup; anything else, such as "red", becomes
      // black.
      const color = /^#[0-9a-f]{6}$/i.exec(url.searchParams.get('color') ?? '')?.[0] ?? '#000000';
      const page = `<!doctype html><html style="background:${color}"><title>\u200b</title><link rel="icon" href="data:,">${url.pathname === POPUP_PAGE ? HAND_OVER : ''}</html>`;
      return response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' }).end(page);
    }
    if (url.pathname === '/_shell/sync') return messages.answerSync(url, request, response);
    if (url.pathname === '/_shell/reply') return messages.answerHeld(url, request, response);
    const [, area, key, ...rest] = url.pathname.split('/');
    if (area === '_media' && same(key ?? '', secret))
      return serveMedia(`media://localhost/${rest.join('/')}${url.search}`, request, response);
    // From here on the cookie is required; the routes above must stay before this check because
    // they do not rely on it.
    if (!hasCookie(request)) return refuse(response, 403, 'Forbidden');
    return servePage(url.pathname, response);
  };

  const server = createServer((request, response) => {
    answer(request, response).catch(() => {
      // Once the headers are out the status cannot change, so cutting the connection is the way
      // left to show the failure.
      if (response.headersSent) response.destroy();
      else refuse(response, 500, 'Failed');
    });
  });

  const sockets = new WebSocketServer({
    noServer: true,
    perMessageDeflate: false,
    maxPayload: 1024 ** 3,
  });
  server.on('upgrade', (request, socket, head) => {
    const address = `http://${host}${request.url}`;
    // The host is checked again because upgrades bypass answer. An address that cannot be parsed
    // becomes null here, as an exception in this listener would not be caught.
    const url = isOurHost(request) && URL.canParse(address) ? new URL(address) : null;
    if (url?.pathname !== '/_shell/messages' || !messages.knows(url)) return socket.destroy();
    sockets.handleUpgrade(request, socket, head, (page) => messages.connect(url, page));
  });

  // The port is known only once the server listens, so startServer waits for that or rejects with
  // the error.
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(0, '127.0.0.1', resolve);
  });

  return {
    port: (server.address() as AddressInfo).port,
    cookie: { name: COOKIE, value: secret },
    mediaAddress: (url) => {
      const { pathname, search } = new URL(url);
      // A host of its own for each file: a browser opens only a few connections to one host, and
      // paused films would hold them all.
      return `http://${hostLabel(pathname)}.${host}/_media/${secret}${pathname}${search}`;
    },
    close: () => {
      // Upgraded sockets are no longer among the connections that closeAllConnections ends, so
      // they are terminated separately.
      for (const socket of sockets.clients) socket.terminate();
      server.closeAllConnections();
      server.close();
    },
  };
};

/**
 * Turns a path into a short, repeatable host label: "ab" gives 97 * 31 + 98 = 3105, which is
 * "m2e9" in base 36. Paths with the same hash merely share a host, as the full path still names
 * the file.
 */
const hostLabel = (text: string): string => {
  let hash = 0;
  for (let index = 0; index < text.length; index++)
    hash = (Math.imul(hash, 31) + text.charCodeAt(index)) | 0;
  // The unsigned shift keeps a negative hash from putting a minus sign into the label.
  return `m${(hash >>> 0).toString(36)}`;
};

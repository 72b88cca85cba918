import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Fields } from './fields.ts';
import { Refusal, refusalFor, refuse } from './refusal.ts';

export type Call = {
  params: Record<string, string>;
  query: URLSearchParams;
  /** Parsed JSON or form fields; null when nothing was sent. */
  body: unknown;
  /** The signed-in account's id; empty on an open route. */
  account: string;
};

export type Page = { html: string };

type RouteBase = {
  method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  /** Segments beginning with ":" take whatever stands there. */
  path: string;
  /** Answers without a token. */
  open?: true;
};

export type Route = RouteBase &
  (
    | {
        /** What it returns is sent as JSON, a buffer as JSON that is written already. */
        answer(call: Call): unknown;
      }
    | {
        /** Reads and answers the request itself: files are never held in memory. */
        stream(request: IncomingMessage, response: ServerResponse, params: Call['params']): unknown;
      }
  );

/** What a test asked to happen in place of the real answer. */
export type Interruption = { status: number; detail: string; drop: boolean };

export type RouterOptions = {
  routes: Route[];
  /** The account a token belongs to, if it is still good. */
  accountOf(token: string): string | undefined;
  interrupt(method: string, path: string): Promise<Interruption | undefined>;
};

/** A hundred contact sheets, written as text. */
const MOST_BODY_BYTES = 128 * 1024 * 1024;
// A web site may point a name of its own at this machine, and would then read what is here.
const OWN_NAME = /^(localhost|127\.0\.0\.1)(:\d+)?$/i;
const PAGE_ORIGINS = new Set(['http://tovix.localhost', 'http://localhost:5173']);

const allowPages = (request: IncomingMessage, response: ServerResponse): void => {
  response.setHeader('Vary', 'Origin');
  const { origin } = request.headers;
  if (!origin || !PAGE_ORIGINS.has(origin)) return;
  response.setHeader('Access-Control-Allow-Origin', origin);
  response.setHeader('Access-Control-Expose-Headers', 'Content-Length, Content-Range');
  if (request.method !== 'OPTIONS') return;
  response.setHeader('Access-Control-Allow-Methods', 'GET, HEAD, POST, PUT, PATCH, DELETE');
  response.setHeader(
    'Access-Control-Allow-Headers',
    request.headers['access-control-request-headers'] ?? 'Content-Type, Authorization',
  );
  response.setHeader('Access-Control-Max-Age', '600');
};

const decoded = (segment: string): string => {
  try {
    return decodeURIComponent(segment);
  } catch {
    return refuse(400, 'This address is not readable.');
  }
};

const matchPath = (pattern: string, path: string): Record<string, string> | undefined => {
  const wanted = pattern.split('/');
  const given = path.split('/');
  if (wanted.length !== given.length) return undefined;
  const params: Record<string, string> = {};
  for (const [index, segment] of wanted.entries()) {
    const value = given[index] ?? '';
    if (segment.startsWith(':') && value !== '') params[segment.slice(1)] = decoded(value);
    else if (segment !== value) return undefined;
  }
  return params;
};

const readBody = async (request: IncomingMessage): Promise<unknown> => {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request) {
    size += chunk.length;
    // Read on to the end: a client that is still sending would not see an early answer.
    if (size <= MOST_BODY_BYTES) chunks.push(chunk);
  }
  if (size > MOST_BODY_BYTES) refuse(413, 'This is too much for one call.');
  const text = Buffer.concat(chunks).toString('utf8');
  if (text === '') return null;
  if (request.headers['content-type']?.startsWith('application/x-www-form-urlencoded'))
    return Object.fromEntries(new URLSearchParams(text)) satisfies Fields;
  try {
    return JSON.parse(text);
  } catch {
    return refuse(400, 'The body is not readable as JSON.');
  }
};

const send = (response: ServerResponse, status: number, value: unknown): void => {
  const page = typeof value === 'object' && value !== null && 'html' in value;
  const text = () => (page ? (value as Page).html : (JSON.stringify(value) ?? ''));
  const body = Buffer.isBuffer(value) ? value : Buffer.from(text());
  response.writeHead(status, {
    'Content-Type': page ? 'text/html; charset=utf-8' : 'application/json',
    'Content-Length': body.length,
    'Cache-Control': 'no-store',
  });
  response.end(body);
};

const tokenOf = (request: IncomingMessage): string =>
  /^Bearer (\S+)$/i.exec(request.headers.authorization ?? '')?.[1] ?? '';

export const createRouter = ({ routes, accountOf, interrupt }: RouterOptions) => {
  const answer = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    if (!OWN_NAME.test(request.headers.host ?? ''))
      refuse(403, 'There is nothing under this name.');
    const [path = '/', query = ''] = (request.url ?? '/').split(/\?(.*)/s);
    // A film is asked for its size before it is played.
    const method = request.method === 'HEAD' ? 'GET' : (request.method ?? 'GET');

    const interruption = await interrupt(method, path);
    if (interruption?.drop) {
      request.socket.destroy();
      return;
    }
    if (interruption) refuse(interruption.status, interruption.detail);

    let known = false;
    for (const route of routes) {
      const params = matchPath(route.path, path);
      if (!params) continue;
      known = true;
      if (route.method !== method) continue;
      const account = route.open
        ? ''
        : (accountOf(tokenOf(request)) ?? refuse(401, 'Sign in again.'));
      if ('stream' in route) {
        await route.stream(request, response, params);
        return;
      }
      if (request.headers.expect) response.writeContinue();
      const body = await readBody(request);
      const value = await route.answer({
        params,
        query: new URLSearchParams(query),
        body,
        account,
      });
      send(response, 200, value);
      return;
    }
    if (known) refuse(405, `${method} is not offered here.`);
    refuse(404, 'There is nothing at this address.');
  };

  return async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    allowPages(request, response);
    if (request.method === 'OPTIONS') {
      response.writeHead(204).end();
      return;
    }
    try {
      await answer(request, response);
    } catch (error) {
      const gone = request.errored !== null;
      if (response.headersSent || gone) {
        response.destroy();
        return;
      }
      if (!(error instanceof Refusal)) console.error(`${request.method} ${request.url}:`, error);
      const refusal = refusalFor(error, 'The service could not answer this.');
      // Whoever is still sending a file reads the answer only when somebody takes the rest.
      request.resume();
      send(response, refusal.status, { detail: refusal.message });
    }
  };
};

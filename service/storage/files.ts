import { randomBytes } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { appendFile, copyFile, link, mkdir, readdir, rm, stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { refuse } from '../requests/refusal.ts';
import type { Route } from '../requests/router.ts';
import { secondsFromNow, type Tokens } from '../requests/tokens.ts';
import { publish, publishFile } from './records.ts';

/**
 * Uploaded and produced files. A key is a path below the folder, always made by the service:
 * no name that a client sends ever becomes a path.
 */
export type Files = {
  path(key: string): string;
  /** In bytes; undefined when there is no such file. */
  size(key: string): Promise<number | undefined>;
  exists(key: string): Promise<boolean>;
  /** What lies directly below a key. */
  names(key: string): Promise<string[]>;
  write(key: string, content: string | Buffer): Promise<void>;
  /** Adds one record to a log, a line each. */
  append(key: string, record: unknown): Promise<void>;
  /** The same bytes under a second key; false when there are none. */
  reuse(from: string, to: string): Promise<boolean>;
  remove(key: string): Promise<void>;
  /** An address that takes a PUT of the whole file, as often as needed, until it expires. */
  putUrl(key: string): string;
  /** An address to read from; `name` tells the client the kind of file. */
  getUrl(key: string, name: string): string;
  routes: Route[];
};

// Long enough for a large file that waits behind others on a slow line.
const PUT_SECONDS = 12 * 60 * 60;
const DAY_SECONDS = 24 * 60 * 60;
/** Fewer, larger writes take half the time. */
const WRITTEN_AT_ONCE = 1024 * 1024;

const TYPES: Record<string, string> = {
  json: 'application/json',
  mp4: 'video/mp4',
  jpg: 'image/jpeg',
};

// The same address all day, so that a client sees a finished job unchanged at every poll.
const endOfTomorrow = (): number => (Math.floor(secondsFromNow(0) / DAY_SECONDS) + 2) * DAY_SECONDS;

type Range = { start: number; end: number };

const readRange = (header: string | undefined, size: number): Range | 'none' | 'outside' => {
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (from === '' && to === '') return 'none';
  const start = from === '' ? Math.max(0, size - Number(to)) : Number(from);
  const end = from === '' || to === '' ? size - 1 : Math.min(Number(to), size - 1);
  return start <= end ? { start, end } : 'outside';
};

export const createFiles = (folder: string, tokens: Tokens, address: string): Files => {
  const path = (key: string) => join(folder, key);
  const size = (key: string) =>
    stat(path(key)).then(
      (entry) => (entry.isFile() ? entry.size : undefined),
      () => undefined,
    );
  const exists = async (key: string) => (await size(key)) !== undefined;
  const prepareFolder = (key: string) =>
    mkdir(dirname(path(key)), { recursive: true, mode: 0o700 });
  const keyOf = (use: 'put' | 'get', token = ''): string => {
    const key = tokens.read(use, token)?.key;
    return typeof key === 'string' ? key : refuse(403, 'This address has expired.');
  };

  const receive = async (request: IncomingMessage, response: ServerResponse, token?: string) => {
    const key = keyOf('put', token);
    await prepareFolder(key);
    if (request.headers.expect) response.writeContinue();
    // A disk that fails must not end the connection: its client waits for an answer.
    const content = request.iterator({ destroyOnReturn: false });
    // Flushed: the client forgets its copy, or builds on it, as soon as it has the answer.
    const options = { mode: 0o600, highWaterMark: WRITTEN_AT_ONCE, flush: true };
    await publish(path(key), (work) => pipeline(content, createWriteStream(work, options)));
    response.writeHead(200, { 'Content-Length': 0 }).end();
  };

  const serve = async (
    request: IncomingMessage,
    response: ServerResponse,
    { token, name = '' }: Record<string, string>,
  ) => {
    const file = path(keyOf('get', token));
    const size = (await stat(file).catch(() => refuse(404, 'This file is gone.'))).size;
    const range = readRange(request.headers.range, size);
    if (range === 'outside') {
      response.writeHead(416, { 'Content-Range': `bytes */${size}`, 'Content-Length': 0 }).end();
      return;
    }
    const { start, end } = range === 'none' ? { start: 0, end: size - 1 } : range;
    response.writeHead(range === 'none' ? 200 : 206, {
      'Accept-Ranges': 'bytes',
      'Content-Type': TYPES[name.split('.').at(-1) ?? ''] ?? 'application/octet-stream',
      'Content-Length': end - start + 1,
      ...(range !== 'none' && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
    });
    if (request.method === 'HEAD' || size === 0) response.end();
    else await pipeline(createReadStream(file, { start, end }), response);
  };

  return {
    path,
    size,
    exists,
    names: (key) => readdir(path(key)).catch(() => []),
    write: async (key, content) => {
      await prepareFolder(key);
      await publishFile(path(key), content);
    },
    append: async (key, record) => {
      await prepareFolder(key);
      await appendFile(path(key), `${JSON.stringify(record)}\n`, { mode: 0o600 });
    },
    reuse: async (from, to) => {
      if (!(await exists(from))) return false;
      if (from === to) return true;
      await prepareFolder(to);
      await rm(path(to), { force: true });
      // A second name for the same bytes; a copy where the disk knows no such thing.
      await link(path(from), path(to)).catch(() =>
        publish(path(to), (work) => copyFile(path(from), work)),
      );
      return true;
    },
    // Work that was cancelled just now may still hold a file, or write one more.
    remove: (key) => rm(path(key), { recursive: true, force: true, maxRetries: 3 }),
    putUrl: (key) => {
      const token = tokens.sign(
        'put',
        { key, nonce: randomBytes(6).toString('hex') },
        secondsFromNow(PUT_SECONDS),
      );
      return `${address}/upload/${token}`;
    },
    getUrl: (key, name) =>
      `${address}/files/${tokens.sign('get', { key }, endOfTomorrow())}/${name}`,
    routes: [
      {
        method: 'PUT',
        path: '/upload/:token',
        open: true,
        stream: (request, response, { token }) => receive(request, response, token),
      },
      { method: 'GET', path: '/files/:token/:name', open: true, stream: serve },
    ],
  };
};

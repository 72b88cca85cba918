/*
 * Fetches JSON or whole files over HTTP, after the address has passed a check. Both ways share one
 * GET, which rejects on any status but 200 and gives up when the line stays idle. Downloads go
 * through a work file that is published on success, and the outermost function turns exceptions
 * into answers.
 */
import { createWriteStream } from 'node:fs';
import http, { type IncomingMessage } from 'node:http';
import https from 'node:https';
import { dirname } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { Failure } from '../../common/bridge/failure.ts';
import { clearKilledWork, publishFile } from '../files/publish.ts';
import { assertSafeRemoteUrl } from './outbound-guards.ts';

/** An answer in place of the exception; some network errors carry only a code. */
export const failed = (error: unknown): Failure => {
  const { message, code } = error as NodeJS.ErrnoException;
  return { ok: false, error: message || code || String(error) };
};

interface Patience {
  /** Milliseconds without any traffic. */
  idle: number;
  tooLong: string;
}

/** The reply to a GET that was answered with 200. Redirects are not followed: only the first address was judged. */
const get = (address: string, { idle, tooLong }: Patience): Promise<IncomingMessage> =>
  new Promise((resolve, reject) => {
    // A throw in here rejects the promise, so a refused address fails like any network error.
    const url = assertSafeRemoteUrl(address);
    let reply: IncomingMessage | undefined;
    const request = (url.protocol === 'https:' ? https : http).get(
      url,
      { agent: false, timeout: idle },
      (response) => {
        reply = response;
        if (response.statusCode === 200) return resolve(response);
        // The body of a refused reply is not read, so the connection has to be closed here.
        request.destroy();
        reject(new Error(`HTTP ${response.statusCode}`));
      },
    );
    // Once a reply exists its reader must get the error; before that, the request's own error
    // event rejects.
    request.on('timeout', () => (reply ?? request).destroy(new Error(tooLong)));
    request.on('error', reject);
  });

export const fetchRemoteJson = async (address: string): Promise<unknown> => {
  const reply = await get(address, { idle: 30_000, tooLong: 'fetch timeout' });
  let text = '';
  // Decoding in the stream keeps a character whole when its bytes fall into two chunks.
  reply.setEncoding('utf8');
  for await (const part of reply) text += part;
  try {
    return JSON.parse(text);
  } catch (error) {
    throw new Error(`invalid JSON: ${(error as Error).message}`);
  }
};

/** Answers the bytes received. The target is only touched once the whole file is there. */
export const downloadFile = async (
  address: string,
  target: string,
  onProgress: (pct: number) => void,
  idle: number,
): Promise<number> => {
  await clearKilledWork(dirname(target));
  return publishFile(target, async (work) => {
    const reply = await get(address, { idle, tooLong: 'download timeout' });
    // A missing length becomes 0, which turns off both progress and the completeness check.
    const length = Number(reply.headers['content-length']) || 0;
    let received = 0;
    // This listener sets the data flowing, so nothing may be awaited before the pipeline is
    // attached, or early bytes would miss the file.
    reply.on('data', (chunk: Buffer) => {
      received += chunk.length;
      if (length > 0) onProgress(Math.floor((received / length) * 100));
    });
    await pipeline(reply, createWriteStream(work));
    if (length > 0 && received !== length) throw new Error('download incomplete');
    return received;
  });
};

export type Download = { ok: true; path: string; size: number } | Failure;

export const streamDownload = async (
  url: string,
  destPath: string,
  onProgress: (pct: number) => void = () => {},
  idle = 120_000,
): Promise<Download> => {
  try {
    return { ok: true, path: destPath, size: await downloadFile(url, destPath, onProgress, idle) };
  } catch (error) {
    return failed(error);
  }
};

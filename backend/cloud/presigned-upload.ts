import { type FileHandle, open } from 'node:fs/promises';
import http from 'node:http';
import https from 'node:https';
import type { UploadErrorCode, UploadRequest, UploadResult } from '../../common/bridge/uploads.ts';

const CHUNK = 1024 * 1024;
/** A slow line that many uploads share needs minutes for a whole chunk, but still moves. */
const PIECE = 256 * 1024;

/** Milliseconds. */
export interface UploadLimits {
  /** For a store that does not say whether it wants the file. */
  consent: number;
  tick: number;
  stall: number;
  whole: number;
}

const LIMITS: UploadLimits = {
  consent: 1000,
  tick: 5000,
  stall: 120_000,
  whole: 4 * 60 * 60 * 1000,
};

const STALLED =
  'Upload stalled — no data moved for 2 minutes. Check your internet connection and try again.';
const TOO_LONG = 'Upload took too long (4h limit). Please try again with a better connection.';

const UNREADABLE = new Set(['ENOENT', 'EIO', 'ENODEV', 'ESTALE', 'EACCES']);

const networkCode = (system: string | undefined): UploadErrorCode => {
  if (system === 'ENOTFOUND' || system === 'EAI_AGAIN') return 'network_offline';
  return system === 'ECONNRESET' || system === 'EPIPE' ? 'network_dropped' : 'network_error';
};

const failure = (code: UploadErrorCode, error: string): UploadResult => ({
  ok: false,
  error,
  code,
});

const setupFailure = (error: unknown): UploadResult => {
  const { code = '', message } = error as NodeJS.ErrnoException;
  return failure(UNREADABLE.has(code) ? 'source_unreadable' : 'setup_error', message);
};

/** Streams a file to a presigned address with one PUT. Always answers, with the first outcome. */
export const uploadToPresignedUrl = async (
  { url, filePath, contentType }: UploadRequest,
  onProgress: (progress: { pct: number; sent: number; total: number }) => void,
  limits = LIMITS,
): Promise<UploadResult> => {
  let file: FileHandle | undefined;
  try {
    file = await open(filePath);
    const { size } = await file.stat();
    return await put(file, size, new URL(url), contentType, onProgress, limits);
  } catch (error) {
    return setupFailure(error);
  } finally {
    // Not awaited: closing waits for a read that hangs on a drive that went away.
    file?.close().catch(() => {});
  }
};

/**
 * Whether the store takes the file. One that refuses it hangs up on its bytes, and its answer is
 * lost over the write that fails: it has to be heard before the first one.
 */
const isWanted = (request: http.ClientRequest, consentMs: number): Promise<boolean> =>
  new Promise((resolve) => {
    request.once('continue', () => resolve(true));
    request.once('response', () => resolve(false));
    request.once('socket', (socket) =>
      socket.once('connect', () => setTimeout(resolve, consentMs, true).unref()),
    );
  });

/** The next piece waits in the request already when one has left: a fast line never pauses. */
const write = async (
  request: http.ClientRequest,
  chunk: Buffer,
  onMoved: () => void,
): Promise<void> => {
  let leaving = Promise.resolve();
  for (let at = 0; at < chunk.length && !request.destroyed; at += PIECE) {
    const next = new Promise<void>((resolve) =>
      request.write(chunk.subarray(at, at + PIECE), () => resolve()),
    ).then(onMoved);
    await leaving;
    leaving = next;
  }
  await leaving;
};

interface Sending {
  onRead: (length: number) => void;
  /** Some of it has left. */
  onMoved: () => void;
}

/** Two buffers take turns: one is filled while the other is on its way. */
const send = async (
  file: FileHandle,
  total: number,
  request: http.ClientRequest,
  { onRead, onMoved }: Sending,
): Promise<void> => {
  const buffers = [0, 1].map(() => Buffer.allocUnsafeSlow(Math.min(CHUNK, total)));
  let onItsWay = Promise.resolve();
  for (let position = 0, turn = 0; position < total; turn = 1 - turn) {
    const buffer = buffers[turn] as Buffer;
    const length = Math.min(CHUNK, total - position);
    const { bytesRead } = await file.read(buffer, 0, length, position);
    if (request.destroyed) return;
    if (bytesRead === 0) throw new Error('The file became shorter during its upload');
    position += bytesRead;
    onRead(bytesRead);
    await onItsWay;
    onItsWay = write(request, buffer.subarray(0, bytesRead), onMoved);
  }
  await onItsWay;
  request.end();
};

const put = (
  file: FileHandle,
  total: number,
  url: URL,
  contentType = 'application/octet-stream',
  onProgress: (progress: { pct: number; sent: number; total: number }) => void,
  limits: UploadLimits,
): Promise<UploadResult> =>
  new Promise((resolve) => {
    const request = (url.protocol === 'https:' ? https : http).request(url, {
      method: 'PUT',
      // A connection kept from an earlier upload may close just as this one begins.
      agent: false,
      headers: {
        'Content-Type': contentType,
        'Content-Length': total,
        ...(total > 0 && { Expect: '100-continue' }),
        'x-amz-server-side-encryption': 'AES256',
      },
    });
    const start = Date.now();
    let lastMoved = start;
    let sent = 0;
    let pct = 0;

    const settle = (result: UploadResult): void => {
      clearInterval(watchdog);
      request.destroy();
      resolve(result);
    };
    const watchdog = setInterval(() => {
      const now = Date.now();
      if (now - lastMoved > limits.stall) settle(failure('upload_stalled', STALLED));
      else if (now - start > limits.whole) settle(failure('upload_timeout', TOO_LONG));
    }, limits.tick);
    const dropped = ({ code, message }: NodeJS.ErrnoException) =>
      settle(failure(networkCode(code), message || 'upload failed'));

    request.on('error', dropped);
    request.on('response', (response) => {
      let reply = '';
      response.setEncoding('utf8');
      response.on('data', (text: string) => {
        reply = (reply + text).slice(0, 200);
      });
      response.on('error', dropped);
      response.on('end', () => {
        const status = response.statusCode ?? 0;
        const accepted = status >= 200 && status < 300;
        settle(
          accepted
            ? { ok: true }
            : failure('s3_rejected', `S3 rejected upload (HTTP ${status}). ${reply}`),
        );
      });
    });
    const onMoved = (): void => {
      lastMoved = Date.now();
    };
    const onRead = (length: number): void => {
      sent += length;
      const now = Math.floor((sent / total) * 100);
      if (now === pct) return;
      pct = now;
      onProgress({ pct, sent, total });
    };
    const upload = async () => {
      if (total === 0 || (await isWanted(request, limits.consent)))
        await send(file, total, request, { onRead, onMoved });
    };
    upload().catch(({ message }: Error) => settle(failure('read_error', message)));
  });

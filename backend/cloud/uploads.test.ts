/*
 * Sends real uploads to a small HTTP server on this machine and checks what it receives, what
 * progress is reported and by which code a failure is told. What the server does lies in the
 * shared `answer`, which a test sets before it uploads. The slow line alone is played by a
 * scripted request in place of a connection. Receipts are checked last, through the channels,
 * since that test changes the date of the footage that the others send.
 */
import { createHash } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import { mkdirSync, rmSync, truncateSync, utimesSync, writeFileSync } from 'node:fs';
import http, { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { UploadReceipt } from '../../common/bridge/uploads.ts';
import { callerOf, testApplication, testCaller } from '../../tests/support/application.ts';
import { uploadToPresignedUrl } from './presigned-upload.ts';
import { uploadChannels } from './upload-channels.ts';

const app = testApplication();
const footage = join(app.folders.temp, 'clip.mp4');
const MIB = 1024 * 1024;

let answer: (request: IncomingMessage, response: ServerResponse) => void;
/**
 * The arrow looks `answer` up at each request; handed over directly, it would still be undefined
 * here and no test could change it later.
 */
const store = createServer((request, response) => answer(request, response));
let url: string;

beforeAll(async () => {
  mkdirSync(app.folders.temp, { recursive: true });
  // Two and a half megabytes make two full steps of progress and a shorter last one.
  writeFileSync(footage, Buffer.alloc(2.5 * MIB, 'wedding'));
  // Port 0 lets the system pick a free port, which is known only once the server listens.
  store.listen(0, '127.0.0.1');
  await once(store, 'listening');
  url = `http://127.0.0.1:${(store.address() as AddressInfo).port}/clip.mp4?signature=1`;
});

afterAll(() => {
  // Some tests leave a connection hanging, and close() alone would wait for it.
  store.closeAllConnections();
  store.close();
  app.remove();
});

const answering =
  (status: number, reply: string): typeof answer =>
  (request, response) => {
    // Without a reader the body would never reach its end, and the reply waits for that.
    request.resume();
    request.on('end', () => response.writeHead(status).end(reply));
  };

test('the store gets the file whole, and the page hears how far it is', async () => {
  const hash = createHash('sha256');
  let put: IncomingMessage | undefined;
  answer = (request, response) => {
    put = request;
    request.on('data', (chunk) => hash.update(chunk));
    request.on('end', () => response.end());
  };
  const caller = testCaller();
  const call = callerOf(app, uploadChannels, caller);
  const upload = { url, filePath: footage, contentType: 'video/mp4', uploadId: 'up_1' };
  expect(await call('upload-to-presigned-url', upload)).toEqual({ ok: true });
  expect(put).toMatchObject({
    method: 'PUT',
    url: '/clip.mp4?signature=1',
    headers: {
      'content-type': 'video/mp4',
      'content-length': `${2.5 * MIB}`,
      'x-amz-server-side-encryption': 'AES256',
    },
  });
  // Hashed from the same pattern and not from the file, so it holds whatever the upload did with
  // the file.
  const sent = createHash('sha256')
    .update(Buffer.alloc(2.5 * MIB, 'wedding'))
    .digest('hex');
  expect(hash.digest('hex')).toBe(sent);
  const heard = (pct: number, mib: number) => [
    'upload-progress',
    { uploadId: 'up_1', pct, sent: mib * MIB, total: 2.5 * MIB },
  ];
  // One of 2.5 megabytes is 40 percent, two are 80, and the last half makes it 100.
  expect(caller.pushed).toEqual([heard(40, 1), heard(80, 2), heard(100, 2.5)]);
});

test('an empty file is sent without progress', async () => {
  const empty = join(app.folders.temp, 'empty.mp4');
  writeFileSync(empty, '');
  // A body sent without a stated length would get 400 here, so the length of 0 has to be given.
  answer = (request, response) =>
    response.writeHead(request.headers['content-length'] === '0' ? 200 : 400).end();
  const progress: unknown[] = [];
  const result = await uploadToPresignedUrl({ url, filePath: empty }, (at) => progress.push(at));
  expect([result, progress]).toEqual([{ ok: true }, []]);
});

/**
 * Limits in milliseconds. A minute for stall and whole is out of reach for these tests, so each
 * lowers just the limit that it is about.
 */
const quick = { consent: 20, tick: 10, stall: 60_000, whole: 60_000 };

// A row holds what differs from a good upload, how the store behaves and what the result must
// contain. The refusal replies with 515 characters, of which the message keeps 200: the 7 of
// `<Error>` and 193 of the x.
test.each<
  [string, Partial<{ url: string; filePath: string; stall: number }>, typeof answer, object]
>([
  [
    'a refusal keeps the start of what the store says',
    {},
    answering(403, `<Error>${'x'.repeat(500)}</Error>`),
    { code: 's3_rejected', error: `S3 rejected upload (HTTP 403). <Error>${'x'.repeat(193)}` },
  ],
  ['an error of the store', {}, answering(500, ''), { code: 's3_rejected' }],
  [
    'a dropped connection',
    {},
    (request) => request.once('data', () => request.destroy()),
    { code: 'network_dropped' },
  ],
  [
    'a connection dropped within the answer',
    {},
    (request, response) => {
      request.resume();
      request.on('end', () => {
        // Ten bytes are promised and four sent, so the connection breaks within the answer, after
        // the file was taken whole. The short wait lets the status and those four bytes get out
        // first.
        response.writeHead(200, { 'Content-Length': 10 }).write('half');
        setTimeout(() => response.destroy(), 20);
      });
    },
    { code: 'network_dropped' },
  ],
  [
    'a store that no longer takes anything',
    { stall: 150 },
    (request) => request.once('data', () => request.pause()),
    { code: 'upload_stalled', error: expect.stringMatching(/^Upload stalled — no data moved/) },
  ],
  ['nobody there', { url: 'http://127.0.0.1:1/' }, () => {}, { code: 'network_error' }],
  ['a missing file', { filePath: '/nowhere/clip.mp4' }, () => {}, { code: 'source_unreadable' }],
  ['a file that cannot be read', { filePath: app.folders.temp }, () => {}, { code: 'read_error' }],
  ['no address', { url: 'clip.mp4' }, () => {}, { code: 'setup_error', error: 'Invalid URL' }],
])('%s is told by its code', async (_name, { stall = quick.stall, ...parts }, answers, failure) => {
  answer = answers;
  const upload = { url, filePath: footage, ...parts };
  expect(await uploadToPresignedUrl(upload, () => {}, { ...quick, stall })).toMatchObject({
    ok: false,
    ...failure,
  });
});

test('a store is asked before it gets a file, and one that says nothing gets it all the same', async () => {
  const asked = (...exchange: Parameters<typeof answer>) => answer(...exchange);
  // With a listener for checkContinue, Node neither sends 100 Continue by itself nor emits
  // 'request'. The store can therefore refuse before the file comes, or leave the question
  // unanswered. The listener is kept in a constant so that off() can remove the same one.
  store.on('checkContinue', asked);
  const upload = (consent: number) =>
    uploadToPresignedUrl({ url, filePath: footage }, () => {}, { ...quick, consent });
  answer = (request, response) => {
    response.writeHead(403).end('Expired');
    // Any byte of the file cuts the connection. With a minute to wait for consent, the upload has
    // to take the refusal as its answer before it sends anything.
    request.once('data', () => request.socket.destroy());
  };
  expect(await upload(60_000)).toMatchObject({ code: 's3_rejected' });
  answer = answering(200, '');
  // No consent ever comes, and this store replies only after the whole body, so success shows that
  // the file was sent once the 20 ms were over.
  expect(await upload(20)).toEqual({ ok: true });
  store.off('checkContinue', asked);
});

test('a line that takes ten kilobytes a second is slow, but not given up', async () => {
  // Only the clock and the intervals are faked; the pause and setImmediate below run in real time.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] });
  let line = Promise.resolve();
  const slowLine = Object.assign(new EventEmitter(), {
    destroyed: false,
    write: (bytes: Buffer, sent: () => void) => {
      // Each write waits for the one before it, as on a single line, and end() waits for the last.
      line = line.then(async () => {
        // Meanwhile the next megabyte is read.
        await pause(20);
        // Ten bytes a millisecond: a megabyte moves the clock by about 105 seconds, the whole file
        // by about 262. The intervals that fall due in between fire before the write is reported
        // as done.
        vi.advanceTimersByTime(bytes.length / 10);
        sent();
      });
    },
    end: async () => {
      await line;
      slowLine.emit('response', Object.assign(Readable.from(['']), { statusCode: 200 }));
    },
    destroy: () => {
      slowLine.destroyed = true;
    },
  });
  const request = vi.spyOn(http, 'request').mockImplementation(() => {
    // The go-ahead comes a turn later, when the caller holds the request and can listen to it.
    setImmediate(() => slowLine.emit('continue'));
    return slowLine as unknown as http.ClientRequest;
  });
  const result = await uploadToPresignedUrl({ url, filePath: footage }, () => {});
  request.mockRestore();
  vi.useRealTimers();
  expect(result).toEqual({ ok: true });
});

test('an upload ends after its whole time, however steadily it moves', async () => {
  // The store takes all data and never replies, so the connection is not stalled and only the
  // limit of 50 ms can end it.
  answer = (request) => request.resume();
  const limits = { ...quick, whole: 50 };
  const result = await uploadToPresignedUrl({ url, filePath: footage }, () => {}, limits);
  expect(result).toMatchObject({ code: 'upload_timeout' });
});

test('memory stays flat, however large the file', async () => {
  const large = join(app.folders.temp, 'large.mp4');
  writeFileSync(large, '');
  // Grows the file to its size without its bytes being written from here; they read as zeros.
  truncateSync(large, 256 * MIB);
  answer = answering(200, '');
  const before = process.memoryUsage().rss;
  let most = before;
  const watch = () => {
    most = Math.max(most, process.memoryUsage().rss);
  };
  expect(await uploadToPresignedUrl({ url, filePath: large }, watch)).toEqual({ ok: true });
  rmSync(large);
  // The store runs in this process and is counted too, which is why it drops what it reads. A file
  // held whole would add 256 megabytes, four times what is allowed.
  expect((most - before) / MIB).toBeLessThan(64);
});

test('a receipt holds for one unchanged file of one owner', async () => {
  const call = callerOf(app, uploadChannels);
  const read = () => call('upload-receipt-read', footage);
  const { key } = (await read()) as UploadReceipt;
  const receipt = { file: footage, key, jobId: 'job_1', filename: 'clip.mp4' };
  expect(key).toMatch(/^[0-9a-f]{64}$/);
  await call('upload-receipt-save', receipt);
  expect(await read()).toEqual({ key, jobId: 'job_1', filename: 'clip.mp4' });

  app.signedIn.owner = 'usr_other';
  // The receipt is stored under its key, so another owner gets a new key and no job with it.
  expect(await read()).toEqual({ key: expect.not.stringMatching(key) });
  app.signedIn.owner = null;
  expect(await read()).toBeNull();
  app.signedIn.owner = 'usr_test';

  utimesSync(footage, new Date(), new Date(1000));
  // The key is that of the file before its date changed. It no longer matches, so nothing is
  // saved, and the next read finds a key alone.
  await call('upload-receipt-save', receipt);
  const changed = await read();
  expect(changed).toEqual({ key: expect.not.stringMatching(key) });
  expect(await call('upload-receipt-read', '/nowhere/clip.mp4')).toBeNull();
});

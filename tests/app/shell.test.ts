/*
 * Tests the application as a set of running programs: its page, the local server behind it, the
 * browser that shows it and the way they start and end. One launch made at the beginning is shared
 * by the tests. Their order matters: the dropped file is the film made by the first test, the
 * second start needs the first still running, and the last test closes the shared application
 * before it kills launches of its own.
 */
import { execFileSync } from 'node:child_process';
import { createHash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { get } from 'node:http';
import { connect } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { mediaUrl } from '../../backend/media/serve-safe.ts';
import { makeMedia, video } from '../support/media.ts';
import { ended, type RunningApplication, type Stage, setStage, until } from './harness.ts';

let stage: Stage;
let app: RunningApplication;

beforeAll(async () => {
  stage = await setStage();
  app = await stage.launch();
});
afterAll(() => stage.remove());

/** The programs that still run with this stage's folders. */
const ownPrograms = (): string =>
  execFileSync('ps', ['-eo', 'stat=,args='], { encoding: 'utf8' })
    .split('\n')
    .filter((line) => !line.startsWith('Z') && line.includes(stage.userData))
    .join('\n');

test('a film whose index lies at its end plays and seeks', async () => {
  const film = await makeMedia(stage.folder, 'first dance?.mp4', ...video(30));
  const places = await app.page.evaluate(async (address) => {
    const video = document.createElement('video');
    const happens = (event: string) =>
      new Promise((resolve) => video.addEventListener(event, resolve, { once: true }));
    // Listening starts before the address is set, or the event could pass unheard; the same holds
    // for the seek.
    const loaded = happens('loadeddata');
    video.src = address;
    await loaded;
    const sought = happens('seeked');
    video.currentTime = 25;
    await sought;
    // Sound and picture start without a click.
    await video.play();
    await happens('timeupdate');
    return [video.duration, video.currentTime];
  }, mediaUrl(film));
  expect(places[0]).toBeCloseTo(30, 1);
  expect(places[1]).toBeGreaterThanOrEqual(25);
});

test('a handler’s error arrives with its message', async () => {
  const message = await app.page.evaluate(() =>
    window.desktopBridge?.localCorrections({}).then(
      () => 'no error',
      (error) => error.message,
    ),
  );
  expect(message).toContain('Corrections are not available in this version.');
});

test('five large pieces of a file read at once arrive whole', async () => {
  const film = join(stage.folder, 'large.mp4');
  const size = 64 * 1024 * 1024;
  // Five pieces of 64 MiB, marked by their index in the first 1024 bytes and random after that, so
  // a swapped or torn piece changes its sum.
  const pieces = Array.from({ length: 5 }, (_, index) => randomBytes(size).fill(index, 0, 1024));
  writeFileSync(film, Buffer.concat(pieces));
  const sums = await app.page.evaluate(
    async ([path, length]) => {
      const read = async (index: number) => {
        const piece = await window.desktopBridge?.readFileChunk(path, index * length, length);
        // Hashing in the page sends back 64 characters for each piece instead of 64 MiB.
        const sum = await crypto.subtle.digest('SHA-256', piece as unknown as BufferSource);
        return [...new Uint8Array(sum)].map((byte) => byte.toString(16).padStart(2, '0')).join('');
      };
      return Promise.all([0, 1, 2, 3, 4].map(read));
    },
    [film, size] as const,
  );
  rmSync(film);
  const expected = pieces.map((piece) => createHash('sha256').update(piece).digest('hex'));
  expect(sums).toEqual(expected);
});

test('the page knows where a dropped file lies', async () => {
  const file = join(stage.folder, 'first dance?.mp4');
  // Left pending until the events below arrive. Without preventDefault on dragover the browser
  // would not fire drop.
  const dropped = app.page.evaluate(
    () =>
      new Promise((resolve) => {
        document.addEventListener('dragover', (event) => event.preventDefault());
        document.addEventListener('drop', (event) => {
          const [file] = event.dataTransfer?.files ?? [];
          resolve([file?.name, window.desktopBridge?.getDroppedFilePath(file)]);
        });
      }),
  );
  // The devtools protocol makes the browser itself perform the drag, so the page gets a real file;
  // an event made by script would have no path behind it.
  const devtools = await app.page.context().newCDPSession(app.page);
  const data = { items: [], files: [file], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await devtools.send('Input.dispatchDragEvent', { type, x: 200, y: 200, data });
  expect(await dropped).toEqual(['first dance?.mp4', file]);
  expect(await app.page.evaluate(() => window.desktopBridge?.getDroppedFilePath({}))).toBe('');
});

test('the page stays where it is, and opens no window by itself', async () => {
  await app.page.evaluate(() => {
    location.href = 'http://localhost:1/elsewhere';
  });
  const opened = await app.page.evaluate(() => window.open('about:blank', 'anything'));
  expect(opened).toBeNull();
  expect(app.page.url()).toBe('http://tovix.localhost/');
  expect(await app.page.evaluate(() => document.title)).toBe('Tovix');
});

test('nobody but its own windows reaches the server behind them', async () => {
  // The port stands in the browser's command line, in the rule that maps a host name to 127.0.0.1.
  const port = /MAP \S+ 127\.0\.0\.1:(\d+)/.exec(ownPrograms())?.[1];
  const status = (path: string, host: string) =>
    new Promise((resolve, reject) => {
      get({ port, host: '127.0.0.1', path, headers: { Host: host } }, (reply) => {
        reply.resume();
        resolve(reply.statusCode);
      }).on('error', reject);
    });
  // The right Host header alone opens nothing, nor does a guessed key, and a foreign host is
  // refused too.
  expect(await status('/', 'tovix.localhost')).toBe(403);
  expect(await status('/_media/guess/etc/a.mp4', 'tovix.localhost')).toBe(403);
  expect(await status('/_shell/sync?key=guess&page=1', 'tovix.localhost')).toBe(403);
  expect(await status('/_shell/empty', 'evil.example')).toBe(403);

  // Any web page can send this, whatever the port: the application must live through it.
  const socket = connect(Number(port), '127.0.0.1');
  // Node hands upgrade requests to a handler apart from ordinary ones, and the path // cannot be
  // parsed as a URL against a base. The last request shows that the server still answers.
  socket.write('GET // HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n');
  await once(socket, 'close');
  expect(await status('/', 'tovix.localhost')).toBe(403);
});

test('a start that cannot succeed says why', async () => {
  const file = join(stage.folder, 'no-folder');
  writeFileSync(file, '');
  // A plain file stands where the configuration folder should be, so nothing can be created
  // beneath it, whatever rights the user has.
  const start = stage.spawn({ env: { XDG_CONFIG_HOME: file } });
  expect(await ended(start.process)).toBe(1);
  expect(start.output()).toMatch(/^Tovix could not start: its folder .* cannot be written to\.\n$/);
});

test('a page that is left as soon as it has loaded does not wait for its last save for ever', async () => {
  // Runs at each load. The counter lives in sessionStorage, which outlasts a reload, so it goes 0,
  // 1, 2, 3 and then the page stays; each departure makes one synchronous call.
  await app.page.addInitScript(() => {
    addEventListener('beforeunload', () => window.desktopBridge?.scrubAdvanceSync(1));
    const reloads = Number(sessionStorage.getItem('reloads'));
    if (reloads === 3) return;
    addEventListener('load', () => {
      sessionStorage.setItem('reloads', String(reloads + 1));
      location.reload();
    });
  });
  // Not awaited, and its failure ignored: the page's own reloads may interrupt this one.
  app.page.reload().catch(() => {});
  await app.page.waitForFunction(
    () => sessionStorage.getItem('reloads') === '3' && document.readyState === 'complete',
  );
});

test('a second start hands over and ends', async () => {
  const second = stage.spawn();
  expect(await ended(second.process)).toBe(0);
  expect(second.output()).toContain('already running');
  expect(await app.page.evaluate(() => document.title)).toBe('Tovix');
});

test('back-end and browser end together, whichever goes first', async () => {
  expect(await app.close()).toBe(0);
  await until(() => ownPrograms() === '', 'the end of the browser');

  const killed = await stage.launch();
  // SIGKILL cannot be caught, so the back-end has no chance to stop the browser, which must end
  // all the same.
  killed.process.kill('SIGKILL');
  await until(() => ownPrograms() === '', 'the end of the browser after the back-end was killed');

  // The crash left the profile locked, and the machine has another name now.
  const lock = join(stage.userData, 'browser/SingletonLock');
  rmSync(lock, { force: true });
  symlinkSync('elsewhere-4711', lock);
  const orphaned = await stage.launch();
  // Lists the direct children of the back-end, one per line; the first is taken as the browser.
  // Once it dies, the back-end must end by itself with code 0.
  const pid = execFileSync('pgrep', ['-P', String(orphaned.process.pid)], { encoding: 'utf8' });
  process.kill(Number(pid.trim().split('\n')[0]), 'SIGKILL');
  expect(await ended(orphaned.process)).toBe(0);
  await until(() => ownPrograms() === '', 'the end of everything');
});

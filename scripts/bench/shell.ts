/*
 * Measures three ratios for the shell: a bridge call against a plain fetch, media serving against
 * a bare file stream, and the first paint against a bare browser window. The generator sets one
 * stage and hands it, or its folder, to the three measurements one after another, so the stage
 * must outlive them. Each measurement reduces its two series of times to medians and returns their
 * ratio with the goal it must keep.
 */
import { spawn } from 'node:child_process';
import { createReadStream, rmSync, statSync, writeFileSync } from 'node:fs';
import { createServer, get } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { createMediaScheme } from '../../backend/media/media-scheme.ts';
import { mediaUrl } from '../../backend/media/serve-safe.ts';
import { findBrowser } from '../../shell/browser.ts';
import { createMessages } from '../../shell/messages.ts';
import { startServer } from '../../shell/server.ts';
import { type Stage, setStage } from '../../tests/app/harness.ts';
import { median, type Row, timedInTurns } from './rows.ts';

const bridgeCall = async (stage: Stage): Promise<Row> => {
  const app = await stage.launch();
  // Both loops run inside the page, so the cost of driving the browser from Node stays out of the
  // times.
  const [call, bare] = await app.page.evaluate(async () => {
    const time = async (act: () => Promise<unknown> | undefined) => {
      const times: number[] = [];
      for (let run = 0; run < 500; run++) {
        const start = performance.now();
        await act();
        times.push(performance.now() - start);
      }
      // The 500 sorted times have indexes 0 to 499, so 250 is the upper of the two middle ones.
      return times.sort((a, b) => a - b)[250] ?? 0;
    };
    // Without no-store the browser's cache could answer and no request would reach the server.
    const request = () => fetch('/icon.svg', { cache: 'no-store' }).then((reply) => reply.text());
    // A rejected call is swallowed and counts with its time, as a fulfilled one does.
    const call = () => window.desktopBridge?.pathToFileUrl('/film.mp4').catch(() => {});
    // An unrecorded round of requests comes first, so that neither recorded round pays for a cold
    // start.
    await time(request);
    return [await time(call), await time(request)];
  });
  await app.close();
  return {
    name: 'a bridge call against a bare request to the same server',
    ratio: (call ?? 0) / (bare ?? 0),
    goal: { atMost: 1.3 },
    detail: `${call?.toFixed(2)} ms against ${bare?.toFixed(2)} ms`,
  };
};

const download = (address: string, host?: string): Promise<void> =>
  new Promise((resolve, reject) => {
    get(address, { headers: host ? { Host: host } : {} }, (reply) => {
      if (reply.statusCode !== 200) reject(new Error(`Answered ${reply.statusCode}`));
      // The bytes are dropped, but without a listener for them the reply would stay paused and
      // never end.
      reply.on('data', () => {});
      reply.on('end', resolve);
      reply.on('error', reject);
    }).on('error', reject);
  });

const mediaRate = async (folder: string): Promise<Row> => {
  const film = join(folder, 'film.mp4');
  writeFileSync(film, Buffer.alloc(512 * 1024 * 1024, 7));
  const host = 'bench.localhost';
  const server = await startServer({
    host,
    pages: folder,
    messages: createMessages(),
    media: createMediaScheme(() => {}),
  });
  const bare = createServer((_request, response) => {
    response.writeHead(200, { 'Content-Length': statSync(film).size });
    pipeline(createReadStream(film), response).catch(() => {});
  });
  // Port 0 lets the system choose a free port, which is known once the server listens.
  await new Promise<void>((resolve) => bare.listen(0, '127.0.0.1', resolve));
  const media = new URL(server.mediaAddress(mediaUrl(film)));
  const ours = () => download(`http://127.0.0.1:${server.port}${media.pathname}`, media.host);
  const theirs = () => download(`http://127.0.0.1:${(bare.address() as AddressInfo).port}/`);
  // One download of each goes unmeasured, so that first-time costs fall outside the seven turns.
  await ours();
  await theirs();
  const times = await timedInTurns(7, ours, theirs);
  server.close();
  bare.close();
  rmSync(film);
  // Both sides move the same bytes, so the bare time over our own is our share of the bare rate:
  // 450 ms against our 500 ms gives 0.9, just enough.
  const own = median(times.own);
  const plain = median(times.bare);
  // 512 MiB times 1000 ms in a second is 512,000, so 256 ms reads as 2000 MiB/s.
  const rate = (time: number) => `${Math.round(512_000 / time)} MiB/s`;
  return {
    name: 'a film by the media road against a bare file stream',
    ratio: plain / own,
    goal: { atLeast: 0.9 },
    detail: `${rate(own)} against ${rate(plain)}`,
  };
};

/** Until the browser tells a server of ours that its first page has painted. */
const bareWindow = (folder: string): Promise<number> =>
  new Promise((resolve) => {
    const start = performance.now();
    // The second frame callback runs after the first frame was made, so the request follows the
    // first paint.
    const painted = `<!doctype html><h1>Tovix</h1><script>
      requestAnimationFrame(() => requestAnimationFrame(() => fetch('/painted')));</script>`;
    const server = createServer((request, response) => {
      response.setHeader('Content-Type', 'text/html');
      response.end(request.url === '/' ? painted : '');
      if (request.url !== '/painted') return;
      // The clock stops before the browser is ended, and the promise waits for its exit, so that
      // the next run does not meet a process that still holds the profile.
      const time = performance.now() - start;
      server.close();
      browser.once('exit', () => resolve(time));
      browser.kill();
    });
    // The request handler uses this before its assignment in the text, but requests come from the
    // browser itself, after it was spawned.
    let browser: ReturnType<typeof spawn>;
    server.listen(0, '127.0.0.1', () => {
      const { port } = server.address() as AddressInfo;
      const flags = ['--headless=new', '--no-first-run', '--disable-background-networking'];
      // Chromium refuses to run as root with its sandbox; Windows has no getuid, hence the
      // optional call.
      const sandbox = process.getuid?.() === 0 ? ['--no-sandbox'] : [];
      const profile = `--user-data-dir=${join(folder, 'bare')}`;
      const address = `--app=http://127.0.0.1:${port}/`;
      browser = spawn(findBrowser(), [...flags, ...sandbox, profile, address], { stdio: 'ignore' });
    });
  });

/** When the page first painted, and when it first showed more than its ground. */
const ownWindow = async (stage: Stage): Promise<{ painted: number; shown: number }> => {
  // The wall clock, since the page's timeOrigin is also counted from the epoch: a start at 1000,
  // an origin at 1400 and a paint 150 ms later give 550.
  const start = Date.now();
  const app = await stage.launch();
  await app.page.getByRole('heading').first().waitFor();
  const times = await app.page.evaluate(() =>
    ['first-paint', 'first-contentful-paint'].map(
      (name) => performance.timeOrigin + (performance.getEntriesByName(name)[0]?.startTime ?? 0),
    ),
  );
  await app.close();
  const [painted = 0, shown = 0] = times.map((time) => time - start);
  return { painted, shown };
};

const firstPaint = async (stage: Stage): Promise<Row> => {
  const own: { painted: number; shown: number }[] = [];
  const bare: number[] = [];
  // Six runs less the first leave five, whose median is a true middle value.
  for (let run = 0; run < 6; run++) {
    own.push(await ownWindow(stage));
    bare.push(await bareWindow(stage.folder));
  }
  // The first run of each makes its profile.
  const later = own.slice(1);
  const ours = median(later.map(({ painted }) => painted));
  const shown = median(later.map((times) => times.shown));
  const theirs = median(bare.slice(1));
  return {
    name: 'the first painted page against a bare browser window',
    ratio: ours / theirs,
    goal: { atMost: 1.5 },
    detail: `${Math.round(ours)} ms against ${Math.round(theirs)} ms; the sign-in screen after ${Math.round(shown)} ms`,
  };
};

export async function* rows(): AsyncGenerator<Row> {
  const stage = await setStage();
  try {
    yield await bridgeCall(stage);
    yield await mediaRate(stage.folder);
    yield await firstPaint(stage);
  } finally {
    // Runs also when a measurement throws or the reader of the rows stops early.
    await stage.remove();
  }
}

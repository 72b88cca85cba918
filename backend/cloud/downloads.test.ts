/*
 * Runs the download channels against a small HTTP server on this machine. A test puts its answers
 * into a table by path, calls a channel, and then looks at the reply, the files on the disk, the
 * paths the server was asked for and what was opened outside. The application, the list of
 * requests and the list of opened things start afresh before each test, while the answers stay
 * until a later test replaces them.
 */
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { callerOf, testApplication, testCaller } from '../../tests/support/application.ts';
import { movieAndReelProjectChannels } from '../projects/movie-and-reel-projects.ts';
import { downloadChannels } from './download-channels.ts';
import { streamDownload } from './remote-files.ts';

/**
 * The length is counted in bytes, not characters, because some bodies are not Latin: 'Ужин.mp4'
 * has 8 characters but 12 bytes, and a length of 8 would not fit the body.
 */
const whole =
  (body: string, headers = {}) =>
  (response: ServerResponse) =>
    response.writeHead(200, { 'Content-Length': Buffer.byteLength(body), ...headers }).end(body);

/** Announces a film, sends a part of it and drops the connection. */
const cut = (response: ServerResponse): void => {
  // Only 11 of the 1000 announced bytes are sent, so the client can tell that the film is not
  // whole.
  response.writeHead(200, { 'Content-Length': 1000 }).write('half a film');
  // The short wait lets the first part go out before the connection breaks.
  setTimeout(() => response.destroy(), 20);
};

const replies: Record<string, (response: ServerResponse) => unknown> = {};
const asked: string[] = [];
const service = createServer((request, response) => {
  const path = request.url ?? '';
  asked.push(path);
  // A path without an answer gets a 404 with a long body, so a refusal is also tried with content
  // that nobody needs.
  (replies[path] ?? (() => response.writeHead(404).end('x'.repeat(100_000))))(response);
});
let address: string;

beforeAll(async () => {
  // Port 0 lets the system choose a free one, which is known only once the server listens. The
  // name localhost matters: plain http is refused for hosts other than this machine.
  service.listen(0, 'localhost');
  await once(service, 'listening');
  address = `http://localhost:${(service.address() as AddressInfo).port}`;
});
afterAll(() => {
  // One test leaves a response open for good; close alone would wait for that connection.
  service.closeAllConnections();
  service.close();
});

let app: ReturnType<typeof testApplication>;
let opened: string[];
beforeEach(() => {
  // Emptied in place, because the server's handler keeps writing to this same array.
  asked.length = 0;
  opened = [];
  const open = async (what: string) => {
    opened.push(what);
    return '';
  };
  app = testApplication();
  app.desktop.openPath = open;
  app.desktop.openAddress = async (url) => void (await open(url));
});
afterEach(() => app.remove());

test('only web pages and mail are opened outside', async () => {
  const call = callerOf(app, downloadChannels);
  const blocked = { ok: false, error: 'blocked: only http/https/mailto' };
  expect(await call('open-external', 'file:///etc/passwd')).toEqual(blocked);
  expect(await call('open-external', 'smb://host/share')).toEqual(blocked);
  expect(await call('open-external', 'mailto:a@example.com')).toEqual({ ok: true });
  expect(opened).toEqual(['mailto:a@example.com']);
});

test('a result document is fetched, cleaned, or refused with the reason', async () => {
  const call = callerOf(app, downloadChannels);
  replies['/clips'] = whole('{"allin1":{"bpm":90}}');
  replies['/page'] = whole('<html>');
  // A redirect is not followed but reported as HTTP 302, though its target would have answered.
  // Otherwise an accepted address could lead to one that was never checked.
  replies['/moved'] = (response) => response.writeHead(302, { Location: '/clips' }).end();
  const fetched = { ok: true, data: { music_analysis: { bpm: 90 } } };
  expect(await call('fetch-json', `${address}/clips`)).toEqual(fetched);
  // The last two addresses are refused by their text alone, before a connection is made.
  for (const [url, error] of [
    [`${address}/moved`, 'HTTP 302'],
    [`${address}/missing`, 'HTTP 404'],
    [`${address}/page`, expect.stringMatching(/^invalid JSON: /)],
    ['http://files.example.com/clips', 'blocked: only https is allowed'],
    ['https://192.168.1.1/clips', 'blocked: private/link-local host'],
  ] as const) {
    expect(await call('fetch-json', url)).toEqual({ ok: false, error });
  }
});

test('half a film is never played; the next call fetches it anew, the one after not at all', async () => {
  const caller = testCaller();
  const call = callerOf(app, downloadChannels, caller);
  const video = { jobId: 'job_1', url: `${address}/film`, filename: 'our film.mp4' };
  const folder = join(app.folders.userData, 'cloud-cache/job_1');
  replies['/film'] = cut;
  expect(await call('cloud-watch-video', video)).toMatchObject({ ok: false });
  // The folder of the job was made, but the cut download left no file in it and nothing was
  // played.
  expect([readdirSync(folder), opened]).toEqual([[], []]);

  replies['/film'] = whole('a film');
  const path = join(folder, 'our_film.mp4');
  expect(await call('cloud-watch-video', video)).toEqual({ ok: true, path });
  expect(await call('cloud-watch-video', video)).toEqual({ ok: true, path });
  expect(readFileSync(path, 'utf8')).toBe('a film');
  // Three calls made two requests, the cut one and the whole one. The third call found the film on
  // the disk, yet opened it again.
  expect([asked.length, opened]).toEqual([2, [path, path]]);
  expect(caller.pushed.at(-1)).toEqual(['cloud-watch-progress', { jobId: 'job_1', pct: 100 }]);
});

test('what is downloaded to watch can only be opened as a video', async () => {
  const call = callerOf(app, downloadChannels);
  replies['/film'] = whole('MZ');
  // Characters other than letters, digits, underscores, dots and hyphens become underscores, and a
  // name without a video's ending gets .mp4. So '../../run.command' turns into
  // '.._.._run.command.mp4', one plain name inside the job's folder.
  for (const [filename, name] of [
    ['x.exe', 'x.exe.mp4'],
    ['../../run.command', '.._.._run.command.mp4'],
    ['..', 'highlight.mp4'],
    ['Film.MOV', 'Film.MOV'],
    [undefined, 'highlight.mp4'],
  ]) {
    await call('cloud-watch-video', { jobId: 'job_1', url: `${address}/film`, filename });
    expect(opened.pop()).toBe(join(app.folders.userData, 'cloud-cache/job_1', name as string));
  }
  // The slash and the dots do not fit the pattern for job ids, so the call fails before a folder
  // is made.
  const outside = { jobId: 'job_1/../x', url: `${address}/film` };
  expect(await call('cloud-watch-video', outside)).toEqual({ ok: false, error: 'invalid jobId' });
});

test('a silent connection is given up', async () => {
  // The response is never ended. With the limit of 100 ms below, the download has to give up by
  // itself and remove what it had written.
  replies['/silent'] = (response) => response.writeHead(200).write('half');
  const target = join(app.folders.userData, 'film.mp4');
  const download = await streamDownload(`${address}/silent`, target, () => {}, 100);
  expect(download).toEqual({ ok: false, error: 'download timeout' });
  expect(readdirSync(app.folders.userData)).toEqual([]);
});

test('a film the user agreed to replace stays until the new one is whole', async () => {
  const path = join(app.folders.downloads, 'Highlights.mp4');
  mkdirSync(app.folders.downloads, { recursive: true });
  writeFileSync(path, 'last year');
  // Of a run that was killed.
  writeFileSync(join(app.folders.downloads, `${randomUUID()}.part.mp4`), 'half a film');
  const caller = testCaller();
  const call = callerOf(app, downloadChannels, caller);
  const film = { url: `${address}/film`, sources: [] };
  // No file has been chosen in the dialog yet, so the call counts as cancelled and the server is
  // not asked.
  expect(await call('download-url-to-file', film)).toEqual({ ok: false, cancelled: true });
  expect(asked).toEqual([]);

  app.dialogs.save = async () => path;
  replies['/film'] = cut;
  expect(await call('download-url-to-file', film)).toMatchObject({ ok: false });
  expect(readFileSync(path, 'utf8')).toBe('last year');
  replies['/film'] = whole('this year');
  expect(await call('download-url-to-file', film)).toEqual({ ok: true, path });
  expect(readFileSync(path, 'utf8')).toBe('this year');
  // The leftover part file of the killed run is gone as well, not only the one of this download.
  expect(readdirSync(app.folders.downloads)).toEqual(['Highlights.mp4']);
  expect(caller.pushed.at(-1)).toEqual(['download-progress', { pct: 100 }]);
});

test('a wedding comes back from its job: every file itself, resumed after a failure', async () => {
  const files = ['song.mp3', 'Ужин.mp4', 'Торт.mp4', 'חופה 1.mp4'];
  files.forEach((name, index) => {
    // Each file's content is its own name, so reading a restored file shows which one it really
    // is.
    replies[`/${index}`] = whole(name);
  });
  // Breaks the third of the four downloads, so the first attempt stops halfway.
  replies['/2'] = cut;
  const restore = {
    jobId: 'job_1',
    name: 'Dana & Omer',
    downloadUrls: files.map((filename, index) => ({ filename, url: `${address}/${index}` })),
    settings: {
      songFilename: 'song.mp3',
      song2Filename: null,
      songTrimStart: 12,
      sectionClips: { party: [files[1] as string, files[2] as string, 'gone.mp4'] },
    },
  };
  const call = callerOf(app, downloadChannels);
  const failure = await call('cloud-restore-project', restore);
  expect(failure).toEqual({ ok: false, error: expect.stringMatching(`^${files[2]}: `) });

  replies['/2'] = whole(files[2] as string);
  const restored = await call('cloud-restore-project', restore);
  if (!restored.ok) throw new Error(restored.error);
  // The files are fetched one after another. The first attempt ended at '/2'; the second skipped
  // '/0' and '/1', which were already there, and went on from '/2'.
  expect(asked).toEqual(['/0', '/1', '/2', '/2', '/3']);
  const { project } = restored;
  expect(project.mpClips.map(({ path }) => readFileSync(path, 'utf8'))).toEqual(files.slice(1));
  const [dinner, dance, ceremony] = project.mpClips;
  // 'gone.mp4' was not among the downloads, so it drops out of the party section. A song without a
  // file name is switched off, and a trim end that was not given becomes null.
  expect(project).toMatchObject({
    id: 'cloud_job_1',
    ownerId: 'usr_test',
    name: 'Dana & Omer',
    songPath: expect.stringMatching(/song\.mp3$/),
    song1Enabled: true,
    song2Enabled: false,
    songTrimStart: 12,
    songTrimEnd: null,
    mpSections: { party: [dinner?.path, dance?.path] },
  });
  expect(ceremony?.path).toMatch(/חופה 1\.mp4$/);
  const saved = join(app.folders.userData, 'saved_projects/cloud_job_1.json');
  // The stored document carries no id; the file's name holds it.
  const { id: _id, ...stored } = project;
  expect(JSON.parse(readFileSync(saved, 'utf8'))).toEqual(stored);

  const again = async () => {
    const reply = await call('cloud-restore-project', restore);
    return reply.ok && reply.project.id;
  };
  expect(await again()).toBe('cloud_job_1');
  const save = callerOf(app, movieAndReelProjectChannels);
  // Only a save time and a song's duration are added, which does not count as the user's own
  // change, so the next restore keeps the same id.
  const opened = { ...project, savedAt: 1, song1Duration: 180 };
  await save('save-project', { id: 'cloud_job_1', data: opened, returnSnapshot: false });
  expect(await again()).toBe('cloud_job_1');
  writeFileSync(saved, JSON.stringify({ ...stored, name: 'Our cut' }));
  // The renamed project counts as changed and is left alone: the restore goes to a second id, and
  // repeating it uses that one again instead of making a third.
  expect([await again(), await again()]).toEqual(['cloud_job_1_2', 'cloud_job_1_2']);
  expect(JSON.parse(readFileSync(saved, 'utf8')).name).toBe('Our cut');
});

test('a restore is for the signed-in user of the main window', async () => {
  const call = callerOf(app, downloadChannels);
  const restore = { jobId: 'job_1', downloadUrls: [{ filename: 'a.mp4', url: `${address}/film` }] };
  app.signedIn.owner = null;
  const notSignedIn = { ok: false, error: 'not signed in' };
  expect(await call('cloud-restore-project', restore)).toEqual(notSignedIn);
  // The owner is still null here, yet the window's refusal is the answer, which shows that the
  // caller is checked first.
  app.assertMainRenderer = () => {
    throw new Error('IPC is not available from this window');
  };
  const refused = { ok: false, error: 'IPC is not available from this window' };
  expect(await call('cloud-restore-project', restore)).toEqual(refused);
  expect(existsSync(join(app.folders.userData, 'cloud-cache'))).toBe(false);
});

/*
 * Starts real service processes, one after another, on a single data folder. The second must give
 * up while the first is in the middle of an upload, and that upload must still finish. After the
 * first is killed, a third must be able to start on the same folder.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp } from 'node:fs/promises';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { askService } from '../tests/support/ask-service.ts';
import { removeFolder } from '../tests/support/remove-folder.ts';

let dataFolder: string;
beforeAll(async () => {
  dataFolder = await mkdtemp(join(tmpdir(), 'tovix-service-'));
});
/**
 * Kept so that processes left over from a failed test are killed before their folder is removed.
 */
const programs: ChildProcess[] = [];
afterAll(async () => {
  for (const program of programs) program.kill('SIGKILL');
  removeFolder(dataFolder);
});

/** A service as `npm run service` starts it, and the first it says. */
const start = async () => {
  // Port 0 takes any free port, so a second service can fail only over the folder, not over a port
  // in use.
  const program = spawn(process.execPath, ['--import', 'tsx/esm', 'service/main.ts'], {
    env: { ...process.env, TOVIX_SERVICE_PORT: '0', TOVIX_SERVICE_DATA: dataFolder },
  });
  programs.push(program);
  // The program may end before what it said is read.
  const exit = once(program, 'exit');
  // A service that starts speaks on stdout, one that fails on stderr; whichever comes first is
  // taken.
  const said = await Promise.race([once(program.stdout, 'data'), once(program.stderr, 'data')]);
  return { program, exit, said: String(said) };
};

test('a second service leaves the folder of the first alone, and takes over once that is killed', async () => {
  const first = await start();
  const address = first.said.trim().split(' ').at(-1) ?? '';
  const account = { email: 'ada@example.com', password: 'correct horse' };
  const token = (await askService(`${address}/auth/register`, account)).access_token;
  const { url } = await askService(`${address}/jobs/speed-probe`, {}, token);
  // The 8 bytes are "half" and "done", so the request stays open until the second part is sent.
  const upload = request(url, { method: 'PUT', headers: { 'Content-Length': 8 } });
  const answer = once(upload, 'response');
  await new Promise((resolve) => upload.write('half', resolve));
  await askService(`${address}/health`);

  const second = await start();
  expect(second.said).toContain(`already works in ${dataFolder}`);
  expect((await second.exit)[0]).toBe(1);
  upload.end('done');
  expect((await answer)[0].statusCode).toBe(200);

  // SIGKILL leaves the service no chance to run its own ending, so the third start meets the
  // folder as a crash would leave it.
  first.program.kill('SIGKILL');
  await first.exit;
  const third = await start();
  expect(third.said).toContain('Tovix service at');
  third.program.kill();
  await third.exit;
});

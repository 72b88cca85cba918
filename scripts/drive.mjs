// npm run drive -- FOLDER "CODE": runs code on the real application, built, signed in and without a
// visible window, with a service and a user-data folder of its own. The first call starts it, later
// ones go on in the same page; without CODE it is read from the standard input. For example:
//
//   npm run drive -- /tmp/mine "await page.getByRole('button', { name: 'Projects' }).click()"
//   npm run drive -- /tmp/mine "await screenshot('projects'); return page.url()"
//   npm run drive -- /tmp/mine "await renew()"
//   npm run drive -- /tmp/mine "await close()"
//
// CODE may use `page` and `browser` (Playwright), `stage` (its folders and service, see
// tests/app/harness.ts), `ask(path, body)` (the service's control address), `screenshot(name)` (into
// FOLDER), `renew()` (builds what changed and loads the page again) and `close()`. What is forgotten
// ends half an hour after its last call.
import { spawn } from 'node:child_process';
import { mkdirSync, openSync, readFileSync, rmSync } from 'node:fs';
import { createServer, request } from 'node:http';
import { join, resolve } from 'node:path';
import { text } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';
import { inspect } from 'node:util';
import { build } from './build.mjs';
import { root, setUp } from './setup.mjs';

const FORGOTTEN_MS = 30 * 60_000;
const AsyncFunction = (async () => {}).constructor;

/** Stays and answers what is sent to the folder's socket. */
const serve = async (folder) => {
  const { setStage, signIn } = await import('../tests/app/harness.ts');
  const { askService } = await import('../tests/support/ask-service.ts');
  const stage = await setStage();
  const { page, browser } = await stage.launch();
  await signIn(stage, page, 'editor@example.com');

  const end = async () => {
    rmSync(join(folder, 'socket'), { force: true });
    await stage.remove();
    process.exit();
  };
  const tools = {
    page,
    browser,
    stage,
    ask: (path, body) => askService(`${stage.service.address}/control/${path}`, body),
    screenshot: async (name) => {
      const path = join(folder, `${name}.png`);
      await page.screenshot({ path });
      return path;
    },
    renew: async () => {
      await build();
      await page.reload();
    },
    close: () => {
      setTimeout(end, 100);
    },
  };
  const run = async (code) => {
    try {
      const value = await new AsyncFunction(...Object.keys(tools), code)(...Object.values(tools));
      return { text: value === undefined ? '' : `${inspect(value, { depth: 6 })}\n` };
    } catch (error) {
      return { text: `${error.stack}\n`, failed: true };
    }
  };

  let forgotten = setTimeout(end, FORGOTTEN_MS);
  createServer(async (call, reply) => {
    clearTimeout(forgotten);
    reply.end(JSON.stringify(await run(await text(call))));
    // Another call may have ended meanwhile: its half hour would end this one's application.
    clearTimeout(forgotten);
    forgotten = setTimeout(end, FORGOTTEN_MS);
  }).listen(join(folder, 'socket'));
};

/** What the folder's application answered; null: there is none. */
const send = (folder, code) =>
  new Promise((answer, fail) => {
    const call = request({ socketPath: join(folder, 'socket'), method: 'POST' });
    call.once('response', (reply) => text(reply).then(JSON.parse).then(answer, fail));
    call.once('error', () => answer(null));
    call.end(code);
  });

const start = async (folder) => {
  setUp();
  await build();
  rmSync(join(folder, 'socket'), { force: true });
  const log = join(folder, 'log');
  const args = ['--import', 'tsx/esm', fileURLToPath(import.meta.url), '--serve', folder];
  const output = openSync(log, 'w');
  const session = spawn(process.execPath, args, {
    cwd: root,
    detached: true,
    stdio: ['ignore', output, output],
  });
  session.unref();
  while (!(await send(folder, ''))) {
    if (session.exitCode !== null) throw new Error(readFileSync(log, 'utf8'));
    await new Promise((later) => setTimeout(later, 100));
  }
};

const [first, second, third] = process.argv.slice(2);
if (first === '--serve') await serve(second);
else if (!first || third) {
  console.error(`It is used like this, with a folder for what it makes:
  npm run drive -- /tmp/mine "await screenshot('projects')"
The head of scripts/drive.mjs tells what the code may use.`);
  process.exitCode = 2;
} else {
  const folder = resolve(process.env.INIT_CWD ?? '.', first);
  const code = second ?? (await text(process.stdin));
  mkdirSync(folder, { recursive: true });
  if (!(await send(folder, ''))) await start(folder);
  const { text: said, failed } = await send(folder, code);
  process.stdout.write(said);
  process.exitCode = failed ? 1 : 0;
}

/*
 * Tries a browser sign-in by hand and prints what happens, without asserting anything. It runs the
 * application on a virtual display and watches the sign-in while the window loses and regains
 * focus, and then while it is minimized. A replacement xdg-open writes each opened address to a
 * file, which tells the script that a sign-in has begun and later where to complete it. The first
 * sign-in is cancelled before the second starts.
 */
import { chmodSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { execFileSync, spawn } from 'node:child_process';
import { join } from 'node:path';
import { setStage, until } from './harness.ts';

const display = ':97';
const x = spawn('Xvfb', [display, '-screen', '0', '1600x1000x24'], { stdio: 'ignore' });
// Nothing reports when the display is ready, so it gets a fixed second.
await new Promise((r) => setTimeout(r, 1000));
const env = { DISPLAY: display, TOVIX_HEADLESS: '' };
const xdo = (...a: string[]) => execFileSync('xdotool', a, { env: { ...process.env, DISPLAY: display }, encoding: 'utf8' }).trim();
const stage = await setStage();
try {
  const programs = join(stage.folder, 'programs');
  const opened = join(stage.folder, 'opened');
  mkdirSync(programs, { recursive: true });
  // The file exists from the start, so polling reads an empty text instead of throwing.
  writeFileSync(opened, '');
  // Addresses are appended, so the latest sign-in is on the last line.
  writeFileSync(join(programs, 'xdg-open'), `#!/bin/sh\necho "$1" >> "${opened}"\n`);
  chmodSync(join(programs, 'xdg-open'), 0o700);
  const app = await stage.launch({ env: { ...env, PATH: `${programs}:${process.env.PATH}` } });
  await new Promise((r) => setTimeout(r, 2000));
  const main = xdo('search', '--onlyvisible', '--class', 'chrom').split('\n').pop() as string;
  console.log('window', main, xdo('getwindowname', main));
  // a second window that can take the focus
  const other = spawn('chromium', ['--no-sandbox', '--user-data-dir=' + join(stage.folder, 'other'), '--no-first-run', '--window-position=800,0', '--window-size=500,400', 'data:text/html,<title>OTHER</title>'], { env: { ...process.env, DISPLAY: display }, stdio: 'ignore' });
  // xdotool fails while no window matches; the catch turns that into an empty text and the wait
  // tries again.
  const otherId = await until(() => { try { return xdo('search', '--onlyvisible', '--name', 'OTHER').split('\n')[0]; } catch { return ''; } }, 'other');
  xdo('windowfocus', main);
  await new Promise((r) => setTimeout(r, 800));
  console.log('focused in page', await app.page.evaluate(() => document.hasFocus()));
  const started = Date.now();
  const p = app.page.evaluate(() => window.desktopBridge?.authBrowserStart('google'));
  await until(() => readFileSync(opened, 'utf8'), 'opened');
  await new Promise((r) => setTimeout(r, 500));
  xdo('windowfocus', otherId);
  await new Promise((r) => setTimeout(r, 2500));
  console.log('away, focus in page', await app.page.evaluate(() => document.hasFocus()));
  const back = Date.now();
  xdo('windowfocus', main);
  // Prints the reply, or 'still open' after six seconds, and the time since focus came back.
  console.log(await Promise.race([p, new Promise((r) => setTimeout(() => r('still open'), 6000))]), Date.now() - back, 'ms after return');
  void started;
  other.kill();
  await app.page.evaluate(() => window.desktopBridge?.authBrowserCancel());
  // minimized
  const q = app.page.evaluate(async () => {
    const reply = await window.desktopBridge?.authBrowserStart('google');
    const t = performance.now();
    // Two frames in a row have to be drawn after the reply. If none come, the race below prints
    // 'no frames'.
    await new Promise((r) => requestAnimationFrame(() => requestAnimationFrame(r)));
    return [reply, performance.now() - t, document.visibilityState];
  });
  await new Promise((r) => setTimeout(r, 800));
  const session = await app.page.context().newCDPSession(app.page);
  const { windowId } = await session.send('Browser.getWindowForTarget');
  await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } });
  await new Promise((r) => setTimeout(r, 1500));
  console.log('minimized:', await app.page.evaluate(() => document.visibilityState));
  const address = readFileSync(opened, 'utf8').trim().split('\n').pop() as string;
  await fetch(address, { method: 'POST', body: new URLSearchParams({ flow: new URL(address).searchParams.get('flow') ?? '', email: 'a@example.com' }) });
  console.log(JSON.stringify(await Promise.race([q, new Promise((r) => setTimeout(() => r('no frames'), 6000))])).slice(0, 2000).replace(/"[^"]{80,}"/g, '"…"'));
  await app.close();
} finally {
  await stage.remove();
  x.kill();
}
// Ends the process even if the timer of a decided race is still running.
process.exit(0);

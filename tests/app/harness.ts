import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import type { DesktopBridge } from '../../common/bridge/table.ts';
import type { Settings } from '../../common/settings.ts';
import { startService as startOwnService } from '../../service/server.ts';
import { askService } from '../support/ask-service.ts';
import { type FileDialogs, placeFileDialogs } from '../support/file-dialogs.ts';
import { patienceMs } from '../support/patience.ts';
import { removeFolder } from '../support/remove-folder.ts';

declare global {
  interface Window {
    desktopBridge?: DesktopBridge;
    tovixSettings?: Settings;
  }
}

/** The real application, built, with folders and a service of its own, driven through its window. */

export interface RunningApplication {
  process: ChildProcess;
  browser: Browser;
  page: Page;
  output: () => string;
  /** Ends the application as a user would, by closing its window, and waits for its end. */
  close: () => Promise<number | null>;
}

export interface Stage {
  /** Holds the user-data folder, the home folder and whatever a test puts there. */
  folder: string;
  userData: string;
  service: Awaited<ReturnType<typeof startOwnService>>;
  /** What the user chooses in the next file dialog. */
  choose: FileDialogs['choose'];
  isChoiceAwaited: FileDialogs['isAwaited'];
  launch: (options?: LaunchOptions) => Promise<RunningApplication>;
  /** Starts the application without waiting for a window. */
  spawn: (options?: LaunchOptions) => { process: ChildProcess; output: () => string };
  /** Its folder stays. */
  end: () => Promise<void>;
  remove: () => Promise<void>;
}

export interface LaunchOptions {
  args?: string[];
  env?: Record<string, string>;
  packaged?: boolean;
}

export const until = async <T>(
  find: () => T | Promise<T>,
  what: string,
  patience = patienceMs,
): Promise<NonNullable<T>> => {
  const start = Date.now();
  for (;;) {
    const found = await find();
    if (found) return found;
    const waited = Date.now() - start;
    if (waited > patience()) throw new Error(`Waited in vain for ${what}`);
    // What takes long is asked for less often: each question costs the application its time.
    const pause = Math.min(100, Math.max(40, waited / 20));
    await new Promise((resolve) => setTimeout(resolve, pause));
  }
};

/** One that does not end by itself is made to, and fails the test. */
export const ended = (child: ChildProcess): Promise<number | null> =>
  new Promise((resolve, reject) => {
    if (child.exitCode !== null || child.signalCode !== null) return resolve(child.exitCode);
    const late = setTimeout(() => {
      child.kill('SIGKILL');
      reject(new Error('Waited in vain for the end of the application'));
    }, patienceMs());
    child.once('exit', (code) => {
      clearTimeout(late);
      resolve(code);
    });
  });

export const devtoolsAddress = (userData: string): string | null => {
  const file = join(userData, 'browser/DevToolsActivePort');
  const port = existsSync(file) && readFileSync(file, 'utf8').split('\n')[0];
  return port ? `http://127.0.0.1:${port}` : null;
};

export const isMainPage = ({ url }: { url: string }): boolean =>
  /^http:\/\/(tovix\.localhost|localhost:\d+)\/(?!_shell)/.test(url);

/** The main page as the browser lists it, with the address to drive it by. */
export const mainPageAt = (address: string): Promise<{ webSocketDebuggerUrl: string }> =>
  until(async () => {
    const reply = await fetch(`${address}/json/list`);
    const targets = (await reply.json()) as { url: string; webSocketDebuggerUrl: string }[];
    return targets.find(isMainPage);
  }, 'the main page');

/** Connects to an open page. A driver that is there while a page opens may miss it; a new one finds it. */
export const drivePage = (address: string, isWanted: (page: { url: string }) => boolean) =>
  until(async () => {
    const browser = await chromium.connectOverCDP(address, { timeout: patienceMs() });
    const contexts = browser.contexts();
    for (const context of contexts) context.setDefaultTimeout(patienceMs());
    const pages = contexts.flatMap((context) => context.pages());
    const page = pages.find((open) => isWanted({ url: open.url() }));
    if (!page) await browser.close();
    return page && { browser, page };
  }, 'a driver that finds the page');

export interface StageOptions {
  /** The service of another checkout. */
  startService?: typeof startOwnService;
  /** A stage that ended goes on where its folder lay, at the address that its service had. */
  folder?: string;
  port?: number;
}

export const setStage = async (options: StageOptions = {}): Promise<Stage> => {
  const { startService = startOwnService, port = 0 } = options;
  const folder = options.folder ?? mkdtempSync(join(tmpdir(), 'tovix-app-'));
  const userData = join(folder, 'config/Tovix');
  const service = await startService({
    port,
    dataFolder: join(folder, 'service'),
    control: true,
    // The control address tells what was mailed.
    mail: () => {},
  });
  const dialogs = placeFileDialogs(join(folder, 'programs'));
  const running = new Set<ChildProcess>();

  const start = ({ args = [], env = {}, packaged = true }: LaunchOptions = {}) => {
    const child = spawn(process.execPath, ['--enable-source-maps', 'out/main.js', ...args], {
      env: {
        ...process.env,
        PATH: dialogs.searchPath,
        HOME: folder,
        XDG_CONFIG_HOME: join(folder, 'config'),
        XDG_STATE_HOME: join(folder, 'state'),
        // Keys of tests stay out of the developer's own keyring.
        DBUS_SESSION_BUS_ADDRESS: 'unix:path=/dev/null',
        TOVIX_SERVICE_URL: service.address,
        TOVIX_HEADLESS: '1',
        TOVIX_DEVTOOLS_PORT: '0',
        TOVIX_PACKAGED: packaged ? '1' : '',
        NODE_ENV: '',
        // As `npm start` does.
        UV_THREADPOOL_SIZE: '64',
        ...env,
      },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    running.add(child);
    // A test run that breaks off leaves no application behind.
    const end = () => child.kill();
    process.once('exit', end);
    child.once('exit', () => {
      running.delete(child);
      process.off('exit', end);
    });
    let text = '';
    for (const stream of [child.stdout, child.stderr])
      stream.on('data', (chunk: Buffer) => {
        text += chunk.toString();
      });
    return { process: child, output: () => text };
  };

  const launch = async (options?: LaunchOptions): Promise<RunningApplication> => {
    rmSync(join(userData, 'browser/DevToolsActivePort'), { force: true });
    const { process: child, output } = start(options);
    const address = await until(() => {
      if (child.exitCode !== null) throw new Error(`The application ended:\n${output()}`);
      return devtoolsAddress(userData);
    }, 'the browser');
    await mainPageAt(address);
    const { browser, page } = await drivePage(address, isMainPage);
    await page.waitForFunction(() => window.desktopBridge !== undefined);
    const tell = async () => {
      const shown = await page.innerText('body', { timeout: 5000 }).catch(String);
      return `${page.url()} shows:\n${shown}\n\nThe application said:\n${output()}`;
    };
    globalThis.applications ??= new Set();
    globalThis.applications.add(tell);
    child.once('exit', () => globalThis.applications?.delete(tell));
    return {
      process: child,
      browser,
      page,
      output,
      close: async () => {
        // Only this way is the page told that it is left.
        await page.close({ runBeforeUnload: true }).catch(() => {});
        return ended(child);
      },
    };
  };

  const end = async () => {
    for (const child of running) child.kill('SIGTERM');
    const ends = await Promise.allSettled([...running].map(ended));
    await service.close();
    for (const end of ends) if (end.status === 'rejected') throw end.reason;
  };

  return {
    folder,
    userData,
    service,
    choose: dialogs.choose,
    isChoiceAwaited: dialogs.isAwaited,
    launch,
    spawn: start,
    end,
    remove: () => end().finally(() => removeFolder(folder)),
  };
};

/** From the sign-in screen into the application, by the code that the service mails. */
export const signIn = async (stage: Stage, page: Page, email: string): Promise<void> => {
  const goOn = page.getByRole('button', { name: 'Continue', exact: true });
  const code = page.getByRole('textbox', { name: 'Code' });
  // Until the page has heard that there are codes it asks for a password.
  await page.getByText('By continuing, you agree').waitFor();
  await page.getByPlaceholder('Email address').fill(email);
  while (!(await code.isVisible())) {
    await goOn.click();
    // A busy service may answer too late: then it is asked again.
    await until(async () => (await code.isVisible()) || (await goOn.isEnabled()), 'its answer');
  }
  const [mail] = await askService(`${stage.service.address}/control/mails?to=${email}`);
  await code.fill(mail.code);
  await goOn.click();
  await page.getByRole('button', { name: 'Account', exact: true }).waitFor();
};

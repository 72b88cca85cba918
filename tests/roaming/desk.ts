import { existsSync, mkdirSync, readdirSync, renameSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import {
  ended,
  type RunningApplication,
  type Stage,
  type StageOptions,
  setStage,
  signIn,
  until,
} from '../app/harness.ts';
import { askService } from '../support/ask-service.ts';
import { writtenOfProjects } from './records.ts';

/** All addresses but those by which a test asks for things. */
const SERVICE = ['/jobs*', '/veloran/*', '/documentary/*', '/files/*', '/upload/*', '/auth/*'];
const WINDOW = { width: 1440, height: 900 };
/** Functions that go to the page with their names, as this is run, call it. */
const KEEPS_NAMES = 'globalThis.__name = (named) => named';
/** How much work a kill may cost. */
const SAVED_AFTER_MS = 2000;
const EDITOR = 'editor@example.com';

/** What is said when the service, a drive or a killed application does not answer, or a page is left. */
const EXPECTED = new RegExp(
  [
    ...['Upload stopped:', 'Failed to load resource', 'net::ERR', 'ERR_CONNECTION'],
    ...['Failed to fetch', 'ECONN', '[Rr]econnect the (original )?drive'],
    ...['Music file is unavailable', 'Unable to read the source files'],
    // The next start makes that film in HD.
    "Couldn't load the HD recipe",
    // What follows from it: why a song was not heard is said before.
    ...['The application has ended', 'music (analysis|map) is not ready'],
  ].join('|'),
);

/** Where somebody works: the application's window, the service, and the drive with the footage. */
export interface Desk {
  stage: Stage;
  /** A new one after each start. */
  readonly page: Page;
  /** Finds windows beside the main one. */
  readonly browser: Browser;
  /** Of all projects, before the application began. */
  readonly writtenAtStart: string;
  /** The folder of the drive that can be taken away: footage and songs lie there. */
  drive: string;
  downloads: string;
  button: (name: string | RegExp) => ReturnType<Page['getByRole']>;
  /** A panel with such an element, once it is open: in a window of its own, or else in the main one. */
  panelWith: (selector: string, what: string) => Promise<Page>;
  control: (path: string, body?: unknown) => ReturnType<typeof askService>;
  until: typeof until;
  signIn: (email?: string) => Promise<void>;
  logOut: () => Promise<void>;
  start: () => Promise<void>;
  quit: () => Promise<void>;
  kill: () => Promise<void>;
  takeDrive: () => void;
  stopService: () => Promise<void>;
  isDriveAway: () => boolean;
  isCutOff: () => boolean;
  /** Something was away during the last action: what goes on by itself may have missed it. */
  hasMissed: boolean;
  /** The drive and the service are there again. */
  reconnect: () => Promise<void>;
  /** What went wrong since this was asked last. */
  errors: () => string[];
  leaveEvidence: (folder: string) => Promise<void>;
  close: () => Promise<void>;
}

/** Whoever leaves before the dialog was there has exported nothing. */
export const knowsWhereTo = ({ stage, until }: Desk): Promise<boolean> =>
  until(() => !stage.isChoiceAwaited(), 'the question where to');

/** Finished films in Downloads; what is still written is hidden. */
export const filmsIn = ({ downloads }: Desk): string[] =>
  (existsSync(downloads) ? readdirSync(downloads, { recursive: true }) : [])
    .map(String)
    .filter((name) => /(?<!\.part)\.mp4$/.test(name) && !basename(name).startsWith('.'));

export const EDITORS = ['Premiere Pro', 'DaVinci Resolve', 'Final Cut Pro'];

/** Those that were written for editors. */
export const timelinesIn = ({ stage }: Desk): string[] => {
  // A ceremony's own lie with its project.
  const folders = ['exports', 'projects'].map((name) => join(stage.userData, name));
  return folders.filter(existsSync).flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .filter((name) => /(?<!\.part)\.\w*xml$/.test(name))
      .map((name) => join(folder, name)),
  );
};

/** Where a stage went on, its editor is signed in. */
export const openDesk = async (options: StageOptions): Promise<Desk> => {
  const stage = await setStage(options);
  const drive = join(stage.folder, 'Drive');
  const unplugged = join(stage.folder, 'unplugged');
  mkdirSync(drive, { recursive: true });
  let app: RunningApplication;
  let errors: string[] = [];
  let isServiceAway = false;
  let writtenAtStart = '';

  const listen = (page: Page) => {
    const add = (text: string) => {
      if (!EXPECTED.test(text)) errors.push(text);
    };
    page.on('pageerror', (error) => add(`In the page: ${error.stack ?? error}`));
    page.on('console', (message) => {
      if (message.type() === 'error') add(`In the console: ${message.text()}`);
    });
  };
  const start = async () => {
    writtenAtStart = writtenOfProjects(stage.userData);
    app = await stage.launch();
    listen(app.page);
    await app.page.addInitScript(KEEPS_NAMES);
    await app.page.evaluate(KEEPS_NAMES);
    await app.page.setViewportSize(WINDOW);
    // Tiles are where they belong at once.
    await app.page.emulateMedia({ reducedMotion: 'reduce' });
  };
  const button: Desk['button'] = (name) =>
    app.page.getByRole('button', { name, exact: typeof name === 'string' });
  const control: Desk['control'] = (path, body) =>
    askService(`${stage.service.address}/control/${path}`, body);

  const desk: Desk = {
    stage,
    get writtenAtStart() {
      return writtenAtStart;
    },
    drive,
    downloads: join(stage.folder, 'Downloads'),
    get page() {
      return app.page;
    },
    get browser() {
      return app.browser;
    },
    button,
    // A busy browser now and then loses the process that opens a page's first panel: the driver then calls
    // the page crashed, which goes on all the same. Without a driver that was never seen.
    panelWith: (selector, what) =>
      until(async () => {
        for (const page of app.browser.contexts().flatMap((context) => context.pages()))
          if ((await page.locator(selector).count()) > 0) return page;
        return null;
      }, what),
    control,
    until,
    signIn: (email = EDITOR) => signIn(stage, app.page, email),
    logOut: async () => {
      await button('Account').click();
      await button('Log out').click();
      await app.page.getByRole('dialog').getByRole('button', { name: 'Log out' }).click();
    },
    start,
    quit: async () => {
      // Tovix ends with its last window.
      const pages = app.browser.contexts().flatMap((context) => context.pages());
      for (const page of pages)
        if (page.url().includes('/studio.html')) await page.close({ runBeforeUnload: true });
      const code = await app.close();
      if (code !== 0) errors.push(`The application ended with ${code}:\n${app.output()}`);
    },
    kill: async () => {
      await app.page.waitForTimeout(SAVED_AFTER_MS);
      app.process.kill('SIGKILL');
      await ended(app.process);
    },
    takeDrive: () => {
      if (!existsSync(unplugged)) renameSync(drive, unplugged);
    },
    stopService: async () => {
      isServiceAway = true;
      for (const path of SERVICE) await control('answers', { path, drop: true, times: 1e9 });
    },
    isDriveAway: () => existsSync(unplugged),
    isCutOff: () => isServiceAway || existsSync(unplugged),
    hasMissed: false,
    reconnect: async () => {
      if (existsSync(unplugged)) renameSync(unplugged, drive);
      if (!isServiceAway) return;
      isServiceAway = false;
      for (const path of SERVICE) await control('release', { path });
    },
    errors: () => {
      const said = errors;
      errors = [];
      return said;
    },
    leaveEvidence: async (folder) => {
      const panels = app.browser.contexts().flatMap((context) => context.pages());
      const texts: string[] = [];
      for (const [place, page] of [...new Set([app.page, ...panels])].entries()) {
        const path = join(folder, place === 0 ? 'window.png' : `panel-${place}.png`);
        texts.push(await page.innerText('body', { timeout: 5000 }).catch(String));
        await page.screenshot({ path, timeout: 5000 }).catch(() => {});
      }
      const said = [...texts, `The application said:\n${app.output()}`];
      writeFileSync(join(folder, 'said.txt'), said.join('\n\n'));
    },
    close: () => stage.remove(),
  };
  await start();
  if (!options.folder) await desk.signIn();
  return desk;
};

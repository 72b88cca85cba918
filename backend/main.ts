/*
 * Starts the application in a fixed order: check the data folder, make sure no other instance
 * runs, start the shell, load the features, open the main window. The shell and the window are
 * variables filled on the way, and `app` reaches them through functions, so it can be handed out
 * before they exist. Closing the windows and the signals of the system both end in `quit`.
 */
import { accessSync, constants, mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { settingsFrom } from '../common/settings.ts';
import { createDesktop } from '../shell/desktop.ts';
import { createDialogs } from '../shell/dialogs.ts';
import { requestSingleInstance } from '../shell/instance.ts';
import { registerLinkHandler } from '../shell/link-registration.ts';
import { createSafeStorage } from '../shell/safe-storage.ts';
import { type Shell, startShell } from '../shell/shell.ts';
import { systemKeyStore } from '../shell/system-keys.ts';
import { takeTurns } from '../shell/turns.ts';
import type { ShellWindow } from '../shell/types.ts';
import type { Application } from './application.ts';
import { type AnyHandler, collectHandlers } from './channels.ts';
import { keepRoom } from './files/disk-room.ts';
import { clearAtStart } from './full-movie/unneeded-files.ts';
import { createWindow, MAIN_WINDOW, PAGE_HOST, senderRules } from './main-window.ts';
import { createMediaScheme } from './media/media-scheme.ts';
import { thumbnailCacheOf } from './media/thumbnail-cache.ts';
import { run } from './run.ts';
import { createCredentials } from './sign-in/credentials.ts';
import { openStudioWindow } from './studio/studio-window.ts';
import { endChildren } from './tools/children.ts';
import { receiveStart } from './windows/deep-links.ts';
import {
  createUpdates,
  installationOf,
  prepareDesktopInstallation,
  shippedUpdateClient,
} from './windows/updates.ts';

/** Loads the back-end, then opens the main window. */

const { folders, isDev, isPackaged } = run;
const environment = process.env;

let shell: Shell | null = null;
let mainWindow: ShellWindow | null = null;
const liveMainWindow = () => (mainWindow && !mainWindow.destroyed ? mainWindow : null);

const theShell = (): Shell => {
  if (!shell) throw new Error('The windows are not ready yet');
  return shell;
};

const quitHandlers: (() => void)[] = [];
let quitting = false;

// The terminal may close before the application does.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});

// Until the first window is known, a fault ends the process, with code 1 unless it is already
// quitting. After that it is only logged, even if the window has since been closed.
process.on('uncaughtException', (error) => {
  // One concern's fault must not end the uploads and renders of the others.
  if (mainWindow) return console.error('[uncaught]', error);
  if (!quitting) console.error(`Tovix could not start: ${error.message}`);
  process.exit(quitting ? 0 : 1);
});

const quit = (): void => {
  // A signal and the closing of the last window can both lead here; only the first call does the
  // work.
  if (quitting) return;
  quitting = true;
  for (const handler of quitHandlers) {
    // Each handler has its own `try`, so one that throws does not keep the others from running.
    try {
      handler();
    } catch (error) {
      console.error('[quit]', error);
    }
  }
  const closed = shell ? shell.close() : Promise.resolve();
  // `finally` ends the process even when the shell fails to close.
  closed.finally(() => process.exit(0));
};

const settings = settingsFrom(environment);
const safeStorage = createSafeStorage(join(folders.keys, 'safe-storage.key'), {
  earlierFile: join(folders.userData, 'safe-storage.key'),
  store: systemKeyStore('Tovix'),
});
const app: Application = {
  ...run,
  settings,
  dialogs: createDialogs(),
  desktop: createDesktop(),
  safeStorage,
  credentials: createCredentials({ folders, settings, safeStorage }),
  // Throws as long as the shell has not started, whereas `pointer` answers null then.
  openWindow: (options) => theShell().openWindow(options),
  pointer: () => shell?.pointer() ?? null,
  workAreaFor: (area) => theShell().workAreaFor(area),
  mainWindow: liveMainWindow,
  ...senderRules(run, liveMainWindow),
  onQuit: (handler) => quitHandlers.push(handler),
};

try {
  mkdirSync(folders.userData, { recursive: true, mode: 0o700 });
  accessSync(folders.userData, constants.W_OK);
} catch {
  // The text continues the sentence 'Tovix could not start: ' of the handler above.
  throw new Error(`its folder ${folders.userData} cannot be written to.`);
}

/**
 * Does nothing until the updates are set up. The focus listener looks the variable up at each
 * call, so it finds the later function.
 */
let watchUpdates = (): void => {};

const openMainWindow = (): Promise<void> =>
  createWindow(app, (window) => {
    mainWindow = window;
    window.on('focus', () => watchUpdates());
  });

/** Its user may have closed the main window and gone on in the Studio. */
const takeLaterStart = takeTurns()(async (laterArgs: string[]): Promise<void> => {
  await receiveStart(app, laterArgs);
  // Before the first window `mainWindow` is null and this is not true, so a second start during
  // loading opens no extra window.
  if (mainWindow?.destroyed) await openMainWindow();
});

const args = process.argv.slice(2);
const isFirst = await requestSingleInstance(folders.userData, args, (laterArgs) => {
  if (!quitting) takeLaterStart(laterArgs).catch(() => {});
  // The answer tells the later start whether this instance takes it; one that is quitting does
  // not.
  return !quitting;
});
// A later start leaves here, before it would start a shell on the same browser profile.
if (!isFirst) {
  console.log('Tovix is already running; its window was brought to the front.');
  process.exit(0);
}

await receiveStart(app, args);

for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, quit);

/**
 * Given to the shell while still empty and filled once the features are loaded. It has to stay
 * this same map, and be full before the main window opens.
 */
const handlers = new Map<string, AnyHandler>();
shell = await startShell({
  name: 'Tovix',
  host: PAGE_HOST,
  pages: join(folders.application, 'dist'),
  profile: join(folders.userData, 'browser'),
  headless: environment.TOVIX_HEADLESS === '1',
  devtoolsPort: environment.TOVIX_DEVTOOLS_PORT
    ? Number(environment.TOVIX_DEVTOOLS_PORT)
    : undefined,
  inspectable: isDev,
  firstWindow: MAIN_WINDOW,
  pageScript: readFileSync(join(folders.application, 'out/bridge.js'), 'utf8'),
  pageValues: settings,
  handlers,
  media: createMediaScheme(thumbnailCacheOf(run).touch),
  onAllClosed: quit,
});

// The system looks for the key, and the features load, while the browser starts.
void safeStorage.unlocked();
const { features } = await import('./features.ts');
for (const [name, handler] of collectHandlers(app, features)) handlers.set(name, handler);
app.onQuit(endChildren);
keepRoom(folders.userData);

const { canUpdate, relaunching } = prepareDesktopInstallation(
  installationOf(run),
  process.platform,
);
// Ends this process before it opens a window, as the application is being started anew.
if (relaunching) process.exit(0);
/**
 * Where no update is possible both values stay null, and the calls on `updates` below do nothing.
 */
const loadClient = canUpdate ? shippedUpdateClient(run) : null;
const updates = loadClient && createUpdates(run, loadClient);
await updates?.setupAutoUpdater();

watchUpdates = () => void updates?.checkForDesktopUpdate();
await openMainWindow();
// Begins after the window has loaded and is not awaited; a failure is only logged.
clearAtStart(folders.userData).catch((error) => console.error('[disk]', error));

const linkCommand = environment.TOVIX_LINK_COMMAND;
if (isPackaged && linkCommand) {
  // The command arrives as JSON text. It is used only in a packaged run, and failing to register
  // it costs the links but not the start.
  const link = { scheme: 'tovix', name: 'Tovix', command: JSON.parse(linkCommand) };
  registerLinkHandler(link).catch((error: Error) =>
    console.warn('[links] Links will not open Tovix:', error.message),
  );
}

if (isDev && environment.TOVIX_STUDIO_AUTO) {
  const payload = environment.TOVIX_STUDIO_AUTO;
  const open = async () => {
    const studio = await openStudioWindow(app, JSON.parse(payload));
    if (environment.TOVIX_STUDIO_DEVTOOLS) await studio.openInspector();
  };
  // Opens the Studio 1.8 s later with the payload from the environment. `unref` keeps the waiting
  // timer from holding the process open.
  setTimeout(() => open().catch(() => {}), 1800).unref();
}

import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { settingsFrom } from '../common/settings.ts';
import { createDesktop } from '../shell/desktop.ts';
import { createDialogs } from '../shell/dialogs.ts';
import { requestSingleInstance } from '../shell/instance.ts';
import { createSafeStorage } from '../shell/safe-storage.ts';
import { startShell } from '../shell/shell.ts';
import type { ShellWindow } from '../shell/types.ts';
import type { Application } from './application.ts';
import { collectHandlers } from './channels.ts';
import { features } from './features.ts';
import {
  BACKGROUND,
  decidePopup,
  logConsole,
  mainPageAddress,
  mayNavigate,
  PAGE_HOST,
  senderRules,
  windowIcon,
} from './main-window.ts';
import { createMediaScheme } from './media/media-scheme.ts';
import { thumbnailCacheOf } from './media/thumbnail-cache.ts';
import { pendingChannels } from './pending.ts';
import { run } from './run.ts';
import { createCredentials } from './sign-in/credentials.ts';
import { killAllChildren } from './tools/children.ts';

const { folders } = run;
const profile = join(folders.userData, 'browser');

let mainWindow: ShellWindow | null = null;
const liveMainWindow = () => (mainWindow && !mainWindow.destroyed ? mainWindow : null);
const quitHandlers: (() => void)[] = [];
let quitting = false;

const quit = (): void => {
  if (quitting) return;
  quitting = true;
  for (const handler of quitHandlers) {
    try {
      handler();
    } catch (error) {
      console.error('[quit]', error);
    }
  }
  shell?.close();
  // The browser writes its storage before it goes; it goes with this process at the latest.
  setTimeout(() => process.exit(0), 3000).unref();
};

const raiseMainWindow = async (): Promise<void> => {
  const window = liveMainWindow();
  if (window?.minimized) await window.restore();
  await window?.focus();
};

const isFirst = await requestSingleInstance(folders.userData, process.argv.slice(2), () => {
  raiseMainWindow().catch(() => {});
});
if (!isFirst) {
  console.log('Tovix is already running; its window was brought to the front.');
  process.exit(0);
}

mkdirSync(join(folders.userData, 'saved_projects'), { recursive: true });
mkdirSync(join(folders.userData, 'veloran_projects'), { recursive: true });

const settings = settingsFrom(process.env);
const desktop = createDesktop();
const safeStorage = createSafeStorage(join(folders.userData, 'safe-storage.key'));
const app: Application = {
  ...run,
  settings,
  dialogs: createDialogs(),
  desktop,
  safeStorage,
  credentials: createCredentials({ folders, settings, safeStorage }),
  mainWindow: liveMainWindow,
  ...senderRules(run, liveMainWindow),
  onQuit: (handler) => quitHandlers.push(handler),
};
const handlers = collectHandlers(app, features, pendingChannels);
app.onQuit(killAllChildren);

process.on('SIGINT', quit);
process.on('SIGTERM', quit);
process.on('SIGHUP', quit);

const shell = await startShell({
  host: PAGE_HOST,
  pages: join(folders.application, 'dist'),
  profile,
  headless: process.env.TOVIX_HEADLESS === '1',
  devtoolsPort: process.env.TOVIX_DEVTOOLS_PORT
    ? Number(process.env.TOVIX_DEVTOOLS_PORT)
    : undefined,
  pageScript: readFileSync(join(folders.application, 'out/bridge.js'), 'utf8'),
  pageValues: settings,
  handlers,
  media: createMediaScheme(thumbnailCacheOf(run).touch),
  onAllClosed: quit,
});

mainWindow = await shell.openWindow({
  address: mainPageAddress(run),
  width: 1024,
  height: 680,
  minWidth: 960,
  minHeight: 640,
  background: BACKGROUND,
  icon: windowIcon(run),
  decidePopup: decidePopup([], (url) => desktop.openAddress(url).catch(() => {})),
  mayNavigate: mayNavigate(run),
});
mainWindow.on('console', logConsole(run));

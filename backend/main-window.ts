/*
 * Opens the main window and holds its rules: which page it shows, which callers count as that
 * page, where popups go and what is logged. `createWindow` joins the rules for popups, navigation
 * and logging to one window and loads the page last. The rules for callers stand apart and ask for
 * the current window at each call, so they can be made before there is one and still hold after it
 * is replaced.
 */
import { appendFile } from 'node:fs';
import { join } from 'node:path';
import type { Caller, ConsoleMessage, ShellWindow } from '../shell/types.ts';
import type { Application } from './application.ts';
import type { Run } from './run.ts';
import { createDocumentaryWindows } from './windows/documentary-windows.ts';
import { decidePopup } from './windows/popup-policy.ts';
import {
  ownStorageWindow,
  STORAGE_WINDOW_NAME,
  storageWindowCreated,
  storageWindowPolicy,
} from './windows/storage-window.ts';

/** The one window in which the application's pages run, and who may call as that window. */

export const PAGE_HOST = 'tovix.localhost';
export const TRUSTED_ADDRESS = `http://${PAGE_HOST}/`;
export const DEVELOPMENT_ADDRESS = 'http://localhost:5173/';

const mainPageAddress = ({ isDev }: Run): string => (isDev ? DEVELOPMENT_ADDRESS : TRUSTED_ADDRESS);

export const mayNavigate =
  ({ isDev }: Run) =>
  (address: string): boolean =>
    // The whole host: "localhost.example.com" is somebody else's.
    isDev ? /^http:\/\/localhost(?::\d+)?(?:\/|$)/.test(address) : address === TRUSTED_ADDRESS;

export const senderRules = ({ isDev }: Run, mainWindow: () => ShellWindow | null) => {
  const isMainPage = (caller: Caller): boolean => {
    const window = mainWindow();
    return window !== null && !window.destroyed && caller.page === window.page;
  };
  return {
    assertMainRenderer: (caller: Caller): void => {
      if (!isMainPage(caller)) throw new Error('IPC is not available from this window');
    },
    assertPasswordRenderer: async (caller: Caller): Promise<void> => {
      // Drops the query and the fragment. The address is awaited before the window is compared, so
      // a window that closes meanwhile is refused.
      const address = (await caller.address()).replace(/[?#].*$/s, '');
      if (isDev || !isMainPage(caller) || address !== TRUSTED_ADDRESS)
        throw new Error('Password access is not available from this page.');
    },
  };
};

export const placeOf = ({ source, line }: ConsoleMessage): string =>
  `(${source.slice(source.lastIndexOf('/') + 1)}:${line})`;

/** Keeps the page's warnings and errors; what cannot be written is lost. */
export const logConsole =
  ({ isDev, folders }: Run) =>
  (message: ConsoleMessage): void => {
    if (message.level < 2) return;
    // Line breaks become spaces, so each message stays one line of the log.
    const text = message.text.slice(0, 500).replace(/\r?\n/g, ' ');
    const line = `${new Date().toISOString()} [${message.level}] ${text} ${placeOf(message)}\n`;
    appendFile(join(folders.userData, 'renderer.log'), line, () => {});
    if (isDev) console.log(`[renderer] ${message.text} ${placeOf(message)}`);
  };

export const MAIN_WINDOW = { width: 1024, height: 680, background: '#0e0f11' };

/** Opens the window; its page loads once `ready` has made it known as the main one. */
export const createWindow = async (
  app: Application,
  ready: (window: ShellWindow) => void,
): Promise<void> => {
  const documentary = createDocumentaryWindows();
  const window = await app.openWindow({
    ...MAIN_WINDOW,
    minWidth: 960,
    minHeight: 640,
    decidePopup: decidePopup([documentary.policy, storageWindowPolicy], (url) => {
      app.desktop.openAddress(url).catch(() => {});
    }),
    onPopup: (popup, name) => {
      // Every popup that does not bear the storage window's name is handed to the documentary
      // windows.
      if (name === STORAGE_WINDOW_NAME) storageWindowCreated(app, popup);
      else documentary.created(popup, name);
    },
    mayNavigate: mayNavigate(app),
  });
  ready(window);
  // Attached before the page loads, so that its first warnings are kept too.
  window.on('console', logConsole(app));
  ownStorageWindow(window);
  await window.load(mainPageAddress(app));
};

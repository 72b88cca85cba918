import { appendFile, existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Caller, ConsoleMessage, PopupDecision, ShellWindow } from '../shell/types.ts';
import type { Run } from './run.ts';

/** The one window in which the application's pages run, and who may call as that window. */

export const PAGE_HOST = 'tovix.localhost';
export const TRUSTED_ADDRESS = `http://${PAGE_HOST}/`;
export const DEVELOPMENT_ADDRESS = 'http://localhost:5173/';

export const BACKGROUND = '#0e0f11';

export const mainPageAddress = ({ isDev }: Run): string =>
  isDev ? DEVELOPMENT_ADDRESS : TRUSTED_ADDRESS;

export const mayNavigate =
  ({ isDev }: Run) =>
  (address: string): boolean =>
    isDev ? address.startsWith('http://localhost') : address === TRUSTED_ADDRESS;

export const senderRules = ({ isDev }: Run, mainWindow: () => ShellWindow | null) => {
  const isMainPage = (caller: Caller): boolean => {
    const window = mainWindow();
    return window !== null && !window.destroyed && caller.page === window.page;
  };
  return {
    assertMainRenderer: (caller: Caller): void => {
      if (!isMainPage(caller)) throw new Error('IPC is not available from this window');
    },
    assertPasswordRenderer: (caller: Caller): void => {
      const address = caller.address.replace(/[?#].*$/s, '');
      if (isDev || !isMainPage(caller) || !caller.isTopFrame || address !== TRUSTED_ADDRESS)
        throw new Error('Password access is not available from this page.');
    },
  };
};

/** One policy's answer to a request to open a window; undefined: not its business. */
export type PopupPolicy = (address: string, name: string) => PopupDecision | undefined;

/** What no policy wants goes to the system's browser, if it is a web address, and nowhere else. */
export const decidePopup =
  (policies: PopupPolicy[], openAddress: (url: string) => void) =>
  (address: string, name: string): PopupDecision => {
    for (const policy of policies) {
      const decision = policy(address, name);
      if (decision) return decision;
    }
    if (URL.canParse(address) && /^https?:$/.test(new URL(address).protocol)) openAddress(address);
    return { allow: false };
  };

const place = ({ source, line }: ConsoleMessage): string =>
  `(${source.slice(source.lastIndexOf('/') + 1)}:${line})`;

/** Keeps the page's warnings and errors; what cannot be written is lost. */
export const logConsole =
  ({ isDev, folders }: Run) =>
  (message: ConsoleMessage): void => {
    if (message.level < 2) return;
    const text = message.text.slice(0, 500);
    const line = `${new Date().toISOString()} [${message.level}] ${text} ${place(message)}\n`;
    appendFile(join(folders.userData, 'renderer.log'), line, () => {});
    if (isDev) console.log(`[renderer] ${message.text} ${place(message)}`);
  };

export const windowIcon = ({ folders }: Run): string | undefined => {
  const icon = join(folders.application, 'build/icon_1024.png');
  return existsSync(icon) ? icon : undefined;
};

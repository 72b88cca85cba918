/*
 * Opens, reloads and closes the one Studio window, and keeps its edit in a JSON file for each
 * project. The payload travels in the fragment of the page's address, so a further opening loads a
 * new address into the window that is already there. Opening and closing go through the same queue
 * because both change the shared window reference. The export process is held in a shared object,
 * through which the cancel channel reaches it.
 */
import type { ChildProcess } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { StudioPayload } from '../../common/bridge/studio.ts';
import { takeTurns } from '../../shell/turns.ts';
import type { ShellWindow } from '../../shell/types.ts';
import type { Application } from '../application.ts';
import type { Feature } from '../channels.ts';
import { atomicWrite } from '../files/atomic-write.ts';
import { readJson } from '../files/read-json.ts';
import { DEVELOPMENT_ADDRESS, placeOf, TRUSTED_ADDRESS } from '../main-window.ts';
import { decidePopup } from './popup-policy.ts';

/** The second window, in which a finished film's clips are edited, and the edit it keeps. */

let studioWindow: ShellWindow | null = null;

const studioAddress = ({ isDev }: Application, payload?: StudioPayload): string => {
  // A missing payload becomes an empty object, so the fragment holds encoded JSON in either case.
  const fragment = encodeURIComponent(JSON.stringify(payload ?? {}));
  return `${isDev ? DEVELOPMENT_ADDRESS : TRUSTED_ADDRESS}studio.html#${fragment}`;
};

const createStudioWindow = (app: Application, pages: string): Promise<ShellWindow> =>
  app.openWindow({
    width: 1512,
    height: 945,
    minWidth: 1280,
    minHeight: 800,
    background: '#0b0c0e',
    decidePopup: decidePopup([], (url) => app.desktop.openAddress(url).catch(() => {})),
    mayNavigate: (target) => target.startsWith(pages),
  });

const logStudio = (window: ShellWindow): void => {
  window.on('console', (message) =>
    console.log('[studio console]', message.text, placeOf(message)),
  );
  window.on('crashed', (reason, code) => console.log('[studio] renderer gone:', reason, code));
  window.on('load-failed', (reason, address) =>
    console.log('[studio] did-fail-load:', reason, address),
  );
};

/** An opening is over before the next one, or a closing, begins. */
const inTurn = takeTurns();

/** At most one: an open Studio starts afresh with the new payload. */
export const openStudioWindow = inTurn(
  async (app: Application, payload?: StudioPayload): Promise<ShellWindow> => {
    const address = studioAddress(app, payload);
    if (studioWindow) {
      await studioWindow.load(address);
      await studioWindow.focus();
      return studioWindow;
    }
    // Resolving '.' against the address strips studio.html and the fragment, which leaves the
    // folder that the window may navigate within.
    const window = await createStudioWindow(app, new URL('.', address).href);
    // Stored before the page loads: if the load fails, the next opening reuses this window instead
    // of creating a second one.
    studioWindow = window;
    window.on('closed', () => {
      if (studioWindow === window) studioWindow = null;
    });
    if (app.isDev) logStudio(window);
    await window.load(address);
    return window;
  },
);

const closeStudioWindow = inTurn(async () => {
  const window = studioWindow;
  // Cleared before the close, so the next opening creates a new window even if this close fails.
  studioWindow = null;
  await window?.close();
});

export const studioEditPath = ({ folders }: Application, projectId: unknown): string => {
  // The id becomes part of a file name, so path separators and the empty string are refused:
  // 'film_1' passes, 'a/b' throws.
  if (typeof projectId !== 'string' || !/^[A-Za-z0-9_\-.]+$/.test(projectId))
    throw new Error('invalid projectId');
  const folder = join(folders.userData, 'saved_projects');
  mkdirSync(folder, { recursive: true });
  return join(folder, `${projectId}.studio.json`);
};

/** The one Studio export that may run at a time. */
export const studioExport: { process: ChildProcess | null } = { process: null };

export const studioChannels: Feature = (app) => ({
  'open-studio': async (_caller, payload) => {
    await openStudioWindow(app, payload);
    return { ok: true };
  },
  'close-studio': async () => {
    await closeStudioWindow();
    return { ok: true };
  },
  'studio-save-edit': (_caller, { projectId, data }) => {
    try {
      atomicWrite(studioEditPath(app, projectId), JSON.stringify(data));
      return { ok: true };
    } catch (error) {
      // A refused id and a failed write both come back to the page as a message, not as a rejected
      // call.
      return { ok: false, error: (error as Error).message };
    }
  },
  'studio-load-edit': (_caller, { projectId }) => {
    try {
      return readJson(studioEditPath(app, projectId));
    } catch {
      // The page gets null for a refused id just as for a read that throws.
      return null;
    }
  },
  'studio-export-cancel': () => {
    // The answer is ok even when no export is running, and it does not wait for the process to
    // end.
    studioExport.process?.kill();
    return { ok: true };
  },
});

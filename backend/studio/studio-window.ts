/*
 * Keeps the one Studio window: opens it with a payload, reuses it while it is open, and closes it.
 * The window is held in a module variable that openings, closings and the window's own closed
 * event change. Openings and closings share one queue, so neither sees the other half done.
 */
import type { StudioPayload } from '../../common/bridge/studio.ts';
import { takeTurns } from '../../shell/turns.ts';
import type { Page, ShellWindow } from '../../shell/types.ts';
import type { Application } from '../application.ts';
import type { Feature } from '../channels.ts';
import { DEVELOPMENT_ADDRESS, placeOf, TRUSTED_ADDRESS } from '../main-window.ts';
import { decidePopup } from '../windows/popup-policy.ts';
import { isStudioExporting } from './studio-export.ts';

/** The second window, in which a finished film's clips are edited. */

let studioWindow: ShellWindow | null = null;

/** Null while none is open. */
export const studioPage = (): Page | null => studioWindow?.page ?? null;

/**
 * The payload travels as encoded JSON behind the #, a part of the address that a browser does not
 * send to a server. Without a payload the page gets an empty object.
 */
const studioAddress = ({ isDev }: Application, payload?: StudioPayload): string => {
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
    // The window may only go to addresses that begin with the folder its own page came from.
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

/** At most one: an open Studio starts afresh with the new payload, but never while it exports. */
export const openStudioWindow = inTurn(
  async (app: Application, payload?: StudioPayload): Promise<ShellWindow> => {
    const address = studioAddress(app, payload);
    if (studioWindow) {
      // During an export the open page stays as it is and the new payload is dropped; the window
      // only comes to the front.
      if (!isStudioExporting()) await studioWindow.load(address);
      await studioWindow.focus();
      return studioWindow;
    }
    const window = await createStudioWindow(app, new URL('.', address).href);
    // Stored before the page loads, so a load that fails leaves a window that the next opening can
    // use again.
    studioWindow = window;
    window.on('closed', () => {
      // A late event from an older window must not clear the reference to a newer one.
      if (studioWindow === window) studioWindow = null;
    });
    if (app.isDev) logStudio(window);
    await window.load(address);
    return window;
  },
);

const closeStudioWindow = inTurn(async () => {
  const window = studioWindow;
  // Cleared before the closing, so studioPage already answers null while the window goes away.
  studioWindow = null;
  await window?.close();
});

export const studioWindowChannels: Feature = (app) => ({
  'open-studio': async (_caller, payload) => {
    await openStudioWindow(app, payload);
    return { ok: true };
  },
  'close-studio': async () => {
    await closeStudioWindow();
    return { ok: true };
  },
});

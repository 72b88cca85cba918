import { once } from 'node:events';
import { setTimeout as pause } from 'node:timers/promises';
import { type Browser, startBrowser } from './browser.ts';
import type { Params } from './devtools.ts';
import { createDisplays } from './displays.ts';
import { createMessages, type MessageHandler } from './messages.ts';
import { EMPTY_PAGE, type SchemeHandler, startServer } from './server.ts';
import type { Rectangle, SeenPointer, ShellWindow, WindowOptions } from './types.ts';
import { createWindow, type ManagedWindow, type WindowParts } from './window.ts';
import { centred, type Target } from './window-frame.ts';

/** The desktop shell: windows drawn by an installed browser, run by this process. */

export interface ShellOptions {
  /** The application's, for the desktop. */
  name: string;
  /** The pages' host name; their storage belongs to it. */
  host: string;
  /** The folder of the pages' files. */
  pages: string;
  profile: string;
  headless: boolean;
  devtoolsPort?: number;
  /** The browser's tools for developers may open. */
  inspectable: boolean;
  /** The browser starts with this window at once; the first that is opened takes it over. */
  firstWindow: Pick<WindowOptions, 'width' | 'height' | 'background'>;
  pageScript: string;
  pageValues: unknown;
  /** Complete before a window opens. */
  handlers: ReadonlyMap<string, MessageHandler>;
  media: SchemeHandler;
  /** The last window closed, or the browser ended. */
  onAllClosed: () => void;
}

export interface Shell {
  /** A window on an empty page of its background's colour; it shows what it is then told to load. */
  openWindow: (options: WindowOptions) => Promise<ShellWindow>;
  /** Where the pointer was last seen over one of the windows, on the screen. */
  pointer: () => SeenPointer | null;
  /** The free part of the display that shows most of an area. */
  workAreaFor: (area: Rectangle) => Rectangle;
  /** Settles once the pages have saved what they hold and the browser has ended, or took too long. */
  close: () => Promise<void>;
}

interface TargetInfo {
  targetId: string;
  type: string;
  url: string;
  openerId?: string;
}

/** So long may pages take to save what they hold when the application ends. */
const LEAVING_MS = 20_000;
/** So long may the browser take to write its own storage; it goes with this process at the latest. */
const ENDING_MS = 5000;

export const startShell = async (options: ShellOptions): Promise<Shell> => {
  const { host, headless, handlers, pageScript, pageValues } = options;
  const messages = createMessages();
  const server = await startServer({
    host,
    pages: options.pages,
    messages,
    media: options.media,
  });
  const windows = new Map<string, ManagedWindow>();
  const displays = createDisplays();
  /** No window is larger than the display's free area, nor must it grow beyond that. */
  const fitted = (asked: WindowOptions): WindowOptions => {
    const area = displays.primary();
    return {
      ...asked,
      width: Math.min(asked.width, area.width),
      height: Math.min(asked.height, area.height),
      minWidth: Math.min(asked.minWidth, area.width),
      minHeight: Math.min(asked.minHeight, area.height),
    };
  };
  let pointer: SeenPointer | null = null;
  /** Windows that were asked for and have not appeared yet, in the order of asking. */
  const awaited: ((target: Target) => void)[] = [];
  let browser: Browser | null = null;

  const partsOf = ({ devtools }: Browser): WindowParts => ({
    devtools,
    server,
    messages,
    host,
    handlers,
    pageScript,
    pageValues,
    inspectable: options.inspectable,
    fitted,
    onPointer: (seen) => {
      pointer = seen;
    },
  });

  const attached = async (running: Browser, info: TargetInfo, target: Target) => {
    const { devtools } = running;
    const isInspector = options.inspectable && info.url.startsWith('devtools:');
    if (info.type !== 'page' || isInspector) {
      await devtools.session(target.sessionId).send('Runtime.runIfWaitingForDebugger');
      return;
    }
    const popup = info.openerId && windows.get(info.openerId)?.takePopup(target);
    if (popup) {
      windows.set(target.targetId, popup);
      return;
    }
    const next = info.openerId ? undefined : awaited.shift();
    if (next) next(target);
    // The browser opened it on its own account.
    else await devtools.send('Target.closeTarget', { targetId: target.targetId });
  };

  const watch = (running: Browser) => {
    const { devtools } = running;
    devtools.on('Target.attachedToTarget', (params) => {
      const info = params.targetInfo as TargetInfo;
      const target = { targetId: info.targetId, sessionId: String(params.sessionId) };
      attached(running, info, target).catch(() => {});
    });
    devtools.on('Target.targetDestroyed', ({ targetId }) => {
      const window = windows.get(String(targetId));
      if (!window) return;
      windows.delete(String(targetId));
      window.ended();
      if (windows.size === 0) options.onAllClosed();
    });
    devtools.onClosed(() => {
      const open = [...windows.values()];
      windows.clear();
      for (const window of open) window.ended();
      if (open.length > 0) options.onAllClosed();
    });
    // Whatever way led there: the user meets the application, not the browser.
    const closeInspector = (params: Params) => {
      const { targetId, url } = params.targetInfo as TargetInfo;
      if (!options.inspectable && url.startsWith('devtools:'))
        devtools.send('Target.closeTarget', { targetId }).catch(() => {});
    };
    devtools.on('Target.targetCreated', closeInspector);
    devtools.on('Target.targetInfoChanged', closeInspector);
    const follow = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };
    devtools.send('Target.setDiscoverTargets', { discover: true }).catch(() => {});
    devtools.send('Target.setAutoAttach', follow).catch(() => {});
  };

  /** Opens on the shell's empty page, so that the script is there before the page's own code. */
  const openEmpty = (wanted: ShellOptions['firstWindow']): Promise<Target> =>
    new Promise((resolve, reject) => {
      awaited.push(resolve);
      const { width, height, background } = wanted;
      const address = `http://${host}${EMPTY_PAGE}?color=${encodeURIComponent(background)}`;
      if (!browser) {
        browser = startBrowser({
          name: options.name,
          profile: options.profile,
          host,
          port: server.port,
          headless,
          devtoolsPort: options.devtoolsPort,
          address,
          width,
          height,
        });
        browser.process.once('error', reject);
        watch(browser);
      } else if (headless) {
        const params = { url: address, newWindow: true, width, height };
        browser.devtools.send('Target.createTarget', params).catch(reject);
      } else browser.openWindow(address, width, height);
      const { devtools, process } = browser;
      devtools.onClosed(() => reject(new Error(`${process.spawnfile} ended without a window`)));
    });

  let first: Promise<Target> | null = openEmpty(options.firstWindow);
  // Whoever opens the first window learns of its failure.
  first.catch(() => {});

  return {
    pointer: () => pointer,
    workAreaFor: displays.areaFor,
    openWindow: async (asked) => {
      const opening = first ?? openEmpty(asked);
      first = null;
      const target = await opening;
      if (!browser) throw new Error('The browser has ended');
      const session = browser.devtools.session(target.sessionId);
      const [window] = await Promise.all([
        createWindow(partsOf(browser), target, asked),
        displays.refresh(session),
      ]);
      windows.set(target.targetId, window);
      window.on('focus', () => displays.refresh(session));
      // The window finds its place while its page loads.
      window.setBounds(centred(fitted(asked), displays.primary())).catch(() => {});
      return window;
    },
    close: async () => {
      const running = browser?.process;
      if (!browser || !running || running.exitCode !== null || running.signalCode !== null) return;
      const { devtools } = browser;
      const ended = once(running, 'exit');
      for (const { target } of windows.values())
        devtools
          .session(target.sessionId)
          .send('Page.close')
          .catch(() => {});
      const latest = Date.now() + LEAVING_MS;
      while (windows.size > 0 && Date.now() < latest) await pause(10);
      server.close();
      devtools.send('Browser.close').catch(() => {});
      await Promise.race([ended, pause(ENDING_MS)]);
    },
  };
};

import type { Devtools, DevtoolsSession, Params } from './devtools.ts';
import type { MessageHandler, Messages } from './messages.ts';
import type { Server } from './server.ts';
import type {
  ConsoleMessage,
  Page,
  PopupOptions,
  Rectangle,
  ShellWindow,
  WindowEvents,
  WindowOptions,
} from './types.ts';

/** One window of the browser, driven as a window of the application. */

export interface WindowParts {
  devtools: Devtools;
  server: Server;
  messages: Messages;
  host: string;
  handlers: ReadonlyMap<string, MessageHandler>;
  /** Runs before the pages' own code, inside a function that holds `shellPage`. */
  pageScript: string;
  pageValues: unknown;
}

export interface Target {
  targetId: string;
  sessionId: string;
}

export interface ManagedWindow extends ShellWindow {
  target: Target;
  /** The pop-up that the page was just allowed to open. */
  takeAllowedPopup: () => { name: string; options: PopupOptions } | null;
  ended: () => void;
}

interface Bounds {
  left: number;
  top: number;
  width: number;
  height: number;
  windowState: 'normal' | 'minimized' | 'maximized' | 'fullscreen';
}

const LEVELS: Record<string, number> = { warning: 2, error: 3, assert: 3, info: 1, log: 1 };

const consoleMessage = (params: Params): ConsoleMessage => {
  const args = (params.args ?? []) as { value?: unknown; description?: string }[];
  const frames = (params.stackTrace as { callFrames?: { url: string; lineNumber: number }[] })
    ?.callFrames;
  return {
    level: LEVELS[String(params.type)] ?? 0,
    text: args.map(({ value, description }) => String(description ?? value)).join(' '),
    source: frames?.[0]?.url ?? '',
    line: (frames?.[0]?.lineNumber ?? -1) + 1,
  };
};

const uncaughtMessage = (params: Params): ConsoleMessage => {
  const details = params.exceptionDetails as {
    text: string;
    url?: string;
    lineNumber: number;
    exception?: { description?: string };
  };
  return {
    level: 3,
    text: `${details.text} ${details.exception?.description ?? ''}`.trim(),
    source: details.url ?? '',
    line: details.lineNumber + 1,
  };
};

let lastWindowId = 0;

/** Everything of a window that does not depend on what it shows. */
const createFrame = (devtools: Devtools, session: DevtoolsSession, target: Target) => {
  const listeners = new Map<string, Set<(...args: never[]) => void>>();
  const state = { destroyed: false, focused: false, shown: 'normal' as Bounds['windowState'] };

  const emit = <E extends keyof WindowEvents>(event: E, ...args: WindowEvents[E]) => {
    for (const listener of [...(listeners.get(event) ?? [])]) listener(...(args as never[]));
  };

  const windowId = async (): Promise<number> => {
    const params = { targetId: target.targetId };
    return (await devtools.send<{ windowId: number }>('Browser.getWindowForTarget', params))
      .windowId;
  };
  const change = async (bounds: Partial<Bounds>) =>
    devtools.send('Browser.setWindowBounds', { windowId: await windowId(), bounds });
  const changeState = async (windowState: Bounds['windowState']) => {
    // The browser goes from one special state to another only by way of the normal one.
    if (state.shown !== 'normal' && windowState !== 'normal')
      await change({ windowState: 'normal' });
    await change({ windowState });
    const before = state.shown;
    state.shown = windowState;
    if (before === 'maximized' && windowState !== 'maximized') emit('unmaximize');
    if (windowState === 'maximized') emit('maximize');
    if (windowState === 'minimized') emit('hide');
    if (before === 'minimized') emit('show');
  };

  const frame = {
    get destroyed() {
      return state.destroyed;
    },
    get focused() {
      return state.focused;
    },
    get visible() {
      return !state.destroyed && state.shown !== 'minimized';
    },
    get minimized() {
      return state.shown === 'minimized';
    },
    get maximized() {
      return state.shown === 'maximized';
    },
    on: (event: string, listener: (...args: never[]) => void) => {
      if (!listeners.has(event)) listeners.set(event, new Set());
      listeners.get(event)?.add(listener);
    },
    off: (event: string, listener: (...args: never[]) => void) => {
      listeners.get(event)?.delete(listener);
    },
    show: async () => {
      if (state.shown === 'minimized') await changeState('normal');
    },
    hide: () => changeState('minimized'),
    minimize: () => changeState('minimized'),
    maximize: () => changeState('maximized'),
    restore: () => changeState('normal'),
    focus: async () => {
      if (state.shown === 'minimized') await changeState('normal');
      await session.send('Page.bringToFront');
    },
    close: async () => {
      if (!state.destroyed)
        await devtools.send('Target.closeTarget', { targetId: target.targetId });
    },
    bounds: async (): Promise<Rectangle> => {
      const { bounds } = await devtools.send<{ bounds: Bounds }>('Browser.getWindowBounds', {
        windowId: await windowId(),
      });
      return { x: bounds.left, y: bounds.top, width: bounds.width, height: bounds.height };
    },
    setBounds: async ({ x, y, width, height }: Rectangle) => {
      if (state.shown !== 'normal') await changeState('normal');
      await change({ left: x, top: y, width, height });
    },
  };
  return { frame, emit, state };
};

export const createWindow = async (
  parts: WindowParts,
  target: Target,
  options: WindowOptions,
): Promise<ManagedWindow> => {
  const { devtools, server, messages } = parts;
  const session = devtools.session(target.sessionId);
  const { frame, emit, state } = createFrame(devtools, session, target);
  let page: Page | null = null;
  let allowedPopup: { name: string; options: PopupOptions } | null = null;

  const ownHandlers: Record<string, MessageHandler> = {
    'shell:window-event': (_caller, event) => {
      if (event === 'focus' || event === 'blur') state.focused = event === 'focus';
      emit(event as 'focus' | 'blur' | 'resize');
    },
    'shell:window-open': (_caller, address, name) => {
      const decision = options.decidePopup(String(address), String(name));
      if (!decision.allow) return null;
      const { width, height } = decision.popup;
      allowedPopup = { name: String(name), options: decision.popup };
      return `popup,width=${width},height=${height}`;
    },
    'shell:dropped-paths': (_caller, place) => droppedPaths(session, String(place)),
  };

  const { key, dismiss } = messages.admit({
    handlers: new Map([...parts.handlers, ...Object.entries(ownHandlers)]),
    onPage: (loaded) => {
      page = loaded;
      emit('page', loaded);
    },
  });

  session.on('Fetch.requestPaused', (params) => {
    const { requestId, request } = params as { requestId: string; request: { url: string } };
    const answer = (method: string, more: Params = {}) =>
      session.send(method, { requestId, ...more }).catch(() => {});
    if (request.url.startsWith('media:'))
      answer('Fetch.fulfillRequest', {
        responseCode: 307,
        responseHeaders: [{ name: 'Location', value: server.mediaAddress(request.url) }],
      });
    else if (options.mayNavigate(request.url) && !params.redirectedRequestId)
      answer('Fetch.continueRequest');
    else answer('Fetch.failRequest', { errorReason: 'Aborted' });
  });
  session.on('Runtime.consoleAPICalled', (params) => emit('console', consoleMessage(params)));
  session.on('Runtime.exceptionThrown', (params) => emit('console', uncaughtMessage(params)));
  session.on('Inspector.targetCrashed', () => session.send('Page.reload').catch(() => {}));

  const shellPage = { address: `http://${parts.host}`, key, values: parts.pageValues };
  const script = `{const shellPage=${JSON.stringify(shellPage)};\n${parts.pageScript}\n}`;
  const { name, value } = server.cookie;
  await Promise.all([
    session.send('Page.enable'),
    session.send('Runtime.enable'),
    session.send('Inspector.enable'),
    session.send('Fetch.enable', {
      patterns: [{ urlPattern: 'media:*' }, { urlPattern: '*', resourceType: 'Document' }],
    }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: script }),
    session.send('Network.setCookie', {
      name,
      value,
      url: `http://${parts.host}/`,
      httpOnly: true,
      sameSite: 'Strict',
    }),
    session.send('Runtime.runIfWaitingForDebugger'),
  ]);

  const window: ManagedWindow = Object.defineProperties(frame, {
    id: { value: ++lastWindowId },
    target: { value: target },
    page: { get: () => (page?.alive ? page : null) },
    load: {
      value: async (address: string) => {
        await session.send('Page.navigate', { url: address });
      },
    },
    takeAllowedPopup: {
      value: () => {
        const popup = allowedPopup;
        allowedPopup = null;
        return popup;
      },
    },
    ended: {
      value: () => {
        if (state.destroyed) return;
        state.destroyed = true;
        dismiss();
        emit('closed');
      },
    },
  }) as unknown as ManagedWindow;
  return window;
};

/** The browser knows the paths of the files that lie for a moment at this place of the page. */
const droppedPaths = async (session: DevtoolsSession, place: string): Promise<string[]> => {
  const { result } = await session.send<{ result: { objectId: string } }>('Runtime.evaluate', {
    expression: `window[${JSON.stringify(place)}]`,
  });
  const { result: members } = await session.send<{
    result: { name: string; value?: { objectId?: string } }[];
  }>('Runtime.getProperties', { objectId: result.objectId, ownProperties: true });
  const files = members.filter(({ name }) => /^\d+$/.test(name));
  return Promise.all(
    files.map(async ({ value }) => {
      const { path } = await session.send<{ path: string }>('DOM.getFileInfo', {
        objectId: value?.objectId,
      });
      return path;
    }),
  );
};

/** A pop-up of a page: that page draws into it, so it has no script and no messages of its own. */
export const createPopup = async (parts: WindowParts, target: Target): Promise<ManagedWindow> => {
  const session = parts.devtools.session(target.sessionId);
  const { frame, emit, state } = createFrame(parts.devtools, session, target);
  session.on('Fetch.requestPaused', (params) => {
    const { requestId, request } = params as { requestId: string; request: { url: string } };
    const location = { name: 'Location', value: parts.server.mediaAddress(request.url) };
    session
      .send('Fetch.fulfillRequest', { requestId, responseCode: 307, responseHeaders: [location] })
      .catch(() => {});
  });
  await Promise.all([
    session.send('Fetch.enable', { patterns: [{ urlPattern: 'media:*' }] }),
    session.send('Runtime.runIfWaitingForDebugger'),
  ]);
  return Object.defineProperties(frame, {
    id: { value: ++lastWindowId },
    target: { value: target },
    page: { value: null },
    load: { value: async () => {} },
    takeAllowedPopup: { value: () => null },
    ended: {
      value: () => {
        if (state.destroyed) return;
        state.destroyed = true;
        emit('closed');
      },
    },
  }) as unknown as ManagedWindow;
};

import { browserMessage, consoleMessage, uncaughtMessage } from './console-messages.ts';
import type { Devtools, DevtoolsSession, Params } from './devtools.ts';
import type { MessageHandler, Messages } from './messages.ts';
import { POPUP_PAGE, type Server } from './server.ts';
import type {
  Page,
  Point,
  PopupOptions,
  Rectangle,
  SeenPointer,
  ShellWindow,
  WindowOptions,
} from './types.ts';
import { type Areas, centred, createFrame, type Target } from './window-frame.ts';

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
  inspectable: boolean;
  /** A size as far as the display holds it. */
  fitted: (options: WindowOptions) => WindowOptions;
  /** The pointer moved over one of the windows, in screen coordinates. */
  onPointer: (pointer: SeenPointer) => void;
}

export interface ManagedWindow extends ShellWindow {
  target: Target;
  /** Makes the pop-up that the page was just allowed to open; null: it was allowed none. */
  takePopup: (opened: Target) => ManagedWindow | null;
  noticed: (event: string, areas: Areas) => void;
  ended: () => void;
}

interface AllowedPopup {
  name: string;
  options: PopupOptions;
  place: Rectangle;
  /** Since the process began; by then it is there, or never comes. */
  latest: number;
}

/** Longer than any page waits for its pop-up. */
const POPUP_MS = 20_000;

let lastWindowId = 0;

const INTERCEPTED = [{ urlPattern: 'media:*' }, { urlPattern: '*', resourceType: 'Document' }];

/** Sends media addresses on to the server, and stops navigations that may not be. */
const answerRequests = (
  session: DevtoolsSession,
  server: Server,
  mayNavigate: (address: string) => boolean,
): void => {
  session.on('Fetch.requestPaused', (params) => {
    const { requestId, request } = params as { requestId: string; request: { url: string } };
    const answer = (method: string, more: Params = {}) =>
      session.send(method, { requestId, ...more }).catch(() => {});
    if (request.url.startsWith('media:'))
      answer('Fetch.fulfillRequest', {
        responseCode: 307,
        responseHeaders: [{ name: 'Location', value: server.mediaAddress(request.url) }],
      });
    else if (mayNavigate(request.url) && !params.redirectedRequestId)
      answer('Fetch.continueRequest');
    else answer('Fetch.failRequest', { errorReason: 'Aborted' });
  });
};

export const createWindow = async (
  parts: WindowParts,
  target: Target,
  options: WindowOptions,
): Promise<ManagedWindow> => {
  const { devtools, server, messages } = parts;
  const session = devtools.session(target.sessionId);
  const { frame, emit, state, noticed } = createFrame(devtools, session, target, () =>
    parts.fitted(options),
  );
  const popups = new Map<string, ManagedWindow>();
  let page: Page | null = null;
  /** They appear in the order in which the page opens them. */
  let allowedPopups: AllowedPopup[] = [];
  const dropOverdue = () => {
    allowedPopups = allowedPopups.filter(({ latest }) => latest > performance.now());
  };
  /** Nobody draws them any more, and their names are free for the next page at once. */
  const closePopups = () => {
    allowedPopups = [];
    for (const popup of popups.values()) {
      popup.close().catch(() => {});
      popup.ended();
    }
  };

  const ownHandlers: Record<string, MessageHandler> = {
    'shell:window-event': (_caller, name, event, areas) => {
      const notice = name === '' ? noticed : popups.get(String(name))?.noticed;
      notice?.(String(event), areas as Areas);
    },
    'shell:pointer': (_caller, point, name) =>
      parts.onPointer({ ...(point as Point), by: popups.get(String(name)) ?? window }),
    'shell:window-open': (_caller, address, name, asked) => {
      dropOverdue();
      // The same one is on its way.
      if (allowedPopups.some((popup) => popup.name === name)) return null;
      const decision = options.decidePopup(String(address), String(name));
      if (!decision.allow) return null;
      const { popup } = decision;
      const size = { ...popup, ...(asked as Partial<Rectangle>) };
      const place = { ...centred(size, state.outer), ...(asked as Partial<Rectangle>) };
      const latest = performance.now() + POPUP_MS;
      allowedPopups.push({ name: String(name), options: popup, place, latest });
      return { title: popup.title, background: popup.background, place };
    },
    'shell:edit': (_caller, name, command) => {
      const { sessionId } = (popups.get(String(name)) ?? window).target;
      return editAt(devtools.session(sessionId), String(command));
    },
    'shell:dropped-paths': (_caller, place) => droppedPaths(session, String(place)),
  };

  const { key, dismiss } = messages.admit({
    handlers: new Map([...parts.handlers, ...Object.entries(ownHandlers)]),
    address: async () => {
      const { targetInfo } = await devtools.send<{ targetInfo: { url: string } }>(
        'Target.getTargetInfo',
        { targetId: target.targetId },
      );
      return targetInfo.url;
    },
    onPage: (loaded) => {
      page = loaded;
      loaded.onGone(closePopups);
      // The mouse's back button would lead to the empty page that the window began with.
      session.send('Page.resetNavigationHistory').catch(() => {});
      emit('page', loaded);
    },
  });

  answerRequests(session, server, options.mayNavigate);
  session.on('Runtime.consoleAPICalled', (params) => emit('console', consoleMessage(params)));
  session.on('Runtime.exceptionThrown', (params) => emit('console', uncaughtMessage(params)));
  session.on('Log.entryAdded', (params) => emit('console', browserMessage(params)));
  devtools.on('Target.targetCrashed', ({ targetId, status, errorCode }) => {
    if (targetId !== target.targetId) return;
    emit('crashed', String(status), Number(errorCode));
    session.send('Page.reload').catch(() => {});
  });

  const { host, inspectable, pageValues: values } = parts;
  const shellPage = { address: `http://${host}`, key, inspectable, values };
  const script = `{const shellPage=${JSON.stringify(shellPage)};\n${parts.pageScript}\n}`;
  const { name, value } = server.cookie;
  await Promise.all([
    session.send('Page.enable'),
    session.send('Runtime.enable'),
    session.send('Log.enable'),
    session.send('Inspector.enable'),
    session.send('Fetch.enable', { patterns: INTERCEPTED }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: script }),
    session.send('Network.setCookie', {
      name,
      value,
      url: `http://${host}/`,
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
        const params = { url: address };
        const { loaderId, errorText } = await session.send<{
          loaderId?: string;
          errorText?: string;
        }>('Page.navigate', params);
        if (errorText) emit('load-failed', errorText, address);
        if (loaderId) return;
        // Only the fragment differs: the page would go on as it is.
        const expression = `location.replace(${JSON.stringify(address)}); location.reload()`;
        await session.send('Runtime.evaluate', { expression });
      },
    },
    openInspector: {
      value: async () => {
        await devtools.send('Target.openDevTools', { targetId: target.targetId });
      },
    },
    noticed: { value: noticed },
    takePopup: {
      value: (opened: Target) => {
        dropOverdue();
        const allowed = allowedPopups.shift();
        if (!allowed) return null;
        const { name } = allowed;
        const popup = createPopup(parts, opened, allowed);
        popups.set(name, popup);
        popup.on('closed', () => popups.get(name) === popup && popups.delete(name));
        options.onPopup?.(popup, name);
        return popup;
      },
    },
    ended: {
      value: () => {
        if (state.destroyed) return;
        state.destroyed = true;
        closePopups();
        dismiss();
        emit('closed');
      },
    },
  }) as unknown as ManagedWindow;
  return window;
};

/** As if the user had typed the shortcut: a page by itself may not read the clipboard. */
const editAt = async (session: DevtoolsSession, command: string): Promise<void> => {
  const key = { key: 'Unidentified', commands: [command] };
  await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
  await session.send('Input.dispatchKeyEvent', { type: 'keyUp', key: key.key });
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
const createPopup = (
  parts: WindowParts,
  target: Target,
  { options, place }: AllowedPopup,
): ManagedWindow => {
  const session = parts.devtools.session(target.sessionId);
  const { frame, emit, state, noticed } = createFrame(
    parts.devtools,
    session,
    target,
    () => options,
  );
  const ownPage = `http://${parts.host}${POPUP_PAGE}?`;
  answerRequests(session, parts.server, (address) => address.startsWith(ownPage));
  // The page goes on at once, and what it asks of the window comes after these.
  Promise.all([
    session.send('Fetch.enable', { patterns: INTERCEPTED }),
    session.send('Runtime.runIfWaitingForDebugger'),
    frame.setBounds(place),
    options.hidden && frame.hide(),
  ]).catch(() => {});
  return Object.defineProperties(frame, {
    id: { value: ++lastWindowId },
    target: { value: target },
    page: { value: null },
    load: { value: async () => {} },
    openInspector: { value: async () => {} },
    noticed: { value: noticed },
    takePopup: { value: () => null },
    ended: {
      value: () => {
        if (state.destroyed) return;
        state.destroyed = true;
        emit('closed');
      },
    },
  }) as unknown as ManagedWindow;
};

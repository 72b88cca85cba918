import { replaceBrowserMenu } from './edit-menu.ts';
import type { Transport } from './transport.ts';

/** Makes the browser's window behave as the application's own. */

/** With Control or Command; the capitals with Shift as well. */
const SHORTCUTS_OF_THE_BROWSER = new Set('defghjklnopstuABCDEGIJKMNOPSTUY+-=_0');

/** A reload would empty a pop-up: nothing but its opener's drawing is in it. */
const isReload = ({ key }: KeyboardEvent, held: boolean): boolean =>
  key === 'F5' || (held && key.toLowerCase() === 'r');

const isBrowserShortcut = (event: KeyboardEvent, watched: Window): boolean => {
  const held = event.ctrlKey || event.metaKey;
  const letter = event.shiftKey ? event.key.toUpperCase() : event.key.toLowerCase();
  return (
    (held && SHORTCUTS_OF_THE_BROWSER.has(letter)) ||
    (watched !== window && isReload(event, held)) ||
    (event.altKey && /^([defh]|ArrowLeft|ArrowRight|Home)$/i.test(event.key)) ||
    /^F(1|3|6|7|10|11|12)$/.test(event.key) ||
    (held && event.shiftKey && event.key === 'Delete')
  );
};

/** The page's handlers come first: for them the key is not cancelled yet. */
const cancelAfterThePage = (watched: Window, event: KeyboardEvent): void => {
  const cancel = () => event.preventDefault();
  watched.addEventListener('keydown', cancel, { once: true });
  // A handler that lets nobody else hear the key keeps it from the browser too.
  for (const name of ['stopPropagation', 'stopImmediatePropagation'] as const) {
    const stop = event[name].bind(event);
    event[name] = () => {
      cancel();
      stop();
    };
  }
};

const keepBrowserAway = (watched: Window): void => {
  watched.addEventListener(
    'keydown',
    (event) => isBrowserShortcut(event, watched) && cancelAfterThePage(watched, event),
    true,
  );
  const keepSize = (event: WheelEvent) => event.ctrlKey && event.preventDefault();
  watched.addEventListener('wheel', keepSize, { passive: false });
};

/** A page's own window has the empty name, its pop-ups have theirs. */
type TakeOver = (watched: Window, name: string) => void;

interface Area {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** A pop-up that the application allows. */
interface AllowedPopup {
  title: string;
  background: string;
  place: Area;
}

const SIDES = { left: 'x', top: 'y', width: 'width', height: 'height' } as const;

/** The place and size that a call to open a window asks for. */
const askedArea = (features: string): Partial<Area> => {
  const area: Partial<Area> = {};
  for (const [, name, value] of features.matchAll(/(left|top|width|height)=(-?\d+)/g))
    area[SIDES[name as keyof typeof SIDES]] = Number(value);
  return area;
};

/** The application decides on every window that the page wants to open. */
const askBeforeOpening = (transport: Transport, takeOver: TakeOver): void => {
  const open = window.open.bind(window);
  window.open = (address = '', name = '', features = '') => {
    const url = address === '' ? 'about:blank' : new URL(address, document.baseURI).href;
    const asked = [String(url), String(name), askedArea(features)];
    const popup = transport.sync('shell:window-open', asked) as AllowedPopup | null;
    if (!popup) return null;
    const { x, y, width, height } = popup.place;
    const place = `popup,left=${x},top=${y},width=${width},height=${height}`;
    // Without a name: one that an earlier page gave would lead to that page's window.
    const opened = open('about:blank', '', place);
    if (!opened) return null;
    opened.document.title = popup.title;
    opened.document.documentElement.style.background = popup.background;
    const icon = document.querySelector<HTMLLinkElement>('link[rel=icon]');
    if (icon) opened.document.head.append(Object.assign(icon.cloneNode(), { href: icon.href }));
    takeOver(opened, name);
    return opened;
  };
  const openLink = (event: MouseEvent) => {
    const link = (event.target as Element | null)?.closest?.('a[href]') as HTMLAnchorElement | null;
    const wantsWindow = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey;
    if (!link || event.defaultPrevented || (!wantsWindow && link.target !== '_blank')) return;
    event.preventDefault();
    window.open(link.href, '');
  };
  addEventListener('click', openLink);
  addEventListener('auxclick', openLink);
};

const WATCH_EVERY_MS = 200;
const POINTER_EVERY_MS = 40;

/** Tells the shell where a window lies and what happens to it; the browser has no event for moves. */
const reportWindow = (transport: Transport, watched: Window, name: string): void => {
  let known = '';
  const report = (event: string) => {
    const { screenX, screenY, outerWidth, outerHeight, innerWidth, innerHeight } = watched;
    const border = Math.max(0, (outerWidth - innerWidth) / 2);
    const outer = { x: screenX, y: screenY, width: outerWidth, height: outerHeight };
    const content = {
      x: screenX + border,
      y: screenY + Math.max(0, outerHeight - innerHeight - border),
      width: innerWidth,
      height: innerHeight,
    };
    known = [screenX, screenY, outerWidth, outerHeight].join();
    transport.message('shell:window-event', [name, event, { outer, content }]);
  };
  const watch = setInterval(() => {
    if (watched.closed) return clearInterval(watch);
    const { screenX, screenY, outerWidth, outerHeight } = watched;
    if ([screenX, screenY, outerWidth, outerHeight].join() !== known) report('move');
  }, WATCH_EVERY_MS);
  let pointerAt = 0;
  watched.addEventListener('mousemove', ({ screenX, screenY, timeStamp, isTrusted }) => {
    if (!isTrusted || timeStamp - pointerAt < POINTER_EVERY_MS) return;
    pointerAt = timeStamp;
    transport.message('shell:pointer', [{ x: screenX, y: screenY }, name]);
  });
  watched.addEventListener('focus', () => report('focus'));
  watched.addEventListener('blur', () => report('blur'));
  watched.addEventListener('resize', () => report('resize'));
  watched.document.addEventListener('visibilitychange', () => report('visibility'));
  report(watched.document.hasFocus() ? 'focus' : 'move');
};

/** Answers the path of a file that was dropped on the page. */
const findDroppedPaths = (transport: Transport): ((file: unknown) => string) => {
  const paths = new WeakMap<object, string>();
  addEventListener(
    'drop',
    async (event) => {
      const files = [...(event.dataTransfer?.files ?? [])];
      if (!event.isTrusted || files.length === 0) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      const { target, clientX, clientY, altKey, ctrlKey, metaKey, shiftKey } = event;
      const place = `dropped-${crypto.randomUUID()}`;
      Object.defineProperty(window, place, { value: files, configurable: true });
      const found = (await transport
        .request('shell:dropped-paths', [place])
        .catch(() => [])) as string[];
      delete (window as unknown as Record<string, unknown>)[place];
      const dataTransfer = new DataTransfer();
      files.forEach((file, index) => {
        paths.set(file, found[index] ?? '');
        dataTransfer.items.add(file);
      });
      const again = { bubbles: true, cancelable: true, composed: true, dataTransfer };
      const held = { clientX, clientY, altKey, ctrlKey, metaKey, shiftKey };
      target?.dispatchEvent(new DragEvent('drop', { ...again, ...held }));
    },
    true,
  );
  return (file) => (typeof file === 'object' && file !== null && paths.get(file)) || '';
};

export const prepareWindow = (
  transport: Transport,
  inspectable: boolean,
): { droppedPath: (file: unknown) => string } => {
  const takeOver: TakeOver = (watched, name) => {
    reportWindow(transport, watched, name);
    if (inspectable) return;
    keepBrowserAway(watched);
    replaceBrowserMenu(watched, (command) => transport.message('shell:edit', [name, command]));
  };
  takeOver(window, '');
  askBeforeOpening(transport, takeOver);
  return { droppedPath: findDroppedPaths(transport) };
};

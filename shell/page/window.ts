/*
 * Ties a browser window to the shell. For each window it takes over, it sends place, focus and
 * pointer messages over the transport under that window's name. Unless the page is inspectable, it
 * also holds back browser shortcuts, wheel zoom and the browser's menu. prepareWindow is the
 * entry: it takes over the page's own window first and then hands the same takeOver function to
 * the code that answers window requests. Dropped files take another path, where a drop is held
 * until the shell has named the files and is then dispatched again.
 */
import { replaceBrowserMenu } from './edit-menu.ts';
import { answerWindowRequests, type OpenPopup, type TakeOver } from './popups.ts';
import type { PageParameters, Transport } from './transport.ts';

/** Makes the browser's window behave as the application's own. */

/** With Control or Command; the capitals with Shift as well. */
const SHORTCUTS_OF_THE_BROWSER = new Set('defghjklnopstuABCDEGIJKMNOPSTUY+-=_0');

/** A reload would empty a pop-up: nothing but its opener's drawing is in it. */
const isReload = ({ key }: KeyboardEvent, held: boolean): boolean =>
  key === 'F5' || (held && key.toLowerCase() === 'r');

const isBrowserShortcut = (event: KeyboardEvent, watched: Window): boolean => {
  const held = event.ctrlKey || event.metaKey;
  // Shift alone decides the case, so Caps Lock changes nothing: Control+S arrives as "S" under
  // Caps Lock and is still looked up as "s". Control+C passes, while Control+Shift+C is held back.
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
    // Bound before the property is replaced, because the native method needs the event as its
    // receiver. The replacement shadows it on this one event object.
    const stop = event[name].bind(event);
    event[name] = () => {
      cancel();
      stop();
    };
  }
};

const keepBrowserAway = (watched: Window): void => {
  // Listening in the capture phase lets this run before the page's elements hear the key, in time
  // to wrap the event's methods.
  watched.addEventListener(
    'keydown',
    (event) => isBrowserShortcut(event, watched) && cancelAfterThePage(watched, event),
    true,
  );
  // Control with the wheel zooms the page. Browsers may treat wheel listeners on a window as
  // passive and ignore preventDefault, hence the explicit option.
  const keepSize = (event: WheelEvent) => event.ctrlKey && event.preventDefault();
  watched.addEventListener('wheel', keepSize, { passive: false });
};

const WATCH_EVERY_MS = 200;
const POINTER_EVERY_MS = 40;

/** Tells the shell where a window lies and what happens to it; the browser has no event for moves. */
const reportWindow = (transport: Transport, watched: Window, name: string): void => {
  // The outer place and size last reported. Each report renews it, so the timer does not announce
  // a resize a second time as a move.
  let known = '';
  const report = (event: string) => {
    const { screenX, screenY, outerWidth, outerHeight, innerWidth, innerHeight } = watched;
    // Side borders count as equal, and the remaining height is put above the content. An outer
    // size of 816 by 639 around 800 by 600 gives a border of 8 and a top of 639 - 600 - 8 = 31.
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
    // Only a reported move restarts the interval, so steady movement still gets through about
    // every 40 ms.
    pointerAt = timeStamp;
    transport.message('shell:pointer', [{ x: screenX, y: screenY }, name]);
  });
  watched.addEventListener('focus', () => report('focus'));
  watched.addEventListener('blur', () => report('blur'));
  watched.addEventListener('resize', () => report('resize'));
  watched.document.addEventListener('visibilitychange', () => report('visibility'));
  // Gives the shell a first position at once and fills the remembered one, so the first tick stays
  // silent unless the window moved.
  report(watched.document.hasFocus() ? 'focus' : 'move');
};

/** Answers the path of a file that was dropped on the page. */
const findDroppedPaths = (transport: Transport): ((file: unknown) => string) => {
  const paths = new WeakMap<object, string>();
  addEventListener(
    'drop',
    async (event) => {
      // Copied before the first await, since the browser empties the transfer once the event is
      // over.
      const files = [...(event.dataTransfer?.files ?? [])];
      // The drop dispatched at the end is untrusted, so it passes here and reaches the page
      // instead of going round again.
      if (!event.isTrusted || files.length === 0) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      const { target, clientX, clientY, altKey, ctrlKey, metaKey, shiftKey } = event;
      const place = `dropped-${crypto.randomUUID()}`;
      // The request carries only this property's name. It must be configurable, or the delete
      // below would throw in a module.
      Object.defineProperty(window, place, { value: files, configurable: true });
      const found = (await transport
        .request('shell:dropped-paths', [place])
        .catch(() => [])) as string[];
      delete (window as unknown as Record<string, unknown>)[place];
      const dataTransfer = new DataTransfer();
      // Paths are matched to files by position. A failed request leaves the list empty, and each
      // file then gets the empty text.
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
  { address, inspectable }: PageParameters,
): { droppedPath: (file: unknown) => string; openPopup: OpenPopup } => {
  const takeOver: TakeOver = (watched, name) => {
    reportWindow(transport, watched, name);
    // An inspectable window still reports to the shell but keeps the browser's keys, zoom and
    // menu.
    if (inspectable) return;
    keepBrowserAway(watched);
    replaceBrowserMenu(watched, (command) => transport.message('shell:edit', [name, command]));
  };
  takeOver(window, '');
  return {
    droppedPath: findDroppedPaths(transport),
    openPopup: answerWindowRequests(transport, takeOver, address),
  };
};

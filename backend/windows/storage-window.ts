/*
 * Lets the owning page open a single Storage window, keeps it placed, reports its geometry back,
 * and passes pointer moves to the one of the two windows that lacks the focus. An owner must be
 * set first, or a created window is not taken up. The popup policy opens a queue, in which the
 * page's requests wait until the window exists; its creation then starts them in the order they
 * came. The owner, the window, the pressed state and the queue are module state that the policy,
 * the channels and the event listeners share.
 */
import type { ScreenArea, StorageWindowGeometry } from '../../common/bridge/shell.ts';
import type { Caller, Point, Rectangle, SeenPointer, ShellWindow } from '../../shell/types.ts';
import { type Application, push } from '../application.ts';
import type { Feature, Handlers } from '../channels.ts';
import type { PopupPolicy } from './popup-policy.ts';

/**
 * The Storage panel in a window of its own beside the main one. The main page draws it; here it is
 * allowed, placed and shown, and the window without the focus still feels the pointer.
 */

export const STORAGE_WINDOW_NAME = 'tovix-storage';

const MIN_WIDTH = 360;
const MIN_HEIGHT = 260;
const MAX_SIDE = 8000;
const HOVER_EVERY_MS = 40;

const within = (value: number, low: number, high: number): number =>
  Math.max(low, Math.min(value, high));

/** Keeps enough of the window on the display to take hold of it again. */
export const placeStorageWindow = (
  asked: ScreenArea,
  workAreaFor: (area: Rectangle) => Rectangle,
): Rectangle | null => {
  // The page may send no bounds at all; the coordinates are then undefined, fail the finite check
  // and give null.
  const { x, y, width, height } = asked ?? {};
  if (![x, y, width, height].every(Number.isFinite)) return null;
  const size = {
    width: Math.round(within(width, MIN_WIDTH, MAX_SIDE)),
    height: Math.round(within(height, MIN_HEIGHT, MAX_SIDE)),
  };
  // The size is clamped first because the limits on x depend on it. On an area 1920 wide that
  // begins at 0, a window 400 wide may start between -320 and 1840, which leaves 80 pixels of it
  // in view at either side. The top edge stays inside the area, at least 40 pixels above its
  // bottom.
  const area = workAreaFor({ x: Math.round(x), y: Math.round(y), ...size });
  return {
    x: Math.round(within(x, area.x - size.width + 80, area.x + area.width - 80)),
    y: Math.round(within(y, area.y, area.y + area.height - 40)),
    ...size,
  };
};

const contains = (area: Rectangle, { x, y }: Point): boolean =>
  x >= area.x && y >= area.y && x < area.x + area.width && y < area.y + area.height;

/** Passes the pointer's moves on to whichever of the two windows is not focused. */
export const createHoverForwarding = (
  main: ShellWindow,
  storage: ShellWindow,
  pointer: () => SeenPointer | null,
  isPressed: () => boolean,
) => {
  let last: { window: ShellWindow; point: Point } | null = null;
  let timer: ReturnType<typeof setInterval> | undefined;

  // Tells the window hovered last that the pointer is gone, unless a button is held, and forgets
  // it in either case.
  const leave = () => {
    if (last && !isPressed() && !last.window.destroyed) last.window.movePointer(null);
    last = null;
  };

  // Where the two windows overlap, the Storage window wins: a point within its outer area, frame
  // included, does not count as being over the main window.
  const hovered = (at: Point): ShellWindow | null => {
    if (storage.focused && contains(main.contentArea, at) && !contains(storage.outerArea, at))
      return main;
    return main.focused && contains(storage.contentArea, at) ? storage : null;
  };

  const step = () => {
    if (main.destroyed || storage.destroyed || !storage.visible) return leave();
    // Forgetting the last point without a message leaves a drag undisturbed, and makes the first
    // step after the release send the position again even if it has not changed.
    if (isPressed()) {
      last = null;
      return;
    }
    const at = pointer();
    const window = at && hovered(at);
    if (!window) return leave();
    if (last && last.window !== window) leave();
    if (at.by === window) {
      // Told once more that it moved, a page would let go of what was pressed just now.
      last = null;
      return;
    }
    const { x, y } = window.contentArea;
    const point = { x: Math.round(at.x - x), y: Math.round(at.y - y) };
    // With no last point the first comparison is undefined against a number, so the first move
    // over a window is sent; after that only a change of a whole pixel is.
    if (last?.point.x !== point.x || last.point.y !== point.y) window.movePointer(point);
    last = { window, point };
  };

  const stop = () => {
    clearInterval(timer);
    leave();
  };
  return {
    step,
    stop,
    start: () => {
      // Focus and show may both call this for one opening; stopping first keeps a single timer
      // running.
      stop();
      timer = setInterval(step, HOVER_EVERY_MS);
      timer.unref();
    },
  };
};

let owner: ShellWindow | null = null;
let storage: ShellWindow | null = null;
let pointerDown = false;
/** What the page asks of a window that is still on its way; null: none is. */
let awaiting: Act[] | null = null;

type Act = (window: ShellWindow) => Promise<void>;

const start = (act: Act, window: ShellWindow): void => {
  // Nobody waits for the result, so a rejection has to end here or it would go unhandled.
  act(window).catch(() => {});
};

const alive = (window: ShellWindow | null): ShellWindow | null =>
  window && !window.destroyed ? window : null;

const geometry = (): StorageWindowGeometry => ({
  main: alive(owner)?.contentArea ?? null,
  storage: alive(storage)?.contentArea ?? null,
  maximized: alive(storage)?.maximized ?? false,
});

const publish = (): void => push(alive(owner)?.page, 'storage-window-geometry', geometry());

const isOwner = ({ page }: Caller): boolean => page === alive(owner)?.page;

export const storageWindowPolicy: PopupPolicy = (address, name) => {
  if (address !== 'about:blank' || name !== STORAGE_WINDOW_NAME) return undefined;
  const open = alive(storage);
  if (open) {
    open.focus().catch(() => {});
    return { allow: false };
  }
  // A fresh queue also drops whatever was left by an earlier request that never led to a window.
  awaiting = [];
  return {
    allow: true,
    popup: {
      title: 'Storage',
      background: '#15171b',
      width: MIN_WIDTH,
      height: 500,
      minWidth: MIN_WIDTH,
      minHeight: MIN_HEIGHT,
      hidden: true,
    },
  };
};

/** Makes the window the owner of the Storage window that its page will open. */
export const ownStorageWindow = (main: ShellWindow): void => {
  owner = main;
  main.on('move', publish);
  main.on('resize', publish);
};

export const storageWindowCreated = (app: Application, window: ShellWindow): void => {
  const main = owner;
  if (!main) return;
  storage = window;
  // A press reported during an earlier Storage window must not hold back the moves in this one.
  pointerDown = false;
  const hover = createHoverForwarding(main, window, app.pointer, () => pointerDown);
  for (const event of ['move', 'resize', 'maximize', 'unmaximize'] as const)
    window.on(event, publish);
  for (const event of ['focus', 'show'] as const) window.on(event, hover.start);
  for (const event of ['blur', 'hide'] as const) window.on(event, hover.stop);
  main.on('focus', hover.start);
  main.on('blur', hover.stop);
  window.on('closed', () => {
    hover.stop();
    // The main window can outlive many Storage windows; its listeners would pile up if each one
    // did not take its own away.
    main.off('focus', hover.start);
    main.off('blur', hover.stop);
    if (storage === window) storage = null;
    publish();
  });
  publish();
  // Each queued act is started without waiting for the one before it to finish.
  for (const act of awaiting ?? []) start(act, window);
  awaiting = null;
};

const whenOpen = (caller: Caller, act: Act): void => {
  if (!isOwner(caller)) return;
  const window = alive(storage);
  // With neither a window nor a queue the act is dropped.
  if (window) start(act, window);
  else awaiting?.push(act);
};

export const storageWindowChannels: Feature = (app): Handlers => ({
  'storage-window-pointer': (caller, down) => {
    if (isOwner(caller)) pointerDown = down === true;
  },
  'storage-window-state': (caller) => (isOwner(caller) ? geometry() : null),
  'storage-window-bounds': (caller, bounds) =>
    whenOpen(caller, async (window) => {
      const place = placeStorageWindow(bounds, app.workAreaFor);
      if (place) await window.setBounds(place);
    }),
  'storage-window-show': (caller) =>
    whenOpen(caller, async (window) => {
      await window.show();
      publish();
    }),
  'storage-window-maximize': (caller) =>
    whenOpen(caller, (window) => (window.maximized ? window.restore() : window.maximize())),
});

import { setTimeout as pause } from 'node:timers/promises';
import type { Devtools, DevtoolsSession } from './devtools.ts';
import { takeTurns } from './turns.ts';
import type { Point, Rectangle, WindowEvents } from './types.ts';

/** A window's place, size, state and events, whatever it shows. */

export interface Target {
  targetId: string;
  sessionId: string;
}

interface Bounds {
  left: number;
  top: number;
  width: number;
  height: number;
  windowState: 'normal' | 'minimized' | 'maximized' | 'fullscreen';
}

interface MinimumSize {
  minWidth: number;
  minHeight: number;
}

export interface Areas {
  outer: Rectangle;
  content: Rectangle;
}

/** In the middle of an area. */
export const centred = (
  { width, height }: Pick<Rectangle, 'width' | 'height'>,
  area: Rectangle,
): Rectangle => ({
  x: area.x + Math.round((area.width - width) / 2),
  y: area.y + Math.round((area.height - height) / 2),
  width,
  height,
});

/** A desktop that does not know a state never gets there. */
const CHANGING_MS = 1000;
/** So long may a page take to close before it is asked again. */
const CLOSING_MS = 1000;

export const createFrame = (
  devtools: Devtools,
  session: DevtoolsSession,
  target: Target,
  minimum: () => MinimumSize,
) => {
  const listeners = new Map<string, Set<(...args: never[]) => void>>();
  const nowhere: Rectangle = { x: 0, y: 0, width: 0, height: 0 };
  const state = {
    destroyed: false,
    focused: false,
    shown: 'normal' as Bounds['windowState'],
    outer: nowhere,
    content: nowhere,
  };

  const emit = <E extends keyof WindowEvents>(event: E, ...args: WindowEvents[E]) => {
    for (const listener of [...(listeners.get(event) ?? [])]) listener(...(args as never[]));
  };

  const current = () =>
    devtools.send<{ windowId: number; bounds: Bounds }>('Browser.getWindowForTarget', {
      targetId: target.targetId,
    });
  const change = async (bounds: Partial<Bounds>) => {
    const { windowId } = await current();
    await devtools.send('Browser.setWindowBounds', { windowId, bounds });
  };

  const inTurn = takeTurns();

  /** Where a window goes that was placed while it was out of sight: the browser would show it. */
  let awaitedPlace: Rectangle | null = null;
  const takePlace = inTurn(async () => {
    const place = awaitedPlace;
    awaitedPlace = null;
    if (place && state.shown === 'normal') await move(place);
  });
  const move = ({ x, y, width, height }: Rectangle) => change({ left: x, top: y, width, height });

  const becomes = (shown: Bounds['windowState']) => {
    const before = state.shown;
    state.shown = shown;
    if (before === shown) return;
    if (before === 'maximized') emit('unmaximize');
    if (shown === 'maximized') emit('maximize');
    if (shown === 'minimized') emit('hide');
    if (before !== 'minimized') return;
    emit('show');
    takePlace().catch(() => {});
  };
  /** The user may have changed it by the system's own buttons. */
  const followState = async () => becomes((await current()).bounds.windowState);

  const changeState = async (wanted: Bounds['windowState']): Promise<void> => {
    await followState();
    if (state.shown === wanted) return;
    // The browser goes from one special state to another only by way of the normal one.
    if (state.shown !== 'normal' && wanted !== 'normal') await changeState('normal');
    const before = state.shown;
    await change({ windowState: wanted });
    // The desktop takes its time: what comes next must not meet the old state.
    const latest = Date.now() + CHANGING_MS;
    while (state.shown !== wanted && state.shown === before && Date.now() < latest) {
      await pause(10);
      await followState();
    }
  };
  /** A window that was large before it was minimized is large again. */
  const appear = async () => {
    await followState();
    if (state.shown === 'minimized') await changeState('normal');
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
    show: inTurn(appear),
    hide: inTurn(() => changeState('minimized')),
    maximize: inTurn(() => changeState('maximized')),
    restore: inTurn(() => changeState('normal')),
    focus: inTurn(async () => {
      await appear();
      await session.send('Page.bringToFront');
    }),
    close: async () => {
      while (!state.destroyed) {
        await devtools.send('Target.closeTarget', { targetId: target.targetId }).catch((error) => {
          if (!state.destroyed) throw error;
        });
        // A page that is just loading may come all the same: then it is told as well.
        const latest = Date.now() + CLOSING_MS;
        while (!state.destroyed && Date.now() < latest) await pause(10);
      }
    },
    get outerArea() {
      return state.outer;
    },
    get contentArea() {
      return state.content;
    },
    movePointer: (to: Point | null) => {
      const { x, y } = to ?? { x: -1, y: -1 };
      session.send('Input.dispatchMouseEvent', { type: 'mouseMoved', x, y }).catch(() => {});
    },
    setBounds: inTurn(async (place: Rectangle) => {
      await followState();
      if (state.shown === 'minimized') {
        awaitedPlace = place;
        return;
      }
      await changeState('normal');
      await move(place);
    }),
  };

  /** The browser knows no smallest size: a window that got smaller grows back. */
  const keepMinimum = inTurn(async () => {
    const { windowState, ...size } = (await current()).bounds;
    const width = Math.max(size.width, minimum().minWidth);
    const height = Math.max(size.height, minimum().minHeight);
    if (windowState !== 'normal' || (width === size.width && height === size.height)) return;
    await change({ width, height });
  });

  /** What the page noticed of its window. */
  const noticed = (event: string, { outer, content }: Areas) => {
    state.outer = outer;
    state.content = content;
    if (event === 'focus' || event === 'blur') state.focused = event === 'focus';
    if (event !== 'visibility') emit(event as 'focus' | 'blur' | 'resize' | 'move');
    if (event === 'move') return;
    followState().catch(() => {});
    if (event === 'resize') keepMinimum().catch(() => {});
  };
  return { frame, emit, state, noticed };
};

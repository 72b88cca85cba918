import type { Devtools, DevtoolsSession } from './devtools.ts';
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

  /** Changes happen in the order they were asked for, each after the one before it. */
  let lastChange: Promise<unknown> = Promise.resolve();
  const inTurn =
    <Args extends unknown[]>(act: (...args: Args) => Promise<unknown>) =>
    async (...args: Args): Promise<void> => {
      const done = lastChange.then(() => act(...args));
      lastChange = done.catch(() => {});
      await done;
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
    show: inTurn(async () => {
      if (state.shown === 'minimized') await changeState('normal');
    }),
    hide: inTurn(() => changeState('minimized')),
    maximize: inTurn(() => changeState('maximized')),
    restore: inTurn(() => changeState('normal')),
    focus: inTurn(async () => {
      if (state.shown === 'minimized') await changeState('normal');
      await session.send('Page.bringToFront');
    }),
    close: async () => {
      if (!state.destroyed)
        await devtools.send('Target.closeTarget', { targetId: target.targetId });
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
    setBounds: inTurn(async ({ x, y, width, height }: Rectangle) => {
      if (state.shown !== 'normal') await changeState('normal');
      await change({ left: x, top: y, width, height });
    }),
  };

  /** The browser knows no smallest size: a window that got smaller grows back. */
  const keepMinimum = async () => {
    const { width, height } = state.outer;
    const { minWidth, minHeight } = minimum();
    if (state.shown !== 'normal' || (width >= minWidth && height >= minHeight)) return;
    await change({ width: Math.max(width, minWidth), height: Math.max(height, minHeight) });
  };

  /** The user may have maximized or restored it by the system's own buttons. */
  const followState = async () => {
    const { bounds } = await current();
    const before = state.shown;
    state.shown = bounds.windowState;
    if (before === state.shown) return;
    if (state.shown === 'maximized') emit('maximize');
    else if (before === 'maximized') emit('unmaximize');
  };

  /** What the page noticed of its window. */
  const noticed = (event: string, { outer, content }: Areas) => {
    state.outer = outer;
    state.content = content;
    if (event === 'focus' || event === 'blur') state.focused = event === 'focus';
    emit(event as 'focus' | 'blur' | 'resize' | 'move');
    if (event !== 'resize') return;
    followState()
      .then(keepMinimum)
      .catch(() => {});
  };
  return { frame, emit, state, noticed };
};

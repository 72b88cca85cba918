import { createStore, type StoreApi } from 'zustand/vanilla';
import { clamp } from '../../ui/shared/clamp.ts';
import { editDuration, type StudioEdit } from '../model/edit.ts';
import { fittingZoom, LABEL_WIDTH, withinZoom } from '../model/timeline.ts';
import type { Studio } from '../studio.ts';

/** What is seen of the film at once, in its pixels. */
export interface Seen {
  scrollLeft: number;
  width: number;
}

/** Where the timeline looks, and how closely. */
export interface Sight {
  seen: StoreApi<Seen>;
  /** Until the answered function is called. */
  attach(scroller: HTMLElement): () => void;
  /** Null while the timeline is not on the page. */
  scroller(): HTMLElement | null;
  /** Pixels of the film at a place of the screen. */
  filmX(clientX: number): number;
  timeAt(clientX: number): number;
  /** The new zoom is drawn: what was looked at stays in its place. */
  settle(): void;
  /**
   * For a press: until the answered function is called, the film does not jump after the playhead, and
   * a pointer that drags something to an edge moves it steadily. `pointer` tells its place, or null
   * while it rests; `draw` is called each time the film has moved.
   */
  hold(pointer: () => number | null, draw: () => void): () => void;
  zoomTo(zoom: number): void;
  fit(): void;
  /** Brings a time of the film to the middle. */
  look(time: number): void;
}

/** So much is drawn beyond what is seen: scrolling then draws anew only once in a while. */
const STRIDE = 256;

/** From where to where the film is drawn, in its pixels. */
export const drawnFrom = ({ scrollLeft }: Seen): number =>
  (Math.floor(scrollLeft / STRIDE) - 1) * STRIDE;
export const drawnTo = ({ scrollLeft, width }: Seen): number =>
  (Math.ceil((scrollLeft + width) / STRIDE) + 1) * STRIDE;

/** The least that is laid out. */
export const laidLength = (edit: StudioEdit): number => Math.max(1, editDuration(edit));

const TAIL = 320;
const LEAST_WIDTH = 600;

export const contentWidth = (edit: StudioEdit, zoom: number): number =>
  LABEL_WIDTH + Math.max(LEAST_WIDTH, laidLength(edit) * zoom + TAIL);

const WHEEL_ZOOM = 0.0028;

/** Where the playhead comes to lie once it leaves what is seen: a margin, and a share of the width. */
const AHEAD = { margin: 90, share: 0.35 };
const BEHIND = { margin: 50, share: 0.2 };

/** Pixels from an edge at which a drag moves the film, and how far it does so in a frame. */
const EDGE = 40;
const FASTEST = 18;

export const createSight = ({ state, player }: Studio): Sight => {
  const seen = createStore<Seen>(() => ({ scrollLeft: 0, width: 0 }));
  let scroller: HTMLElement | null = null;
  /** A time of the film that keeps its place on screen while the zoom changes. */
  let anchor: { time: number; x: number } | null = null;
  /** How the wheel was turned since the last frame: each zoom draws anew all that is seen. */
  let turned: { by: number; x: number } | null = null;

  let isHeld = false;
  /** The playhead moved meanwhile. */
  let isToFollow = false;

  const zoom = () => state.getState().zoom;

  const see = () => {
    if (!scroller) return;
    const { scrollLeft, clientWidth: width } = scroller;
    const before = seen.getState();
    if (scrollLeft !== before.scrollLeft || width !== before.width)
      seen.setState({ scrollLeft, width });
  };

  const filmX = (clientX: number): number =>
    scroller
      ? clientX - scroller.getBoundingClientRect().left + scroller.scrollLeft - LABEL_WIDTH
      : 0;
  const timeAt = (clientX: number): number => Math.max(0, filmX(clientX) / zoom());

  /** Keeps the time under a place of the screen there; without one the playhead, if it is seen. */
  const zoomAround = (wanted: number, clientX?: number) => {
    if (!scroller) return;
    const { left, width } = scroller.getBoundingClientRect();
    const playhead = player.time() * zoom() + LABEL_WIDTH - scroller.scrollLeft;
    const middle = playhead >= LABEL_WIDTH && playhead <= width ? playhead : width / 2;
    const x = clientX === undefined ? middle : clientX - left;
    anchor = { time: timeAt(left + x), x };
    state.setState({ zoom: withinZoom(wanted) });
  };

  const followPlayhead = (time: number) => {
    isToFollow = isHeld;
    if (!scroller || isHeld) return;
    const { scrollLeft, clientWidth } = scroller;
    const x = time * zoom() + LABEL_WIDTH;
    if (x > scrollLeft + clientWidth - AHEAD.margin)
      scroller.scrollLeft = x - clientWidth * AHEAD.share;
    else if (x < scrollLeft + BEHIND.margin)
      scroller.scrollLeft = Math.max(0, x - clientWidth * BEHIND.share);
  };

  /** Whether there was anything more to see beyond that edge. */
  const scrollAtEdge = (clientX: number): boolean => {
    if (!scroller) return false;
    const { left, right } = scroller.getBoundingClientRect();
    const ahead = Math.max(0, clientX - (right - EDGE));
    const behind = Math.max(0, left + LABEL_WIDTH + EDGE - clientX);
    const { scrollLeft } = scroller;
    scroller.scrollLeft += (clamp(ahead - behind, -EDGE, EDGE) / EDGE) * FASTEST;
    return scroller.scrollLeft !== scrollLeft;
  };

  const zoomAsTurned = () => {
    if (turned) zoomAround(zoom() * Math.exp(-WHEEL_ZOOM * turned.by), turned.x);
    turned = null;
  };

  const turnWheel = (event: WheelEvent) => {
    event.preventDefault();
    const { deltaX, deltaY, metaKey, ctrlKey, altKey } = event;
    if (!metaKey && !ctrlKey && !altKey) {
      // There is nothing to scroll to above or below.
      scroller?.scrollBy(deltaX || deltaY, 0);
      return;
    }
    if (!turned) requestAnimationFrame(zoomAsTurned);
    turned = { by: (turned?.by ?? 0) + deltaY, x: event.clientX };
  };

  return {
    ...{ seen, filmX, timeAt, scroller: () => scroller },

    attach: (element) => {
      scroller = element;
      const stopFollowing = player.state.subscribe(({ time }, before) => {
        if (time !== before.time) followPlayhead(time);
      });
      const sizes = new ResizeObserver(see);
      sizes.observe(element);
      element.addEventListener('scroll', see, { passive: true });
      element.addEventListener('wheel', turnWheel, { passive: false });
      return () => {
        scroller = null;
        stopFollowing();
        sizes.disconnect();
        element.removeEventListener('scroll', see);
        element.removeEventListener('wheel', turnWheel);
      };
    },

    settle: () => {
      if (scroller && anchor) scroller.scrollLeft = anchor.time * zoom() - (anchor.x - LABEL_WIDTH);
      anchor = null;
      see();
    },

    hold: (pointer, draw) => {
      isHeld = true;
      isToFollow = false;
      let frame = 0;
      const look = () => {
        frame = requestAnimationFrame(look);
        const place = pointer();
        if (place !== null && scrollAtEdge(place)) draw();
      };
      look();
      return () => {
        isHeld = false;
        cancelAnimationFrame(frame);
        if (isToFollow && pointer() === null) followPlayhead(player.time());
      };
    },

    zoomTo: (wanted) => zoomAround(wanted),

    fit: () => {
      const { edit } = state.getState();
      if (!scroller || !edit) return;
      anchor = { time: 0, x: LABEL_WIDTH };
      state.setState({ zoom: fittingZoom(scroller.clientWidth, editDuration(edit)) });
    },

    look: (time) => {
      if (scroller) scroller.scrollLeft = time * zoom() - (scroller.clientWidth - LABEL_WIDTH) / 2;
    },
  };
};

import type { PointerEvent as Press } from 'react';
import { createStore, type StoreApi } from 'zustand/vanilla';
import { followPointer, type PointerDrag } from '../../ui/kit/follow-pointer.ts';
import { clamp } from '../../ui/shared/clamp.ts';
import { moveClip, trimClipEnd, trimClipStart } from '../model/clip-edits.ts';
import { clipStartTime, editDuration, type StudioEdit } from '../model/edit.ts';
import {
  dropGap,
  fittingZoom,
  LABEL_WIDTH,
  placeInGap,
  snapEnd,
  withinZoom,
} from '../model/timeline.ts';
import type { Studio } from '../studio.ts';

export interface MovedClip {
  id: string;
  /** Pixels that the pointer has carried it. */
  by: number;
  /** Before which clip it would land. */
  gap: number;
}

export interface TimelineView {
  scrollLeft: number;
  /** Of what is seen at once, in pixels. */
  width: number;
  moved: MovedClip | null;
}

/** The timeline as it is touched: its scrolling and what presses on it begin. */
export interface Timeline {
  view: StoreApi<TimelineView>;
  /** Until the answered function is called. */
  attach(scroller: HTMLElement): () => void;
  /** The new zoom is drawn: what was looked at stays in its place. */
  settle(): void;
  zoomTo(zoom: number): void;
  fit(): void;
  /** Brings a time of the film to the middle. */
  look(time: number): void;
  pressGround(press: Press): void;
  pressClip(press: Press, id: string): void;
  pressEdge(press: Press, id: string, edge: 'start' | 'end'): void;
}

/** So much is drawn beyond what is seen: scrolling then draws anew only once in a while. */
const STRIDE = 256;

/** From where to where the film is drawn, in its pixels. */
export const drawnFrom = ({ scrollLeft }: TimelineView): number =>
  (Math.floor(scrollLeft / STRIDE) - 1) * STRIDE;
export const drawnTo = ({ scrollLeft, width }: TimelineView): number =>
  (Math.ceil((scrollLeft + width) / STRIDE) + 1) * STRIDE;

const MOVE_BEGINS = 5;
const WHEEL_ZOOM = 0.0028;

/** Where the playhead comes to lie once it leaves what is seen: a margin, and a share of the width. */
const AHEAD = { margin: 90, share: 0.35 };
const BEHIND = { margin: 50, share: 0.2 };

export const laidLength = (edit: StudioEdit): number => Math.max(1, editDuration(edit));

export const createTimeline = (studio: Studio): Timeline => {
  const { state, player, editing } = studio;
  const view = createStore<TimelineView>(() => ({ scrollLeft: 0, width: 0, moved: null }));
  let scroller: HTMLElement | null = null;
  /** A time of the film that keeps its place on screen while the zoom changes. */
  let anchor: { time: number; x: number } | null = null;

  /** How the wheel was turned since the last frame: each zoom draws anew all that is seen. */
  let turned: { by: number; x: number } | null = null;

  const zoom = () => state.getState().zoom;
  const film = () => state.getState().edit as StudioEdit;

  const see = () => {
    if (!scroller) return;
    const { scrollLeft, clientWidth: width } = scroller;
    const seen = view.getState();
    if (scrollLeft !== seen.scrollLeft || width !== seen.width)
      view.setState({ scrollLeft, width });
  };

  /** Pixels of the film at a place of the screen. */
  const filmX = (clientX: number): number =>
    scroller
      ? clientX - scroller.getBoundingClientRect().left + scroller.scrollLeft - LABEL_WIDTH
      : 0;
  const timeAt = (clientX: number): number => Math.max(0, filmX(clientX) / zoom());

  /** Keeps the time under a place of the screen there; without one the playhead, if it is seen. */
  const zoomAround = (wanted: number, clientX?: number) => {
    if (!scroller) return;
    const { left, width } = scroller.getBoundingClientRect();
    const playheadX = player.time() * zoom() + LABEL_WIDTH - scroller.scrollLeft;
    const isSeen = playheadX >= LABEL_WIDTH && playheadX <= width;
    const x = clientX === undefined ? (isSeen ? playheadX : width / 2) : clientX - left;
    anchor = { time: timeAt(left + x), x };
    state.setState({ zoom: withinZoom(wanted) });
  };

  const keepPlayheadSeen = (time: number) => {
    if (!scroller || view.getState().moved) return;
    const { scrollLeft, clientWidth } = scroller;
    const x = time * zoom() + LABEL_WIDTH;
    if (x > scrollLeft + clientWidth - AHEAD.margin)
      scroller.scrollLeft = x - clientWidth * AHEAD.share;
    else if (x < scrollLeft + BEHIND.margin)
      scroller.scrollLeft = Math.max(0, x - clientWidth * BEHIND.share);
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

  /** The clip under the pointer may leave the page while it is dragged; the timeline stays. */
  const hold = (press: Press, drag: PointerDrag) =>
    scroller && followPointer({ pointerId: press.pointerId, currentTarget: scroller }, drag);

  return {
    view,

    attach: (element) => {
      scroller = element;
      const stopPlayhead = player.state.subscribe(({ time }, before) => {
        if (time !== before.time) keepPlayheadSeen(time);
      });
      const sizes = new ResizeObserver(see);
      sizes.observe(element);
      element.addEventListener('scroll', see, { passive: true });
      element.addEventListener('wheel', turnWheel, { passive: false });
      return () => {
        scroller = null;
        stopPlayhead();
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

    zoomTo: (wanted) => zoomAround(wanted),

    fit: () => {
      if (!scroller) return;
      anchor = { time: 0, x: LABEL_WIDTH };
      state.setState({ zoom: fittingZoom(scroller.clientWidth, editDuration(film())) });
    },

    look: (time) => {
      if (scroller) scroller.scrollLeft = time * zoom() - (scroller.clientWidth - LABEL_WIDTH) / 2;
    },

    pressGround: (press) => {
      if (press.button !== 0) return;
      studio.select(null);
      let { clientX } = press;
      const seek = () => studio.seek(timeAt(clientX));
      seek();
      const move = (event: PointerEvent) => {
        clientX = event.clientX;
      };
      hold(press, { move, draw: seek, drop: seek });
    },

    pressClip: (press, id) => {
      if (press.button !== 0) return;
      press.preventDefault();
      press.stopPropagation();
      studio.select(id);
      const startX = filmX(press.clientX);
      let { clientX } = press;
      const draw = () => {
        const by = filmX(clientX) - startX;
        if (!view.getState().moved && Math.abs(by) < MOVE_BEGINS) return;
        view.setState({ moved: { id, by, gap: dropGap(film(), timeAt(clientX)) } });
      };
      hold(press, {
        move: (event) => {
          clientX = event.clientX;
        },
        draw,
        drop: () => {
          draw();
          const { moved } = view.getState();
          view.setState({ moved: null });
          if (!moved) return;
          const from = film().clips.findIndex((clip) => clip.id === id);
          editing.edit(moveClip(id, placeInGap(moved.gap, from)));
        },
        cancel: () => view.setState({ moved: null }),
      });
    },

    pressEdge: (press, id, edge) => {
      if (press.button !== 0) return;
      press.preventDefault();
      press.stopPropagation();
      state.setState({ selectedId: id });
      const change = editing.begin();
      const clip = film().clips.find((own) => own.id === id);
      const end = clipStartTime(film(), id) + (clip?.dur ?? 0);
      const startX = filmX(press.clientX);
      let { clientX } = press;
      const draw = () => {
        const by = (filmX(clientX) - startX) / zoom();
        if (edge === 'start') return change(trimClipStart(id, by));
        const { isSnapping } = state.getState();
        const wanted = isSnapping ? snapEnd(end + by, player.time(), zoom()) : end + by;
        change(trimClipEnd(id, wanted - end));
      };
      hold(press, {
        move: (event) => {
          clientX = event.clientX;
        },
        draw,
        drop: draw,
      });
    },
  };
};

export const contentWidth = (edit: StudioEdit, zoom: number): number =>
  LABEL_WIDTH + clamp(laidLength(edit) * zoom + 320, 600, Number.POSITIVE_INFINITY);

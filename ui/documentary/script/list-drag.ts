/*
 * Follows a pressed pointer until it has moved far enough to carry a clip, then publishes the
 * clip, the place of its text and the slot under it in `state`. Each `begin` puts its listeners
 * under one abort signal, and its own `end` aborts them and clears what is carried. Moves and
 * animation frames share the pointer's height, so the slot stays right while the list scrolls
 * under a still pointer. Only a release over the list hands the slot to `drop`.
 */
import type { PointerEvent as PressEvent } from 'react';
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { SpeechClip } from '../../../common/films/documentary.ts';
import { swallowClick } from '../../kit/swallow-click.ts';
import { clamp } from '../../shared/clamp.ts';
import type { Place } from '../../shared/place.ts';
import { type CardBox, type DropTarget, dropSlot, edgeScrollSpeed } from './model/order.ts';

/** A clip that is carried over the script's list. */
interface Carried {
  clip: SpeechClip & { id: string };
  /** Of its text, beside the pointer. */
  place: Place;
  /** Null while the pointer is not over the list. */
  target: DropTarget | null;
}

export interface ListDrag {
  state: StoreApi<{ carried: Carried | null }>;
  /** The list that takes clips; null while none is shown. */
  list: { current: HTMLDivElement | null };
  begin(press: PressEvent, clip: Carried['clip'], drop?: Drop): void;
  /** Nothing is dropped. */
  end(): void;
}

type Drop = (target: DropTarget) => void;

/** A shorter way is a click. */
const DRAG_PX = 5;
const BESIDE = 14;
const MARGIN = 8;
/** Room that the carried text needs. */
const GHOST = { width: 219, height: 120 };
const LONGEST_FRAME_MS = 32;

/**
 * Measured anew at each call, because scrolling shifts the cards; the tops are in the viewport's
 * coordinates, like the pointer's height.
 */
const boxesIn = (list: HTMLElement): CardBox[] =>
  [...list.querySelectorAll<HTMLElement>('[data-clip-id]')].map((card) => {
    const { top, height } = card.getBoundingClientRect();
    return { id: card.dataset.clipId ?? '', top, height };
  });

export const createListDrag = (): ListDrag => {
  const state: ListDrag['state'] = createStore(() => ({ carried: null }));
  const list: ListDrag['list'] = { current: null };
  let end = () => {};

  const begin: ListDrag['begin'] = (press, clip, drop) => {
    // Any new press ends the drag before it, also one with another button, which then starts
    // nothing.
    end();
    if (press.button !== 0) return;
    const view = press.currentTarget.ownerDocument.defaultView as Window;
    const { pointerId, clientX, clientY } = press;
    const listening = new AbortController();
    const { signal } = listening;
    /** The pointer's height over the list. */
    let height: number | null = null;

    end = () => {
      listening.abort();
      state.setState({ carried: null });
      end = () => {};
    };
    // Without `drop` the clip can still be carried, but it never gets a target.
    const targetAt = (): DropTarget | null =>
      list.current && drop && height !== null
        ? dropSlot(boxesIn(list.current), height, clip.id)
        : null;

    let before = 0;
    const scroll = (now: number) => {
      if (signal.aborted) return;
      const { carried } = state.getState();
      if (list.current && carried && height !== null) {
        // The first frame only notes the time. A late frame counts as 32 ms at most, so at 360
        // pixels a second the list moves no more than 11.52 pixels at once.
        const passed = before ? Math.min(LONGEST_FRAME_MS, now - before) : 0;
        const speed = edgeScrollSpeed(height, list.current.getBoundingClientRect());
        list.current.scrollTop += (speed * passed) / 1000;
        if (speed !== 0) state.setState({ carried: { ...carried, target: targetAt() } });
      }
      before = now;
      view.requestAnimationFrame(scroll);
    };

    const move = ({ clientX: x, clientY: y }: PointerEvent) => {
      const isCarried = state.getState().carried !== null;
      if (!isCarried && Math.hypot(x - clientX, y - clientY) < DRAG_PX) return;
      if (!isCarried) {
        list.current?.setPointerCapture(pointerId);
        view.requestAnimationFrame(scroll);
      }
      // Once the list has captured the pointer, events name the list as their target wherever the
      // pointer is, so the document is asked what lies there.
      const isOver = list.current?.contains(view.document.elementFromPoint(x, y)) ?? false;
      height = isOver ? y : null;
      // In a window 1000 pixels wide, a pointer at x 900 would put the text at 914; it is held at
      // 781 to fit.
      const place = {
        x: clamp(x + BESIDE, MARGIN, view.innerWidth - GHOST.width),
        y: clamp(y + BESIDE, MARGIN, view.innerHeight - GHOST.height),
      };
      state.setState({ carried: { clip, place, target: targetAt() } });
    };
    const release = () => {
      // Read before `end`, which sets it to null. A press that never became a drag stops here, and
      // its click goes through.
      const { carried } = state.getState();
      end();
      if (!carried) return;
      swallowClick({ released: true, view });
      if (carried.target) drop?.(carried.target);
    };

    const own = (act: (event: PointerEvent) => void) => (event: PointerEvent) =>
      event.pointerId === pointerId && act(event);
    view.addEventListener('pointermove', own(move), { signal });
    view.addEventListener('pointerup', own(release), { signal });
    view.addEventListener('pointercancel', () => end(), { signal });
    view.addEventListener('blur', () => end(), { signal });
    const giveUp = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      // The list's window would close.
      event.stopPropagation();
      end();
    };
    // Capturing on the window lets this run before the handlers of the elements inside it.
    view.addEventListener('keydown', giveUp, { capture: true, signal });
  };

  return { state, list, begin, end: () => end() };
};

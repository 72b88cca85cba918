import './tile-grid.css';
import { followPointer } from '../../kit/follow-pointer.ts';
import { swallowClick } from '../../kit/swallow-click.ts';
import { clamp } from '../../shared/clamp.ts';
import type { Box } from './model/tile-layout.ts';

/** What a band is drawn on. */
export interface BandGround {
  /** Holds the tiles: a band is measured from its corner, and moves with it whatever scrolls. */
  tiles: HTMLElement;
  /** The part of the window in which the tiles are seen; the band is drawn nowhere else. */
  sight?(): Box;
  /** Scrolls while the pointer is held near the upper or lower edge of what is seen. */
  scroll?: {
    area: HTMLElement;
    edge: number;
    /** Pixels in a frame, for a pointer so deep in the edge. */
    speed(depth: number): number;
  };
  /** A shorter way is a click. */
  least?: number;
  look?: 'select' | 'accent';
}

export interface BandDrag {
  /** Selects what the box touches, once a frame at most; null: it is too small to touch any. */
  hold(box: Box | null): void;
  /** The button was released; `isDrawn`: and it was no click. */
  drop?(isDrawn: boolean): void;
  /** The drag was given up, or the pointer taken away. */
  cancel?(): void;
}

type Press = Pick<PointerEvent, 'clientX' | 'clientY' | 'pointerId'>;

const LEAST_PX = 5;

/** Of the window, what an area shows of its content. */
export const sightOf = (area: Element): Box => {
  const { left, top } = area.getBoundingClientRect();
  return { left, top, right: left + area.clientWidth, bottom: top + area.clientHeight };
};

/** What scrolls the tiles up and down; null where the whole page does. */
export const scrollAreaOf = (tiles: Element): HTMLElement | null => {
  let area = tiles.parentElement;
  while (area) {
    const scrolls = /auto|scroll/.test(getComputedStyle(area).overflowY);
    if (scrolls && area.scrollHeight > area.clientHeight) return area;
    area = area.parentElement;
  }
  return null;
};

const wholeWindow = ({ innerWidth, innerHeight }: Window): Box => ({
  ...{ left: 0, top: 0 },
  ...{ right: innerWidth, bottom: innerHeight },
});

/** Shows what is seen of a box in the window. */
const paint = (band: HTMLElement, box: Box, seen: Box): void => {
  const left = Math.max(seen.left, box.left);
  const top = Math.max(seen.top, box.top);
  band.style.inset = `${top}px auto auto ${left}px`;
  band.style.width = `${Math.max(0, Math.min(seen.right, box.right) - left)}px`;
  band.style.height = `${Math.max(0, Math.min(seen.bottom, box.bottom) - top)}px`;
};

/**
 * Draws a band from a press to the pointer, until the button is released; the answer gives it up.
 * With `tilesInBox` it holds the tiles of a grid that are not drawn too.
 */
export const followBand = (
  press: Press,
  { tiles, sight, scroll, least = LEAST_PX, look = 'select' }: BandGround,
  { hold, drop, cancel }: BandDrag,
): (() => void) => {
  const page = tiles.ownerDocument;
  const view = page.defaultView as Window;
  const listening = new AbortController();
  const { signal } = listening;
  const corner = tiles.getBoundingClientRect();
  const start = { x: press.clientX - corner.left, y: press.clientY - corner.top };
  let pointer = { x: press.clientX, y: press.clientY };
  let band: HTMLElement | null = null;
  let frame = 0;

  const scrollOn = ({ top, bottom }: Box): boolean => {
    if (!scroll) return false;
    const { area, edge, speed } = scroll;
    const [above, below] = [top + edge - pointer.y, pointer.y - (bottom - edge)];
    const depth = Math.max(above, below);
    if (depth <= 0) return false;
    const before = area.scrollTop;
    area.scrollTop += speed(depth) * (above > below ? -1 : 1);
    return area.scrollTop !== before;
  };

  const draw = (): void => {
    cancelAnimationFrame(frame);
    frame = 0;
    if (!band) return;
    const seen = sight?.() ?? (scroll ? sightOf(scroll.area) : wholeWindow(view));
    if (scrollOn(seen)) drawSoon();
    const { left, top } = tiles.getBoundingClientRect();
    // What comes into sight by scrolling is held then, and not before.
    const x = (scroll ? clamp(pointer.x, seen.left, seen.right) : pointer.x) - left;
    const y = (scroll ? clamp(pointer.y, seen.top, seen.bottom) : pointer.y) - top;
    const box = {
      ...{ left: Math.min(start.x, x), right: Math.max(start.x, x) },
      ...{ top: Math.min(start.y, y), bottom: Math.max(start.y, y) },
    };
    const isSmall = box.right - box.left < least && box.bottom - box.top < least;
    band.hidden = isSmall;
    const { right, bottom } = box;
    paint(
      band,
      { left: left + box.left, top: top + box.top, right: left + right, bottom: top + bottom },
      seen,
    );
    hold(isSmall ? null : box);
  };
  const drawSoon = (): void => {
    frame ||= requestAnimationFrame(draw);
  };

  const end = (released: boolean): void => {
    listening.abort();
    cancelAnimationFrame(frame);
    if (!band) return;
    band.remove();
    swallowClick({ released, view });
  };
  const note = ({ clientX, clientY }: PointerEvent): void => {
    pointer = { x: clientX, y: clientY };
    drawSoon();
  };

  /** Only now the pointer is taken: a click belongs to what is under it. */
  const take = (): (() => void) => {
    band = page.createElement('div');
    band.className = 'tile-band';
    band.dataset.look = look;
    page.body.append(band);
    page.addEventListener('scroll', drawSoon, { capture: true, passive: true, signal });
    return followPointer(
      { pointerId: press.pointerId, currentTarget: tiles },
      {
        move: note,
        drop: () => {
          draw();
          end(true);
          drop?.(true);
        },
        cancel: () => {
          end(false);
          cancel?.();
        },
      },
    );
  };

  let giveUp = () => {
    if (signal.aborted) return;
    end(false);
    cancel?.();
  };
  const waiting = new AbortController();
  const early = { capture: true, signal: AbortSignal.any([signal, waiting.signal]) };
  const listen = (
    type: 'pointermove' | 'pointerup' | 'pointercancel',
    act: (event: PointerEvent) => void,
  ) =>
    view.addEventListener(
      type,
      (event) => event.pointerId === press.pointerId && act(event),
      early,
    );
  listen('pointermove', (event) => {
    const way = [event.clientX - press.clientX, event.clientY - press.clientY];
    if (way.every((distance) => Math.abs(distance) < least)) return;
    waiting.abort();
    giveUp = take();
    note(event);
  });
  listen('pointerup', () => {
    end(true);
    drop?.(false);
  });
  listen('pointercancel', () => giveUp());
  return () => giveUp();
};

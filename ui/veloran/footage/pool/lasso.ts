import { isElementVisible } from '../../../shared/is-element-visible.ts';
import { clipsInBox, gridEntries, layOut } from './grid-layout.ts';
import type { Pool } from './pool.ts';
import { memberOf } from './sections.ts';

/**
 * Selects clips with a frame drawn around them. It may begin beside the pool too, anywhere on the
 * step's stage, or on the part of a screen that its host marks with `data-lasso-area`.
 */

const CONTROLS = 'button, input, textarea, select, a, [role="switch"], [contenteditable="true"]';
const NO_LASSO = `${CONTROLS}, dialog, [popover], .mp-palette`;
const AREA = '[data-lasso-area], .vel-stage';
/** A press on a card that moves less is a click. */
const CARD_SLIP_PX = 8;
const LEAST_PX = 5;

interface Point {
  x: number;
  y: number;
}

interface Parts {
  container: HTMLElement;
  /** The drawn frame; it lies in an element that covers the pool. */
  frame: HTMLElement;
}

/** A point of the window as seen from an element's corner, wherever that has been scrolled to. */
const pointIn = (element: Element, { clientX, clientY }: MouseEvent): Point => {
  const { left, top } = element.getBoundingClientRect();
  return { x: clientX - left, y: clientY - top };
};

const hasAddKey = ({ shiftKey, metaKey, ctrlKey }: MouseEvent): boolean =>
  shiftKey || metaKey || ctrlKey;

export const followLasso = (pool: Pool, { container, frame }: Parts): (() => void) => {
  const listening = new AbortController();
  const { signal } = listening;

  const isMine = (target: Element): boolean => {
    if (container.contains(target)) return true;
    const area = container.closest(AREA);
    return area !== null && target.closest(AREA) === area;
  };

  const selectFrom = (press: MouseEvent, grid: Element, drag: AbortSignal) => {
    const start = pointIn(grid, press);
    const kept = hasAddKey(press) ? pool.state.getState().selected : new Set<number>();
    pool.select(kept);
    container.classList.add('has-lasso');
    let latest = press;
    let drawing = 0;

    const draw = () => {
      drawing = 0;
      const end = pointIn(grid, latest);
      const box = {
        left: Math.min(start.x, end.x),
        right: Math.max(start.x, end.x),
        top: Math.min(start.y, end.y),
        bottom: Math.max(start.y, end.y),
      };
      const [width, height] = [box.right - box.left, box.bottom - box.top];
      frame.hidden = width < LEAST_PX && height < LEAST_PX;
      if (frame.hidden) {
        pool.select(kept);
        return;
      }
      const corner = pointIn(frame.parentElement as Element, latest);
      Object.assign(frame.style, {
        left: `${corner.x - end.x + box.left}px`,
        top: `${corner.y - end.y + box.top}px`,
        width: `${width}px`,
        height: `${height}px`,
      });
      const { openClips, taggedOnly } = pool.state.getState();
      const entries = gridEntries(
        pool.clips.read(),
        openClips,
        taggedOnly ? memberOf(pool.palette.getState()) : null,
      );
      const layout = layOut(grid.getBoundingClientRect().width);
      pool.select(new Set([...kept, ...clipsInBox(entries, layout, box)]));
    };

    const follow = (event: MouseEvent) => {
      latest = event;
      drawing ||= requestAnimationFrame(draw);
    };
    window.addEventListener('mousemove', follow, { signal: drag });
    drag.addEventListener('abort', () => {
      cancelAnimationFrame(drawing);
      frame.hidden = true;
      container.classList.remove('has-lasso');
    });
    return follow;
  };

  const press = (event: MouseEvent) => {
    const { target, button } = event;
    if (button !== 0 || !(target instanceof Element) || !isElementVisible(container)) return;
    if (target.closest(NO_LASSO) || !isMine(target)) return;
    const grid = container.querySelector('.mp-footage-grid');
    if (!grid) return;

    const drag = new AbortController();
    const signal = AbortSignal.any([drag.signal, listening.signal]);
    window.addEventListener('mouseup', () => drag.abort(), { signal });
    if (!target.closest('.mp-card')) {
      selectFrom(event, grid, signal);
      return;
    }
    const slip = new AbortController();
    const leave = (move: MouseEvent) => {
      const way = Math.hypot(move.clientX - event.clientX, move.clientY - event.clientY);
      if (way < CARD_SLIP_PX) return;
      slip.abort();
      selectFrom(event, grid, signal)(move);
    };
    window.addEventListener('mousemove', leave, { signal: AbortSignal.any([signal, slip.signal]) });
  };

  window.addEventListener('mousedown', press, { signal });
  return () => listening.abort();
};

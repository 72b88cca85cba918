import { useEffect } from 'react';
import type { MonitorPlace } from '../../kit/monitor/monitor-place.ts';

/** From the page's right edge: the monitor stands there, and does not just lie near it. */
const EDGE_PX = 32;
/** What the cards need of the page. */
const CARDS_PX = 560;

/** A monitor at the right edge takes its column from the page, so that it covers no card. */
export const useOwnColumn = (place: MonitorPlace, isOpen: boolean): void =>
  useEffect(() => {
    const page = document.querySelector<HTMLElement>('[data-fm]');
    const viewer = page?.querySelector('.vel-boardviewer');
    if (!isOpen || !page || !viewer) return;
    let frame = 0;
    const measure = (): void => {
      if (place.state.getState().carried) return;
      const { right, width } = page.getBoundingClientRect();
      const box = viewer.getBoundingClientRect();
      const column = right - box.left;
      const isAtEdge = right - box.right <= EDGE_PX && width - column >= CARDS_PX;
      page.style.setProperty('--beside', isAtEdge ? `${column}px` : '0px');
    };
    const look = (): void => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(measure);
    };
    const sizes = new ResizeObserver(look);
    sizes.observe(viewer);
    sizes.observe(page);
    const stop = place.state.subscribe(look);
    return () => {
      stop();
      sizes.disconnect();
      cancelAnimationFrame(frame);
      page.style.removeProperty('--beside');
    };
  }, [place, isOpen]);

import { type RefObject, useLayoutEffect, useState } from 'react';

/** Above and below what is in sight, so that no scrolling shows an empty row. */
export const AHEAD_PX = 240;

/** The size of a scrolled area, and the stretch of it that is drawn. */
export interface Sight {
  width: number;
  height: number;
  /** Of what it holds. */
  inner: number;
  /** How far it is scrolled, in steps that change what is drawn. */
  top: number;
}

export const useSight = (area: RefObject<HTMLElement | null>): Sight => {
  const [sight, setSight] = useState<Sight>({ width: 0, height: 0, inner: 0, top: 0 });
  useLayoutEffect(() => {
    const element = area.current as HTMLElement;
    const look = () =>
      setSight((last) => {
        const { offsetWidth: width, clientHeight: height, scrollTop } = element;
        const top = Math.floor(scrollTop / AHEAD_PX) * AHEAD_PX;
        const inner = element.lastElementChild?.clientWidth ?? 0;
        const isSame = last.width === width && last.height === height && last.top === top;
        return isSame && last.inner === inner ? last : { width, height, inner, top };
      });
    // It tells the first size too, in a task after that in which the panel appeared.
    const { ResizeObserver: Observer } = element.ownerDocument.defaultView as typeof globalThis &
      Window;
    const observer = new Observer(look);
    observer.observe(element);
    element.addEventListener('scroll', look, { passive: true });
    return () => {
      observer.disconnect();
      element.removeEventListener('scroll', look);
    };
  }, [area]);
  return sight;
};

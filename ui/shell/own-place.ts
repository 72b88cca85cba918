import { useLayoutEffect, useRef, useState } from 'react';

/** With any of these its user takes over. */
const TOUCHES = ['wheel', 'pointerdown', 'keydown'];

/** What is shown begins at its top, and is found again where it was left. */
export const useOwnPlace = (shown: string) => {
  const ref = useRef<HTMLElement>(null);
  const isSought = useRef(false);
  const [places] = useState(() => new Map<string, number>());
  useLayoutEffect(() => {
    const scroller = ref.current;
    const content = scroller?.lastElementChild;
    if (!scroller || !content) return;
    const place = places.get(shown) ?? 0;
    const isFound = (): boolean => {
      scroller.scrollTop = place;
      return scroller.scrollTop > place - 1;
    };
    if (isFound()) return;
    // Of a long list the first rows are there at once, and the place is among those that follow.
    isSought.current = true;
    const touched = new AbortController();
    const growth = new ResizeObserver(() => isFound() && end());
    const end = () => {
      isSought.current = false;
      touched.abort();
      growth.disconnect();
    };
    growth.observe(content);
    for (const touch of TOUCHES)
      window.addEventListener(touch, end, { passive: true, signal: touched.signal });
    return end;
  }, [shown, places]);
  const onScroll = () => {
    if (!isSought.current) places.set(shown, ref.current?.scrollTop ?? 0);
  };
  return { ref, onScroll };
};

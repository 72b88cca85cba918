import { useLayoutEffect, useRef, useState } from 'react';

/** Long lists are drawn whole by then. */
const DRAWN_MS = 2000;

/** What is shown begins at its top, and is found again where it was left. */
export const useOwnPlace = (shown: string) => {
  const ref = useRef<HTMLElement>(null);
  const [places] = useState(() => new Map<string, number>());
  useLayoutEffect(() => {
    const scroller = ref.current;
    const content = scroller?.lastElementChild;
    if (!scroller || !content) return;
    const place = places.get(shown) ?? 0;
    scroller.scrollTop = place;
    if (place === 0) return;
    // Of a long list the first rows are there at once, and the place is among those that follow.
    const growth = new ResizeObserver(() => {
      scroller.scrollTop = place;
    });
    const end = () => {
      clearTimeout(timer);
      growth.disconnect();
    };
    const timer = setTimeout(end, DRAWN_MS);
    growth.observe(content);
    scroller.addEventListener('wheel', end, { once: true, passive: true });
    return end;
  }, [shown, places]);
  const onScroll = () => void places.set(shown, ref.current?.scrollTop ?? 0);
  return { ref, onScroll };
};

import { useLayoutEffect, useState } from 'react';

/** How high a panel above the board may reach: what the window tells at its top stays in sight. */

const GAP = 26;
/** Where nothing is told. */
const USUAL_TOP = 262;

const activity = (): Element | null => document.querySelector('[data-tovix-activity]');

/** In pixels of the window. */
export const floatingPanelTop = (): number => {
  const bar = activity();
  return bar ? Math.round(bar.getBoundingClientRect().bottom + GAP) : USUAL_TOP;
};

export const useDockTop = (): number => {
  const [top, setTop] = useState(floatingPanelTop);
  useLayoutEffect(() => {
    const measure = () => setTop(floatingPanelTop());
    const bar = activity();
    const watched = [bar, bar?.closest('[data-tovix-sidebar-summary]')];
    const observer = new ResizeObserver(measure);
    for (const element of watched) if (element) observer.observe(element);
    const column = bar?.closest('aside');
    window.addEventListener('resize', measure);
    column?.addEventListener('scroll', measure);
    measure();
    return () => {
      observer.disconnect();
      window.removeEventListener('resize', measure);
      column?.removeEventListener('scroll', measure);
    };
  }, []);
  return top;
};

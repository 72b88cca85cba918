import {
  type CSSProperties,
  type PointerEvent,
  type RefObject,
  useCallback,
  useRef,
  useState,
} from 'react';
import type { Place } from '../../shared/place.ts';
import { type Edge, floatingViewerGeometry, type ViewerBox } from './model/viewer-geometry.ts';

const BODY = '.vel-boardviewerbody';
/** So high lie the buttons of a dock, above every monitor. */
const DOCK_HEIGHT = 40;

/** Where a monitor floats with all of its own buttons in reach. */
export const monitorRoom = () => ({ width: innerWidth, height: innerHeight - DOCK_HEIGHT });

/** Of a viewer on the screen; null for one that shows no picture. */
const boxOf = (viewer: HTMLElement | null): ViewerBox | null => {
  const body = viewer?.querySelector(BODY);
  if (!viewer || !body) return null;
  const { left, top, width, height } = viewer.getBoundingClientRect();
  return { x: left, y: top, width, height, bodyHeight: body.clientHeight };
};

interface Drag {
  x: number;
  y: number;
  box: ViewerBox;
  offset: Place;
  edge: Edge;
}

/**
 * Pulls at the edges and corners of a viewer that hangs from its top right corner, `offset` away
 * from its usual place. While `reset` is true it has no size of its own.
 */
export const useFloatingViewerResize = (
  viewer: RefObject<HTMLElement | null>,
  enabled: boolean,
  offset: Place,
  setOffset: (offset: Place) => void,
  reset: boolean,
) => {
  const [size, setSize] = useState<Pick<ViewerBox, 'width' | 'bodyHeight'> | null>(null);
  const drag = useRef<Drag | null>(null);
  if (reset && size) setSize(null);

  const end = useCallback((event: PointerEvent<HTMLElement>) => {
    event.stopPropagation();
    drag.current = null;
  }, []);

  const handlers = (edge: Edge) => ({
    onPointerDown: (event: PointerEvent<HTMLElement>) => {
      event.stopPropagation();
      const box = boxOf(viewer.current);
      if (!enabled || event.button !== 0 || !box) return;
      event.preventDefault();
      event.currentTarget.setPointerCapture(event.pointerId);
      drag.current = { x: event.clientX, y: event.clientY, box, offset, edge };
    },
    onPointerMove: (event: PointerEvent<HTMLElement>) => {
      event.stopPropagation();
      if (!enabled || !drag.current) return;
      const { x, y, box, offset: from, edge: pulled } = drag.current;
      const travel = { x: event.clientX - x, y: event.clientY - y };
      const next = floatingViewerGeometry(box, travel, pulled, monitorRoom());
      setSize({ width: next.width, bodyHeight: next.bodyHeight });
      setOffset({
        x: from.x + next.x - box.x + next.width - box.width,
        y: from.y + next.y - box.y,
      });
    },
    onPointerUp: end,
    onPointerCancel: end,
    onLostPointerCapture: end,
  });

  const style = size && {
    width: size.width,
    minWidth: 0,
    '--viewer-body-height': `${size.bodyHeight}px`,
  };
  return { style: (style ?? undefined) as CSSProperties | undefined, handlers };
};

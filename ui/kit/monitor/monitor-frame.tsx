import {
  type CSSProperties,
  type PointerEvent,
  type ReactNode,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
} from 'react';
import { useStore } from 'zustand';
import { clamp } from '../../shared/clamp.ts';
import type { Place } from '../../shared/place.ts';
import { ResizeEdges } from '../resize-edges.tsx';
import { isOverMonitorDropTarget } from './drop-target.ts';
import { boardViewerWidth } from './model/viewer-geometry.ts';
import type { MonitorPlace } from './monitor-place.ts';
import { monitorRoom, useFloatingViewerResize } from './resize.ts';

/** A shorter way is no carrying. */
const LIFT_PX = 6;
/** Along the right of the window the monitor docks. */
const DOCK_PX = 240;
/** From the edges of its room. */
const MARGIN = 8;
/** Where a small monitor is held, and its middle. */
const COMPACT_GRAB = { x: 110, y: 13 };
const COMPACT_CENTRE = { x: 110, y: 88 };

const boxOf = (viewer: HTMLElement) => {
  const { left, top, width, height } = viewer.getBoundingClientRect();
  return { x: left, y: top, width, height };
};

/** The monitor can be taken out of its dock, carried about and put back. */
const useCarrying = (monitorPlace: MonitorPlace) => {
  const press = useRef<{ x: number; y: number; grab: Place; wasDocked: boolean } | null>(null);
  /** Where its middle is to be once it lies. */
  const landing = useRef<Place | null>(null);
  const viewer = useRef<HTMLElement>(null);

  /** Wherever its middle is wanted, it can be taken hold of again. */
  const land = useCallback(
    (element: HTMLElement, centre: Place) => {
      const { x, y, width, height } = boxOf(element);
      const { offset } = monitorPlace.state.getState();
      const room = monitorRoom();
      const left = clamp(centre.x - width / 2, MARGIN, room.width - width - MARGIN);
      const top = clamp(centre.y - height / 2, MARGIN, room.height - height - MARGIN);
      monitorPlace.float({ x: offset.x + left - x, y: offset.y + top - y });
    },
    [monitorPlace],
  );

  useLayoutEffect(() => {
    const centre = landing.current;
    landing.current = null;
    if (centre && viewer.current) land(viewer.current, centre);
  });

  // The monitor hangs from the right side of the window, and would go out of sight with it.
  useEffect(() => {
    const stay = () => {
      const { docked, carried } = monitorPlace.state.getState();
      if (docked || carried || !viewer.current) return;
      const { x, y, width, height } = boxOf(viewer.current);
      land(viewer.current, { x: x + width / 2, y: y + height / 2 });
    };
    window.addEventListener('resize', stay);
    return () => window.removeEventListener('resize', stay);
  }, [monitorPlace, land]);

  const handlers = {
    onPointerDown: ({ button, target, currentTarget, ...event }: PointerEvent<HTMLElement>) => {
      if (button !== 0 || (target as Element).closest('button, video, [data-edge]')) return;
      currentTarget.setPointerCapture(event.pointerId);
      const { x, y, width, height } = boxOf(currentTarget);
      press.current = {
        x: event.clientX,
        y: event.clientY,
        grab: {
          x: clamp(event.clientX - x, 24, width - 24),
          y: clamp(event.clientY - y, 10, height - 20),
        },
        wasDocked: monitorPlace.state.getState().docked,
      };
    },
    onPointerMove: ({ clientX, clientY, currentTarget }: PointerEvent<HTMLElement>) => {
      if (!press.current) return;
      const { x, y, grab, wasDocked } = press.current;
      const isLifted = monitorPlace.state.getState().carried !== null;
      if (!isLifted && Math.hypot(clientX - x, clientY - y) < LIFT_PX) return;
      const overDock = isOverMonitorDropTarget({ clientX, clientY, currentTarget }, DOCK_PX);
      const compact = wasDocked || overDock;
      const held = compact ? COMPACT_GRAB : grab;
      monitorPlace.state.setState({
        docked: false,
        overDock,
        carried: { x: clientX - held.x, y: clientY - held.y, compact },
      });
    },
    onPointerUp: ({ currentTarget }: PointerEvent<HTMLElement>) => {
      press.current = null;
      const { carried, overDock, offset } = monitorPlace.state.getState();
      if (!carried) return;
      if (overDock) return monitorPlace.dock();
      const { width, height } = boxOf(currentTarget);
      const middle = carried.compact ? COMPACT_CENTRE : { x: width / 2, y: height / 2 };
      landing.current = { x: carried.x + middle.x, y: carried.y + middle.y };
      monitorPlace.float(offset);
    },
    onPointerCancel: () => {
      press.current = null;
      const { carried, offset } = monitorPlace.state.getState();
      if (carried) monitorPlace.float(offset);
    },
  };
  return { viewer, handlers };
};

export interface FrameProps {
  place: MonitorPlace;
  /** Width of the picture by its height. */
  aspect?: number;
  children: ReactNode;
}

/**
 * Lies small in the lower right corner of what holds it, or floats: it is carried by whatever is no
 * control, pulled larger at its edges, and never leaves the window.
 */
export const MonitorFrame = ({ place: monitorPlace, aspect = 16 / 9, children }: FrameProps) => {
  const { docked, offset, carried, overDock } = useStore(monitorPlace.state);
  const { viewer, handlers } = useCarrying(monitorPlace);
  const isFloating = !docked && !carried;
  const { style, handlers: resize } = useFloatingViewerResize(
    viewer,
    isFloating,
    offset,
    monitorPlace.float,
    docked,
  );
  const isSmall = docked || carried?.compact;
  const place = carried ?? offset;
  return (
    <>
      {carried && (
        <p className="vel-dockhint is-monitor-target caps" data-over={overDock}>
          DOCK
        </p>
      )}
      <aside
        ref={viewer}
        className={`vel-boardviewer ${isSmall ? 'is-docked' : ''} ${carried ? 'is-carried' : ''}`}
        data-floating={isFloating}
        aria-label="Monitor"
        style={
          {
            '--monitor-aspect': aspect,
            ...(!docked && { translate: `${place.x}px ${place.y}px` }),
            ...(!isSmall && { width: boardViewerWidth(innerWidth, aspect), ...style }),
          } as CSSProperties
        }
        {...handlers}
        // A picture in it would be taken along by the browser instead.
        onDragStart={(event) => event.preventDefault()}
      >
        {children}
        {isFloating && <ResizeEdges handlers={resize} />}
      </aside>
    </>
  );
};

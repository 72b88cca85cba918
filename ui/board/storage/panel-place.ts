/*
 * Keeps the place and size of the Storage panel behind one `PanelPlace`, made by either of two
 * hooks. In the page the rectangle is React state; in a separate window `rect` is null and new
 * bounds go out through the desktop bridge. In both, a press is followed by `followTravel`, which
 * reports the whole way since the press, and the hook applies that to the place held at its start.
 * Enlarging remembers the earlier size, and moving a large panel releases it without shrinking it.
 */
import { type KeyboardEvent, type PointerEvent, useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { desktopBridge } from '../../bridge.ts';
import { followPointer } from '../../kit/follow-pointer.ts';
import type { Edge } from '../../kit/monitor/model/viewer-geometry.ts';
import {
  clampStoragePanelRect,
  enlargedPanelRect,
  firstPanelRect,
  fitPanelToViewport,
  movedPanelRect,
  type PageSize,
  type PanelRect,
  pulledWindowArea,
  type ScreenRect,
  STORAGE_PANEL_HEIGHT,
  STORAGE_PANEL_MIN_WIDTH,
} from '../model/storage/panel-rect.ts';
import type { StorageHost } from './storage-host.ts';

/** Moves, pulls and enlarges the panel: in the page by itself, in a window of its own the window. */
export interface PanelPlace {
  /** Of the panel in the page; in its own window it fills that. */
  rect: PanelRect | null;
  isEnlarged: boolean;
  toggle(): void;
  grab(press: PointerEvent<HTMLElement>): void;
  pull(edge: Edge, press: PointerEvent<HTMLElement>): void;
  pullByKey(edge: Edge, event: KeyboardEvent): void;
}

type Travel = { x: number; y: number };

/** A shorter way does not take a large panel off its place. */
const RELEASE_PX = 3;
const KEY_PX = 10;
const WIDE_KEY_PX = 40;

const ARROWS: Record<string, Travel> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};

/**
 * Shift with ArrowLeft gives { x: -40, y: 0 }, without Shift { x: -10, y: 0 }. Any other key gives
 * null, and the callers then leave the event alone.
 */
const keyTravel = ({ key, shiftKey }: KeyboardEvent): Travel | null => {
  const arrow = ARROWS[key];
  const step = shiftKey ? WIDE_KEY_PX : KEY_PX;
  return arrow ? { x: arrow.x * step, y: arrow.y * step } : null;
};

/** On the screen, since a window goes along with its pointer. */
const followTravel = (press: PointerEvent<HTMLElement>, act: (travel: Travel) => void): void => {
  const { screenX, screenY } = press;
  // Total since the press, not since the last move. Callers must add it to a fixed start, or
  // earlier movement would count again.
  let travel: Travel = { x: 0, y: 0 };
  const draw = () => act(travel);
  followPointer(press, {
    move: (event) => {
      travel = { x: event.screenX - screenX, y: event.screenY - screenY };
    },
    draw,
    drop: draw,
  });
};

const FIRST_SIZE: PageSize = { width: STORAGE_PANEL_MIN_WIDTH, height: STORAGE_PANEL_HEIGHT };

const pageSize = () => ({ width: innerWidth, height: innerHeight });

export const usePlaceInPage = (): PanelPlace => {
  const [rect, setRect] = useState(() => firstPanelRect(pageSize()));
  /** The panel's size before it was enlarged. */
  const [before, setBefore] = useState<PanelRect | null>(null);
  /** Large, but taken off its place. */
  const [isReleased, setReleased] = useState(false);
  const [page, setPage] = useState(pageSize);
  useEffect(() => {
    const fit = () => {
      setPage(pageSize());
      setRect((last) => fitPanelToViewport(last, pageSize()));
    };
    window.addEventListener('resize', fit);
    return () => window.removeEventListener('resize', fit);
  }, []);

  // The enlarged rectangle is worked out from `page` on each render, so it follows a resize, while
  // `rect` keeps the ordinary place underneath.
  const shown = before && !isReleased ? enlargedPanelRect(page) : rect;
  return {
    rect: shown,
    isEnlarged: before !== null,
    toggle: () => {
      setReleased(false);
      setBefore(before ? null : rect);
      if (!before) return;
      const { width, height } = before;
      // A released panel stays where it was moved and only takes its old size back; one still in
      // its large place returns to the old place as well. Either is fitted again, since the page
      // may have changed size meanwhile.
      setRect(fitPanelToViewport(isReleased ? { ...rect, width, height } : before, pageSize()));
    },
    grab: (press) =>
      followTravel(press, (travel) => {
        // A travel of (2, 2) is about 2.8 px and leaves the large panel in place; (3, 0) releases
        // it.
        if (before && !isReleased && Math.hypot(travel.x, travel.y) < RELEASE_PX) return;
        if (before) setReleased(true);
        // `shown` belongs to the render in which the press began, so it stays the starting
        // rectangle throughout the drag.
        setRect(movedPanelRect(shown, travel, pageSize()));
      }),
    pull: (edge, press) =>
      followTravel(press, (travel) =>
        setRect(clampStoragePanelRect(shown, edge, travel, pageSize())),
      ),
    pullByKey: (edge, event) => {
      const travel = keyTravel(event);
      // Keys do not resize while an earlier size is remembered, even after the panel was released.
      if (!travel || before) return;
      event.preventDefault();
      setRect(clampStoragePanelRect(shown, edge, travel, pageSize()));
    },
  };
};

export const usePlaceOfWindow = ({ geometry }: StorageHost): PanelPlace => {
  const bridge = desktopBridge();
  const isMaximized = useStore(geometry, ({ maximized }) => maximized);
  /** Moved while it was large, it is so still. */
  const [isReleased, setReleased] = useState(false);
  /** The panel's size before it was enlarged. */
  const [before, setBefore] = useState<PageSize>(FIRST_SIZE);
  const isEnlarged = isMaximized || isReleased;
  const area = (): ScreenRect => geometry.getState().storage ?? { x: 0, y: 0, ...FIRST_SIZE };
  return {
    rect: null,
    isEnlarged,
    toggle: () => {
      if (!isEnlarged) setBefore(area());
      // A released window that is not maximized skips this call and only gets its stored size
      // back, at its present place.
      if (isMaximized || !isReleased) bridge?.storageWindowMaximize();
      if (!isReleased) return;
      setReleased(false);
      // `before` is still the size stored by an earlier toggle: it is not overwritten while the
      // window counts as enlarged.
      const { width, height } = before;
      bridge?.storageWindowBounds({ ...area(), width, height });
    },
    grab: (press) => {
      const start = area();
      // An ordinary window follows from the first movement. A maximized one waits for 3 px, then
      // makes the maximize call once before bounds are sent.
      let isHeld = !geometry.getState().maximized;
      followTravel(press, (travel) => {
        if (!isHeld) {
          if (Math.hypot(travel.x, travel.y) < RELEASE_PX) return;
          isHeld = true;
          setReleased(true);
          bridge?.storageWindowMaximize();
        }
        bridge?.storageWindowBounds({ ...start, x: start.x + travel.x, y: start.y + travel.y });
      });
    },
    pull: (edge, press) => {
      // Read once per press, because the travel is counted from there.
      const start = area();
      followTravel(press, (travel) =>
        bridge?.storageWindowBounds(pulledWindowArea(start, edge, travel)),
      );
    },
    pullByKey: (_edge, event) => {
      const travel = keyTravel(event);
      if (!travel || isEnlarged) return;
      event.preventDefault();
      bridge?.storageWindowBounds(pulledWindowArea(area(), 'se', travel));
    },
  };
};

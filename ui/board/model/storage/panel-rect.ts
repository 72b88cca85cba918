/*
 * Computes where the Storage panel lies after it is opened, moved, enlarged or pulled at an edge,
 * and does the same for a window of its own. All results are new rectangles worked out from the
 * given one and the page, with no state kept between calls. Panel rectangles are relative to the
 * page, while those of a window include the position of the main window or of the window itself.
 */
import type { Edge } from '../../../kit/monitor/model/viewer-geometry.ts';
import { clamp } from '../../../shared/clamp.ts';

/** Where the Storage panel lies in the page, and how large it is. */

export interface PanelRect {
  left: number;
  top: number;
  width: number;
  height: number;
}

export interface PageSize {
  width: number;
  height: number;
}

export const STORAGE_PANEL_MIN_WIDTH = 360;
export const STORAGE_PANEL_MIN_HEIGHT = 260;
export const STORAGE_PANEL_HEIGHT = 500;
const LEFT = 108;
const BELOW = 44;
/** From the edges of the page. */
const MARGIN = 8;
const ENLARGED_MARGIN = 32;
/** So much of a panel that is moved away can still be taken hold of. */
const KEPT = { width: 80, height: 40 };

export const fitPanelToViewport = (
  { left, top, width, height }: PanelRect,
  page: PageSize,
): PanelRect => {
  // The page has the last word over the least size: on a page 300 wide the panel gets 284,
  // although its minimum is 360.
  const fit = {
    width: Math.min(Math.max(STORAGE_PANEL_MIN_WIDTH, width), Math.max(0, page.width - 2 * MARGIN)),
    height: Math.min(
      Math.max(STORAGE_PANEL_MIN_HEIGHT, height),
      Math.max(0, page.height - 2 * MARGIN),
    ),
  };
  // The outer maximum keeps the left and top margins even when the panel has no room to spare.
  return {
    left: Math.max(MARGIN, Math.min(left, page.width - fit.width - MARGIN)),
    top: Math.max(MARGIN, Math.min(top, page.height - fit.height - MARGIN)),
    ...fit,
  };
};

export const firstPanelRect = (page: PageSize): PanelRect =>
  fitPanelToViewport(
    {
      left: LEFT,
      top: page.height - STORAGE_PANEL_HEIGHT - BELOW,
      width: STORAGE_PANEL_MIN_WIDTH,
      height: STORAGE_PANEL_HEIGHT,
    },
    page,
  );

/** The first place of a window of its own, beside nothing but over the main one. */
export const firstWindowArea = (main: PageSize & { x: number; y: number }) => {
  // For a main window at x 50 and 300 wide, the width is 284 and only 8 remain on the left, so the
  // window starts at 58 instead of 158.
  const width = Math.min(STORAGE_PANEL_MIN_WIDTH, main.width - 2 * MARGIN);
  const height = Math.min(STORAGE_PANEL_HEIGHT, main.height - 2 * MARGIN);
  return {
    left: main.x + Math.min(LEFT, main.width - width - MARGIN),
    top: main.y + Math.max(MARGIN, main.height - height - BELOW),
    width,
    height,
  };
};

export const enlargedPanelRect = (page: PageSize): PanelRect => ({
  left: ENLARGED_MARGIN,
  top: ENLARGED_MARGIN,
  width: Math.max(0, page.width - 2 * ENLARGED_MARGIN),
  height: Math.max(0, page.height - 2 * ENLARGED_MARGIN),
});

/**
 * The size stays, and the panel may leave the page on three sides but not at the top. On a page
 * 1440 wide, left ends at 1360, where 80 of the panel can still be seen.
 */
export const movedPanelRect = (
  rect: PanelRect,
  { x, y }: { x: number; y: number },
  page: PageSize,
): PanelRect => ({
  ...rect,
  left: clamp(rect.left + x, KEPT.width - rect.width, page.width - KEPT.width),
  top: clamp(rect.top + y, MARGIN, page.height - KEPT.height),
});

/** After an edge or a corner was pulled; the opposite side stays. */
export const clampStoragePanelRect = (
  { left, top, width, height }: PanelRect,
  edge: Edge,
  travel: { x: number; y: number },
  page: PageSize,
): PanelRect => {
  // On a page too small for the minimum, the least size shrinks with it.
  const least = {
    width: Math.min(STORAGE_PANEL_MIN_WIDTH, page.width - 2 * MARGIN),
    height: Math.min(STORAGE_PANEL_MIN_HEIGHT, page.height - 2 * MARGIN),
  };
  // Working with four sides instead of a size lets a pulled side move alone. A left side at 108 of
  // a panel 360 wide cannot go further right, since the right side stays at 468; pulled 200 to the
  // left it stops at the margin of 8, and the width becomes 460.
  let [west, east, north, south] = [left, left + width, top, top + height];
  if (edge.includes('w')) west = clamp(west + travel.x, MARGIN, east - least.width);
  if (edge.includes('e'))
    east = Math.min(page.width - MARGIN, Math.max(west + least.width, east + travel.x));
  if (edge.includes('n')) north = clamp(north + travel.y, MARGIN, south - least.height);
  if (edge.includes('s'))
    south = Math.min(page.height - MARGIN, Math.max(north + least.height, south + travel.y));
  return { left: west, top: north, width: east - west, height: south - north };
};

export interface ScreenRect extends PageSize {
  x: number;
  y: number;
}

/** The same for a window of its own; the system keeps it on the screen. */
export const pulledWindowArea = (
  area: ScreenRect,
  edge: Edge,
  travel: { x: number; y: number },
): ScreenRect => {
  // Pulling west or north enlarges the window by negative travel, hence the changed sign.
  const wider = edge.includes('w') ? -travel.x : edge.includes('e') ? travel.x : 0;
  const higher = edge.includes('n') ? -travel.y : edge.includes('s') ? travel.y : 0;
  const width = Math.max(STORAGE_PANEL_MIN_WIDTH, area.width + wider);
  const height = Math.max(STORAGE_PANEL_MIN_HEIGHT, area.height + higher);
  // The position follows from the size after its limit, so the opposite side stays. A window at
  // 100 and 400 wide, pulled 100 inward from the west, gets the minimum of 360 and starts at 140,
  // and its right side remains at 500.
  return {
    x: edge.includes('w') ? area.x + area.width - width : area.x,
    y: edge.includes('n') ? area.y + area.height - height : area.y,
    width,
    height,
  };
};

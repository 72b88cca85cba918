import { clamp } from '../../shared/clamp.ts';
import type { Place } from '../../shared/place.ts';

/** From the board's plane to the screen: scaled by the zoom about its corner, then moved. */
export interface Camera extends Place {
  zoom: number;
}

export const FIRST_CAMERA: Camera = { x: 145, y: 92, zoom: 0.4 };

const LEAST_ZOOM = 0.1;
const MOST_ZOOM = 3.2;

export const isCamera = (camera: Partial<Camera> | null | undefined): camera is Camera =>
  [camera?.x, camera?.y, camera?.zoom].every(Number.isFinite);

/** What lies under the pointer stays there. */
export const zoomedAt = ({ x, y, zoom }: Camera, pointer: Place, factor: number): Camera => {
  const next = clamp(zoom * factor, LEAST_ZOOM, MOST_ZOOM);
  const growth = next / zoom;
  return {
    x: pointer.x - (pointer.x - x) * growth,
    y: pointer.y - (pointer.y - y) * growth,
    zoom: next,
  };
};

export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export interface FitTask {
  /** Of all clusters, on the plane. */
  bounds: Box;
  /** Of the board on the screen. */
  width: number;
  height: number;
  isAllOpen: boolean;
}

const SIDE = 16;
const TOP = 26;
const BOTTOM = 22;

/** The row of sections fills the width, and one that is open hangs below it; all of them open fit as a whole. */
export const fittedCamera = ({ bounds, isAllOpen, ...board }: FitTask): Camera => {
  const { left, top } = bounds;
  const width = Math.max(1, bounds.right - left);
  if (!isAllOpen) {
    const zoom = clamp((board.width - 2 * SIDE) / width, 0.3, 1);
    return { x: (board.width - width * zoom) / 2 - left * zoom, y: TOP - top * zoom, zoom };
  }
  const roomWide = Math.max(360, board.width) - 2 * SIDE;
  const roomHigh = Math.max(220, board.height) - TOP - BOTTOM;
  const zoom = Math.min(1, roomWide / width, roomHigh / Math.max(1, bounds.bottom - top));
  return {
    x: SIDE + Math.max(0, (roomWide - width * zoom) / 2) - left * zoom,
    y: TOP - top * zoom,
    zoom,
  };
};

import { clamp } from '../../../shared/clamp.ts';
import type { Place } from '../../../shared/place.ts';

/** A window that shows a film, above everything else: how large it may be and where. */

export type Edge = 'n' | 's' | 'e' | 'w' | 'ne' | 'se' | 'sw' | 'nw';

export interface ViewerBox extends Place {
  width: number;
  height: number;
  /** Of the picture alone. */
  bodyHeight: number;
}

/** The viewer's border, on both sides. */
const BORDER = 2;
/** From the edges of its window. */
const MARGIN = 8;
const MOST_GROWTH = 1.5;

/** The smallest width of a floating viewer, and its first; an upright picture takes no more room. */
export const boardViewerWidth = (windowWidth: number, aspect = 1): number =>
  Math.min(1, aspect) * (windowWidth <= 1200 ? 340 : clamp(0.31 * windowWidth, 330, 440));

const larger = (one: number, other: number): number =>
  Math.abs(one) >= Math.abs(other) ? one : other;

/** After an edge or a corner was pulled; the opposite side stays, and the picture keeps its form. */
export const floatingViewerGeometry = (
  { x, y, width, height, bodyHeight }: ViewerBox,
  travel: Place,
  edge: Edge,
  page: { width: number; height: number },
): ViewerBox => {
  const aspect = (width - BORDER) / bodyHeight;
  const rim = height - bodyHeight;
  const [isWest, isNorth] = [edge.includes('w'), edge.includes('n')];
  const wider = isWest ? -travel.x : edge.includes('e') ? travel.x : 0;
  const higher = (isNorth ? -travel.y : edge.includes('s') ? travel.y : 0) * aspect;

  const least = boardViewerWidth(page.width, aspect);
  const roomWide = isWest ? x + width - MARGIN : page.width - x - MARGIN;
  const roomHigh = isNorth ? y + height - MARGIN : page.height - y - MARGIN;
  const most = Math.max(
    least,
    Math.min(MOST_GROWTH * least, roomWide, (roomHigh - rim) * aspect + BORDER),
  );
  const grown = clamp(width + larger(wider, higher), least, most);
  const grownBody = (grown - BORDER) / aspect;
  const grownHeight = grownBody + rim;
  const left = isWest ? x + width - grown : x;
  const top = isNorth ? y + height - grownHeight : y;
  return {
    x: clamp(left, MARGIN, page.width - grown - MARGIN),
    y: clamp(top, MARGIN, page.height - grownHeight - MARGIN),
    width: grown,
    height: grownHeight,
    bodyHeight: grownBody,
  };
};

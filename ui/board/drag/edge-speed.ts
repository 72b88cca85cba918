interface Point {
  x: number;
  y: number;
}

/** So near an edge the board moves, and the nearer the faster. */
const EDGE_PX = 110;
/** Over a place that would take the shot, or one could not aim at it. */
const EDGE_PX_AT_PLACE = 30;
const MOST_PX_IN_FRAME = 20;

/** How far the board moves in a frame while something is held there; null while it stands still. */
export const edgeSpeed = (
  { left, right, top, bottom }: DOMRect,
  { x, y }: Point,
  { pressed, isAtPlace }: { pressed: Point; isAtPlace: boolean },
): Point | null => {
  if (x < left || x > right || y < top || y > bottom) return null;
  const edge = isAtPlace ? EDGE_PX_AT_PLACE : EDGE_PX;
  // Only nearer to an edge than where it was pressed: else shots there could not be moved at all.
  const speed = (distance: number, before: number): number => {
    const depth = Math.min(edge, before) - distance;
    return depth > 0 ? Math.ceil((depth / edge) * MOST_PX_IN_FRAME) : 0;
  };
  const across = speed(x - left, pressed.x - left) - speed(right - x, right - pressed.x);
  const down = speed(y - top, pressed.y - top) - speed(bottom - y, bottom - pressed.y);
  return across || down ? { x: across, y: down } : null;
};

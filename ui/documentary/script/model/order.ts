/** Puts a list in order, by hand and by keys. */

export interface DropTarget {
  /** Null for an empty list. */
  id: string | null;
  after: boolean;
}

/** What the order does not name comes last. */
export const sortByOrder = <Clip extends { id: string }>(
  clips: Clip[],
  order: string[],
): Clip[] => {
  const places = new Map(order.map((id, place) => [id, place]));
  const placeOf = ({ id }: Clip) => places.get(id) ?? order.length;
  return clips.toSorted((one, other) => placeOf(one) - placeOf(other));
};

/** Without a target it goes to the end, also when the list did not hold it. */
export const moveIdBefore = (
  list: string[],
  id: string,
  { id: target, after }: DropTarget = { id: null, after: false },
): string[] => {
  if (id === target) return list;
  const others = list.filter((other) => other !== id);
  if (target === null) return [...others, id];
  const place = others.indexOf(target);
  return place < 0 ? list : others.toSpliced(after ? place + 1 : place, 0, id);
};

export const moveIdNextTo = (list: string[], id: string, target: DropTarget): string[] =>
  list.includes(id) && target.id !== null && list.includes(target.id)
    ? moveIdBefore(list, id, target)
    : list;

export interface CardBox {
  id: string;
  top: number;
  height: number;
}

/** Where a card that is let go at a height would lie among the others. */
export const dropSlot = (cards: CardBox[], y: number, excludedId: string): DropTarget => {
  const others = cards.filter(({ id }) => id !== excludedId);
  const next = others.find(({ top, height }) => y < top + height / 2);
  if (next) return { id: next.id, after: false };
  const last = others.at(-1);
  return { id: last?.id ?? null, after: last !== undefined };
};

const ZONE = 52;
const SPEED = 360;

/** Pixels in a second, faster towards the edges of what scrolls. */
export const edgeScrollSpeed = (
  y: number,
  { top, bottom }: { top: number; bottom: number },
): number => {
  if (y < top || y > bottom) return 0;
  const zone = Math.min(ZONE, (bottom - top) / 4);
  if (y < top + zone) return -SPEED * ((top + zone - y) / zone) ** 1.5;
  if (y > bottom - zone) return SPEED * ((y - bottom + zone) / zone) ** 1.5;
  return 0;
};

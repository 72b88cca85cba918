import type { DevtoolsSession } from './devtools.ts';
import type { Rectangle } from './types.ts';

/** The work areas of the displays: what task bars and menu bars leave free. */

interface ScreenInfo {
  availLeft: number;
  availTop: number;
  availWidth: number;
  availHeight: number;
  isPrimary: boolean;
}

const UNKNOWN: Rectangle = { x: 0, y: 0, width: 1920, height: 1080 };

const overlap = (one: Rectangle, other: Rectangle): number => {
  const width = Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x);
  const height = Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y);
  return Math.max(0, width) * Math.max(0, height);
};

const distance = (one: Rectangle, other: Rectangle): number =>
  Math.hypot(
    one.x + one.width / 2 - other.x - other.width / 2,
    one.y + one.height / 2 - other.y - other.height / 2,
  );

/** The area that shares most with a rectangle; one that shares none is nearest to it. */
const bestArea = (areas: Rectangle[], to: Rectangle): Rectangle =>
  areas.toSorted(
    (one, other) =>
      overlap(other, to) - overlap(one, to) || distance(one, to) - distance(other, to),
  )[0] ?? UNKNOWN;

export const createDisplays = () => {
  let areas: Rectangle[] = [UNKNOWN];
  return {
    /** Asks the browser by way of any page; an old one that cannot tell changes nothing. */
    refresh: async (session: DevtoolsSession): Promise<void> => {
      const answer = await session
        .send<{ screenInfos: ScreenInfo[] }>('Emulation.getScreenInfos')
        .catch(() => null);
      if (!answer?.screenInfos.length) return;
      areas = answer.screenInfos
        .toSorted((one, other) => Number(other.isPrimary) - Number(one.isPrimary))
        .map(({ availLeft, availTop, availWidth, availHeight }) => ({
          x: availLeft,
          y: availTop,
          width: availWidth,
          height: availHeight,
        }));
    },
    primary: (): Rectangle => areas[0] ?? UNKNOWN,
    areaFor: (area: Rectangle): Rectangle => bestArea(areas, area),
  };
};

import { clamp } from '../../shared/clamp.ts';

/** Seconds and pixels of the music timeline. */

export const TIMELINE_PX_PER_SECOND = 16;
export const MIN_TIMELINE_ZOOM = 0.05;
export const MAX_TIMELINE_ZOOM = 5;
export const MIN_TIMELINE_WIDTH = 600;
const LABEL_SPACING_PX = 38;
const MINOR_SPACING_PX = 8;
const MINOR_TICKS = 5;

export const zoomWithin = (zoom: number): number =>
  clamp(zoom, MIN_TIMELINE_ZOOM, MAX_TIMELINE_ZOOM);

export const contentWidth = (span: number, zoom: number): number =>
  Math.max(MIN_TIMELINE_WIDTH, span * TIMELINE_PX_PER_SECOND * zoom);

/** Shows the whole span in a view so wide. */
export const fittingZoom = (span: number, width: number): number =>
  zoomWithin(width / Math.max(1, span * TIMELINE_PX_PER_SECOND));

/** Seconds between the lines behind the tracks. */
export const rulerBaseStep = (span: number): number => {
  if (span <= 60) return 5;
  return span <= 180 ? 10 : 30;
};

export interface Ruler {
  /** Seconds that are written out, and those between them that are only marked. */
  labels: number[];
  minor: number[];
}

const steps = (step: number, span: number): number[] =>
  Array.from({ length: Math.floor(span / step) + 1 }, (_, index) => index * step);

export const rulerOf = (span: number, width: number): Ruler => {
  const perSecond = width / span;
  let step = rulerBaseStep(span);
  while (step * perSecond < LABEL_SPACING_PX && step < span) step *= 2;
  const minor = step / MINOR_TICKS;
  const isRoomy = minor * perSecond >= MINOR_SPACING_PX;
  return {
    labels: steps(step, span),
    minor: isRoomy ? steps(minor, span).filter((_, index) => index % MINOR_TICKS > 0) : [],
  };
};

/** Minutes, seconds and their tenths. */
export const formatTimelineClockTenths = (seconds: number | null | undefined): string => {
  const tenths = Math.round(Math.max(0, seconds || 0) * 10);
  const rest = (tenths % 600) / 10;
  return `${Math.floor(tenths / 600)}:${rest.toFixed(1).padStart(4, '0')}`;
};

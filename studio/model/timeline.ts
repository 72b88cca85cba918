import { clamp } from '../../ui/shared/clamp.ts';
import { clipSpans, type StudioEdit } from './edit.ts';

/** Where things lie on the timeline, in pixels; zoom is pixels for a second. */

export const LEAST_ZOOM = 4;
export const MOST_ZOOM = 400;
export const START_ZOOM = 24;
/** Where the tracks' icons stand; times are measured from its right edge. */
export const LABEL_WIDTH = 44;
const FIT_MARGIN = 120;
const SNAP_PIXELS = 9;
const LABELS_APART = 90;

export const withinZoom = (zoom: number): number => clamp(zoom, LEAST_ZOOM, MOST_ZOOM);

export const fittingZoom = (width: number, filmLength: number): number =>
  withinZoom((width - FIT_MARGIN) / Math.max(1, filmLength));

const STEPS = [0.25, 0.5, 1, 2, 5, 10, 15, 30, 60, 120];

/** Seconds from one label of the ruler to the next. */
export const rulerStep = (zoom: number): number =>
  STEPS.find((step) => step >= LABELS_APART / zoom) ?? 300;

/** Before which clip something lands that is dropped at a time; behind the last: their number. */
export const dropGap = (edit: StudioEdit, time: number): number => {
  const gap = clipSpans(edit).findIndex(({ start, end }) => (start + end) / 2 > time);
  return gap === -1 ? edit.clips.length : gap;
};

/** Where a clip stands once it has left its place for a gap. */
export const placeInGap = (gap: number, from: number): number => (gap <= from ? gap : gap - 1);

/** A clip's end near the playhead goes there. */
export const snapEnd = (end: number, playhead: number, zoom: number): number =>
  Math.abs(end - playhead) < SNAP_PIXELS / zoom ? playhead : end;

const CUT_TOLERANCE = 0.05;

/** The next or the previous cut, seen from a time; null where there is none. */
export const nextCut = (edit: StudioEdit, time: number, direction: 1 | -1): number | null => {
  const cuts = [0, ...clipSpans(edit).map(({ end }) => end)];
  const found =
    direction === 1
      ? cuts.find((cut) => cut > time + CUT_TOLERANCE)
      : cuts.findLast((cut) => cut < time - CUT_TOLERANCE);
  return found ?? null;
};

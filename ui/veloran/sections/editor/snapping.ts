import { nearestTime } from '../../../film/model/cut-joins.ts';
import { snapToStops } from '../../../film/model/transitions.ts';
import type { EditorView } from './state.ts';

/** Where boundaries go that were put near something in the music. */

const SECTION_SNAP_SECONDS = 1.2;
/** The same where the editor is a small part of a page. */
export const SNAP_PIXELS = 8;
/** A boundary so close to the music's end goes there. */
const LAST_SECONDS = 2;

const transitionTimes = (view: EditorView): number[] => view.transitions().map(({ time }) => time);

export const snapBoundary = (view: EditorView, time: number): number => {
  const { embedded = false } = view.state.getState().given;
  const reach = embedded ? SNAP_PIXELS * view.secondsPerPixel() : SECTION_SNAP_SECONDS;
  return snapToStops(time, transitionTimes(view), { reach, max: view.timeline().length });
};

/** Where a section is split for a new one. */
export const snapSplit = (view: EditorView, playhead: number, middle: number): number => {
  const { embedded = false } = view.state.getState().given;
  const { length, offset } = view.timeline();
  const turns = transitionTimes(view);
  if (embedded) {
    const ends = view.audible().map((time) => time - offset);
    const stops = [...ends, ...(playhead > 0 ? [playhead] : []), ...turns];
    return snapToStops(middle, stops, {
      reach: SNAP_PIXELS * view.secondsPerPixel(),
      max: length,
    });
  }
  const isWithin = playhead > 0 && playhead < length;
  const nearest = nearestTime([...(isWithin ? [playhead] : []), ...turns], middle) ?? middle;
  const time = Math.abs(nearest - middle) < SECTION_SNAP_SECONDS ? nearest : middle;
  return time > length - LAST_SECONDS ? length : time;
};

/** Where the edges and fades of the trimmed song snap, in the song's own seconds. */
export const cutStops = (view: EditorView): number[] => {
  const { sections } = view.state.getState().given;
  const { offset } = view.timeline();
  const ends = sections.slice(0, -1).map(({ end }) => Number(end));
  return [...view.audible(), ...[...ends, ...transitionTimes(view)].map((time) => time + offset)];
};

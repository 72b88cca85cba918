import { contentWidth, zoomWithin } from '../model/timeline-scale.ts';
import { type MusicDesk, scaleOf, zoomOf } from './desk.ts';

/** Of a wheel's notch. */
const NOTCH_PX = 100;
const CLOSER = 1.08;
const WIDER = 0.92;

/**
 * Zooms for a wheel that is turned with a key held. The playhead keeps its place on screen, or the
 * middle of what is seen when it is elsewhere.
 */
export const zoomByWheel = (desk: MusicDesk, event: WheelEvent): void => {
  if (!event.altKey && !event.metaKey && !event.ctrlKey) return;
  event.preventDefault();
  const { view, player } = desk;
  const { width: seen, scrollLeft } = view.getState();
  const { span, width } = scaleOf(desk);
  // Trackpads tell many small turns.
  const turn = Math.min(1, Math.abs(event.deltaY) / NOTCH_PX);
  const factor = (event.deltaY > 0 ? WIDER : CLOSER) ** turn;
  const next = zoomWithin(zoomOf(view.getState()) * factor);
  const x = (player.now() / span) * width - scrollLeft;
  const anchor = x >= 0 && x <= seen ? x : seen / 2;
  const share = (scrollLeft + anchor) / width;
  const left = Math.max(0, share * contentWidth(span, next) - anchor);
  view.setState({ zoom: next, scrollLeft: left });
};

import type { VideoSlice } from '../../../common/films/timeline-slices.ts';

/** A moment to look at, in seconds of the timeline. */
export interface TimelineMarker {
  start: number;
  end: number;
  name: string;
}

/** Where no camera filmed; all others go with their clips. */
export const markersBetweenClips = (
  markers: TimelineMarker[],
  slices: VideoSlice[],
): TimelineMarker[] =>
  markers.filter(
    ({ start, end }) => !slices.some(({ tlStart, tlEnd }) => start < tlEnd && end > tlStart),
  );

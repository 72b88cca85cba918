import type { VideoSlice } from '../../../common/films/timeline-slices.ts';

/** A moment to look at, in seconds of the timeline. */
export interface TimelineMarker {
  start: number;
  end: number;
  name: string;
}

export const isOnClip = ({ start, end }: TimelineMarker, { tlStart, tlEnd }: VideoSlice): boolean =>
  start < tlEnd && end > tlStart;

/** Where no camera filmed; all others go with their clips. */
export const markersBetweenClips = (
  markers: TimelineMarker[],
  slices: VideoSlice[],
): TimelineMarker[] => markers.filter((marker) => !slices.some((slice) => isOnClip(marker, slice)));
